/** What a chapter holds to read and see: summaries, files and videos, each with the topics that it is about. */
import type { ChapterFile, Summary } from '../../contract/services/courses.ts';
import { toTags } from '../../contract/tags.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now, wireTime } from './clock.ts';
import { chapterOf, type Lesson } from './courses.ts';
import { opaque, reveal } from './secrets.ts';

export type MaterialKind = 'S' | 'F' | 'V';
interface Material {
  id: number;
  chapter: number;
  kind: MaterialKind;
  title: string;
  text: string;
  link: string;
  size: number;
  duration: string;
  tag: string;
  /** When it was added; of a file, when it came under its tag. */
  time: number;
}
/** Of a chapter that the caller may open. A video goes by its plain id. */
export const materialOf = (kind: MaterialKind, idKind?: string) => (caller: Caller, id: string) => {
  const found = store.one<Material>(
    'select * from material where id = ? and kind = ? and removed = 0',
    idKind ? reveal(idKind, id) : id,
    kind,
  );
  return found && chapterOf(caller, opaque('chapter', found.chapter)) ? found : undefined;
};

/** The material of a lesson by its kind, oldest first. */
export function materialIn({ chapter, topic }: Lesson) {
  const rows = store.all<Material>(
    `select m.* from material m where m.chapter = ? and m.removed = 0
       and (cast(? as integer) is null or exists (select 1 from material_topic where material = m.id and topic = ?))
     order by case m.kind when 'F' then m.time else 0 end, m.id`,
    chapter,
    topic,
    topic,
  );
  const about = new Map<number, { id: string; name: string }[]>();
  for (const { material, id, name } of store.all<{ material: number; id: number; name: string }>(
    `select l.material, t.id, t.name from topic t join material_topic l on l.topic = t.id
     where t.chapter = ? and t.removed = 0 order by t.id`,
    chapter,
  ))
    about.set(material, [...(about.get(material) ?? []), { id: String(id), name }]);
  const tags = ({ id }: Material) => toTags(about.get(id) ?? []);
  const of = (kind: MaterialKind) => rows.filter(row => row.kind === kind);
  return {
    summaries: of('S').map(
      (row): Summary => ({
        id: row.id,
        key: opaque('summary', row.id),
        heading: row.title,
        text: row.text,
        topics: tags(row),
      }),
    ),
    files: of('F').map(
      (row): ChapterFile => ({
        id: row.id,
        key: opaque('chapter file', row.id),
        name: row.title,
        size: row.size,
        file: row.link,
        duration: row.duration || null,
        tag: row.tag || null,
        topics: tags(row),
      }),
    ),
    // What was added last stands first.
    videos: of('V')
      .reverse()
      .map(row => ({
        id: String(row.id),
        video: row.link,
        title: row.title,
        time: wireTime(row.time),
        picture: row.text,
        topics: tags(row),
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
    const id = store.add('material', { chapter, kind, title, text, link, size, duration, tag, account, time: now() });
    setTopics(id, topics);
    return id;
  });
}
/** The topic that a form shows of it. */
export const topicOf = ({ id }: Material) =>
  String(
    store.one<{ id: number | null }>(
      'select min(t.id) id from material_topic l join topic t on t.id = l.topic where l.material = ? and t.removed = 0',
      id,
    )?.id ?? '',
  );
/** Without topics it keeps those that it has. */
export function changeMaterial(material: Material, values: Partial<Fields>, topics?: readonly { id: number }[]) {
  const { id, title, text, link, tag } = { ...material, ...values };
  const time = tag === material.tag ? material.time : now();
  store.transaction(() => {
    store.run(
      'update material set title = ?, text = ?, link = ?, tag = ?, time = ?, changed = 1 where id = ?',
      title,
      text,
      link,
      tag,
      time,
      id,
    );
    if (topics) setTopics(id, topics);
  });
}
function setTopics(material: number, topics: readonly { id: number }[]) {
  store.run('delete from material_topic where material = ?', material);
  for (const { id } of topics)
    store.run('insert into material_topic(material, topic) values (?, ?) on conflict do nothing', material, id);
}
