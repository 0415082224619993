/** The chapter or topic that is open: what the server sent of it, and how the device keeps that. */
import type { ChapterFile, Summary, Topic } from '../../../../contract/services/courses.ts';
import { columns } from '../../../../contract/services/questions.ts';
import { inColumns, type KeptRow, type Kind, keepLists, readLists } from '../cache.ts';
import { createKeptReading } from '../reading.ts';
import { courses } from './server.ts';

type Reply = Awaited<ReturnType<typeof courses.lesson>>;
export type Video = Reply['videos'][number];

export interface OpenLesson {
  /** The chapter's id, or that of a topic with a "t" before it. */
  id: string;
  /** Names it in calls. */
  key: string;
  name: string;
  subject: { name: string; colour: string };
  /** What the server sent; nothing before it came. */
  reply: Reply | undefined;
}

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
const all = Object.entries(lists) as [keyof typeof lists, List<unknown>][];
const keep = (id: string, reply: Reply) =>
  keepLists(id, Object.fromEntries(all.map(([name, { kind, pack }]) => [kind, reply[name].map(pack)])));
async function kept(id: string): Promise<Reply | undefined> {
  const found = await readLists(
    id,
    all.map(([, { kind }]) => kind),
  );
  if (!found) return undefined;
  const read = all.map(([name, list]) => [
    name,
    (found[list.kind] ?? []).map(row => list.read(row.id, row.key, row.parts)),
  ]);
  return { tests: [], ...Object.fromEntries(read) };
}

export const content = createKeptReading<Reply>('lesson');
let openedKey = '';
/** What calls name it by, for what is added to it. */
export const openKey = () => openedKey;
export function readLesson({ id, key }: Pick<OpenLesson, 'id' | 'key'>) {
  openedKey = key;
  return content.open({
    fetch: options => courses.lesson({ lesson: key, context: key, flag: 'A', chapter: key }, options),
    keep: reply => keep(id, reply),
    kept: () => kept(id),
  });
}
