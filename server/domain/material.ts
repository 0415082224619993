/** The material of a chapter: summaries, files and videos, each with the topics that it is about. */
import type { ChapterFile, Summary } from '../../contract/services/courses.ts';
import { joinTopics } from '../../contract/tags.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now, wireTime } from './clock.ts';
import { chapterById, kindLetters, type Lesson, type MaterialKind } from './courses.ts';
import { idOfKey, signedKey } from './secrets.ts';

export interface Material {
  id: number;
  chapter: number;
  kind: (typeof kindLetters)[MaterialKind];
  title: string;
  /** The text of a summary, or the address of a video's picture. */
  text: string;
  /** The id of a file on the file server, or of a video at the video site. */
  link: string;
  /** The size of a file in bytes. */
  size: number;
  /** The length of a recording as "mm:ss"; empty for other files. */
  duration: string;
  /** The heading under which a file is listed, such as "Notes" or "Book". */
  tag: string;
  /** When the material was added. For a file, when it got its present tag. */
  time: number;
}
/**
 * Returns the function that finds the material which a call names, if the caller may open its chapter. Calls name
 * summaries and files by their key, which was signed as `keyKind`, and videos by their plain id.
 */
export const materialOf = (kind: MaterialKind, keyKind?: string) => (caller: Caller, keyOrId: string) => {
  const material = store.one<Material>(
    'select * from material where id = ? and kind = ? and removed = 0',
    keyKind ? idOfKey(keyKind, keyOrId) : keyOrId,
    kindLetters[kind],
  );
  return material && chapterById(caller, material.chapter) ? material : undefined;
};

/** The entry of an uploaded file in a chapter, if the chapter has this file. */
export const fileInChapter = (chapter: number, file: string) =>
  store.one<Material>(
    `select * from material where chapter = ? and kind = '${kindLetters.file}' and link = ? and removed = 0`,
    chapter,
    file,
  );

/**
 * The material of a lesson, grouped by its kind. Summaries and files start with the oldest, videos with the newest. A
 * file that gets another tag counts as new.
 */
export function materialIn({ chapter, topic }: Lesson) {
  // The cast tells PostgreSQL the type of a `topic` that is null.
  const rows = store.all<Material>(
    `select m.* from material m where m.chapter = ? and m.removed = 0
       and (cast(? as integer) is null or exists (select 1 from material_topic where material = m.id and topic = ?))
     order by case m.kind when '${kindLetters.file}' then m.time else 0 end, m.id`,
    chapter,
    topic,
    topic,
  );
  const topicRows = store.all<{ material: number; id: string; name: string }>(
    `select l.material, cast(t.id as text) id, t.name from topic t join material_topic l on l.topic = t.id
     where t.chapter = ? and t.removed = 0 order by t.id`,
    chapter,
  );
  const topicsOf = (row: Material) => joinTopics(topicRows.filter(({ material }) => material === row.id));
  const rowsOf = (kind: MaterialKind) => rows.filter(row => row.kind === kindLetters[kind]);
  return {
    summaries: rowsOf('summary').map(
      (row): Summary => ({
        id: row.id,
        key: signedKey('summary', row.id),
        heading: row.title,
        text: row.text,
        topics: topicsOf(row),
      }),
    ),
    files: rowsOf('file').map(
      (row): ChapterFile => ({
        id: row.id,
        key: signedKey('chapter file', row.id),
        name: row.title,
        size: row.size,
        file: row.link,
        duration: row.duration || null,
        tag: row.tag || null,
        topics: topicsOf(row),
      }),
    ),
    videos: rowsOf('video')
      .reverse()
      .map(row => ({
        id: String(row.id),
        video: row.link,
        title: row.title,
        time: wireTime(row.time),
        picture: row.text,
        topics: topicsOf(row),
      })),
  };
}

type Fields = Pick<Material, 'title'> & Partial<Pick<Material, 'text' | 'link' | 'size' | 'duration' | 'tag'>>;
export function addMaterial(
  { account }: Pick<Caller, 'account'>,
  kind: MaterialKind,
  chapter: number,
  { title, text = '', link = '', size = 0, duration = '', tag = '' }: Fields,
  topics: readonly { id: number }[],
) {
  return store.transaction(() => {
    const id = store.add('material', {
      chapter,
      kind: kindLetters[kind],
      title,
      text,
      link,
      size,
      duration,
      tag,
      account,
      time: now(),
    });
    setTopics(id, topics);
    return id;
  });
}
/** The topic that a form shows for this material. A form has room for one, so it is the first of several. */
export const firstTopicId = ({ id }: Material) =>
  String(
    store.one<{ id: number | null }>(
      'select min(t.id) id from material_topic l join topic t on t.id = l.topic where l.material = ? and t.removed = 0',
      id,
    )?.id ?? '',
  );
/** Changes the given values. Without `topics`, the material keeps its topics. */
export function changeMaterial(
  material: Material,
  values: Partial<Pick<Material, 'title' | 'text' | 'link' | 'tag'>>,
  topics?: readonly { id: number }[],
) {
  const { id, title, text, link, tag } = { ...material, ...values };
  // Files are listed by `time` under their tag. A file that gets another tag comes last under the new one.
  const time = tag === material.tag ? material.time : now();
  store.transaction(() => {
    // Material can be a copy from the head branch. The mark `changed` keeps the new values at the next synchronisation.
    store.change('material', id, { title, text, link, tag, time, changed: 1 });
    if (topics) setTopics(id, topics);
  });
}
function setTopics(material: number, topics: readonly { id: number }[]) {
  store.run('delete from material_topic where material = ?', material);
  for (const { id } of topics) store.addIfMissing('material_topic', { material, topic: id });
}
