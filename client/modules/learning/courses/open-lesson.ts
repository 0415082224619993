/** The chapter or topic that is open: what the server sent of it, and how the device keeps that. */
import type { ChapterFile, Summary, Topic } from '../../../../contract/services/courses.ts';
import { columns } from '../../../../contract/services/questions.ts';
import { inColumns, type KeptRow, type Kind, keepLists, readLists } from '../cache.ts';
import { createKeptReading } from '../reading.ts';
import { courses } from './server.ts';

type Reply = Awaited<ReturnType<typeof courses.lesson>>;
export type Video = Reply['videos'][number];

export interface OpenLesson {
  /** The chapter's id, or `lessonIdOfTopic`. */
  id: string;
  /** Names it in calls. */
  key: string;
  name: string;
  subject: { name: string; colour: string };
  /** What the server sent; nothing before it came. */
  reply: Reply | undefined;
}

/** A chapter and a topic can have the same number: the letter tells them apart. */
export const lessonIdOfTopic = (id: number) => `t${id}`;
export const isTopic = ({ id }: Pick<OpenLesson, 'id'>) => id.startsWith('t');

/** How each list of the reply is kept on the device. */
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
  questions: { kind: 'QUES', ...inColumns(columns.question) },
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
/** The key of the chapter or topic that is open: what is added there is saved for it. */
export const openLessonKey = () => openedKey;
export function readLesson({ id, key }: Pick<OpenLesson, 'id' | 'key'>) {
  openedKey = key;
  return lessonContent.open({
    fetch: options => courses.lesson({ lesson: key, context: key, flag: 'A', chapter: key }, options),
    keep: reply => keep(id, reply),
    kept: () => readKept(id),
  });
}
