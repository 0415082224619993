/** The open lesson, which is a chapter or a topic: reads its content from the server and caches it on the device. */
import type { ChapterFile, Summary, Topic } from '../../../../contract/services/courses.ts';
import { columns } from '../../../../contract/services/questions.ts';
import { converterFor, type KeptRow, type Kind, keepLists, readLists } from '../cache.ts';
import { createKeptReading } from '../reading.ts';
import { courses } from './server.ts';

type Reply = Awaited<ReturnType<typeof courses.lesson>>;
export type Video = Reply['videos'][number];

export interface OpenLesson {
  /** The chapter's id, or `lessonIdOfTopic`. */
  id: string;
  /** The opaque key that calls send for this chapter or topic. */
  key: string;
  name: string;
  subject: { name: string; colour: string };
  /** The content of the lesson. Undefined until it has loaded. */
  reply: Reply | undefined;
}

/** A chapter and a topic can have the same number, so the id of a topic's lesson starts with a "t". */
export const lessonIdOfTopic = (id: number) => `t${id}`;
export const isTopic = ({ id }: Pick<OpenLesson, 'id'>) => id.startsWith('t');

/** For each list of the reply: its kind in the cache, and how its rows are converted to cached rows and back. */
const lists = {
  topics: {
    kind: 'TPC',
    pack: ({ id, key, name }: Topic) => ({ id: String(id), key, parts: [name] }),
    read: (id: string, key: string, [name = '']: string[]): Topic => ({ id: Number(id), key, name }),
  },
  summaries: {
    kind: 'SUM',
    pack: ({ id, key, heading, text, topics }: Summary) => ({
      id: String(id),
      key,
      parts: [heading, text, topics],
    }),
    read: (id: string, key: string, [heading = '', text = '', topics = '']: string[]): Summary => ({
      id: Number(id),
      key,
      heading,
      text,
      topics,
    }),
  },
  files: {
    kind: 'NOT',
    pack: ({ id, key, name, size, file, duration, tag, topics }: ChapterFile) => ({
      id: String(id),
      key,
      parts: [name, size, file, duration, tag, topics],
    }),
    read: (
      id: string,
      key: string,
      [name = '', size = '', file = '', duration = '', tag = '', topics = '']: string[],
    ): ChapterFile => ({ id: Number(id), key, name, size: Number(size), file, duration, tag, topics }),
  },
  videos: {
    kind: 'VDO',
    pack: ({ id, video, title, time, picture, topics }: Video) => ({
      id,
      key: '',
      parts: [video, title, time, picture, topics],
    }),
    read: (id: string, _: string, [video = '', title = '', time = '', picture = '', topics = '']: string[]): Video => ({
      id,
      video,
      title,
      time,
      picture,
      topics,
    }),
  },
  questions: { kind: 'QUES', ...converterFor(columns.question) },
} satisfies Partial<Record<keyof Reply, List<never>>>;
interface List<Row> {
  kind: Kind;
  pack(row: Row): KeptRow;
  read(id: string, key: string, parts: string[]): unknown;
}
const listsByName = Object.entries(lists) as [keyof typeof lists, List<unknown>][];
const keep = (id: string, reply: Reply) =>
  keepLists(id, Object.fromEntries(listsByName.map(([name, { kind, pack }]) => [kind, reply[name].map(pack)])));
async function readKept(id: string): Promise<Reply | undefined> {
  const kinds = listsByName.map(([, { kind }]) => kind);
  const found = await readLists(id, kinds);
  if (!found) return undefined;
  const rows = listsByName.map(([name, { kind, read }]) => [
    name,
    (found[kind] ?? []).map(({ id, key, parts }) => read(id, key, parts)),
  ]);
  return { tests: [], ...Object.fromEntries(rows) };
}

export const lessonContent = createKeptReading<Reply>('lesson');
let openedKey = '';
/** The key of the open chapter or topic. Calls that add a summary, file or video say with it where to. */
export const openLessonKey = () => openedKey;
export function readLesson({ id, key }: Pick<OpenLesson, 'id' | 'key'>) {
  openedKey = key;
  return lessonContent.open({
    // The server ignores `context`, `flag` and `chapter`, but pages send them.
    fetch: options => courses.lesson({ lesson: key, context: key, flag: 'A', chapter: key }, options),
    keep: reply => keep(id, reply),
    kept: () => readKept(id),
  });
}
