/** The open lesson, which is a chapter or a topic: reads its content from the server and caches it on the device. */
import type { ChapterFile, Summary, Topic } from '../../../../contract/services/courses.ts';
import { columns } from '../../../../contract/services/questions.ts';
import { converterFor, type KeptRow, keepLists, type ListName, readLists } from '../cache.ts';
import { createCachedReading } from '../reading.ts';
import { courses } from './server.ts';

type Reply = Awaited<ReturnType<typeof courses.lesson>>;
export type Video = Reply['videos'][number];

export interface OpenLesson {
  /** The chapter's id, or `lessonIdOfTopic`. */
  id: string;
  /** The signed key that calls send for this chapter or topic. */
  key: string;
  name: string;
  subject: { name: string; colour: string };
  /** The content of the lesson. Undefined until it has loaded. */
  reply: Reply | undefined;
}

/** A chapter and a topic can have the same number, so the id of a topic's lesson starts with a "t". */
export const lessonIdOfTopic = (id: number) => `t${id}`;
export const isTopic = ({ id }: Pick<OpenLesson, 'id'>) => id.startsWith('t');

/**
 * Converts the rows of a list to rows of the cache, and back. A cached row has an id, a key, and `parts`: the list of all
 * its other values.
 */
interface Converter<Row> {
  pack(row: Row): KeptRow;
  unpack(parts: string[], id: string, key: string): unknown;
}
/** The lists of the reply that are cached. */
const converters = {
  topics: {
    pack: ({ id, key, name }: Topic) => ({ id: String(id), key, parts: [name] }),
    unpack: ([name = '']: string[], id: string, key: string): Topic => ({ id: Number(id), key, name }),
  },
  summaries: {
    pack: ({ id, key, heading, text, topics }: Summary) => ({
      id: String(id),
      key,
      parts: [heading, text, topics],
    }),
    unpack: ([heading = '', text = '', topics = '']: string[], id: string, key: string): Summary => ({
      id: Number(id),
      key,
      heading,
      text,
      topics,
    }),
  },
  files: {
    pack: ({ id, key, name, size, file, duration, tag, topics }: ChapterFile) => ({
      id: String(id),
      key,
      parts: [name, size, file, duration, tag, topics],
    }),
    unpack: (
      [name = '', size = '', file = '', duration = '', tag = '', topics = '']: string[],
      id: string,
      key: string,
    ): ChapterFile => ({ id: Number(id), key, name, size: Number(size), file, duration, tag, topics }),
  },
  videos: {
    pack: ({ id, video, title, time, picture, topics }: Video) => ({
      id,
      // Videos have no key: calls send their id.
      key: '',
      parts: [video, title, time, picture, topics],
    }),
    unpack: ([video = '', title = '', time = '', picture = '', topics = '']: string[], id: string): Video => ({
      id,
      video,
      title,
      time,
      picture,
      topics,
    }),
  },
  // Questions are cached with all columns in which they travel, as on the page of a single question.
  questions: converterFor(columns.question),
} satisfies Partial<Record<ListName & keyof Reply, Converter<never>>>;
// TypeScript can't tell that each converter only gets rows of its own list, so here they take `unknown` rows.
const cachedLists = Object.entries(converters) as [keyof typeof converters, Converter<unknown>][];

const writeCache = (id: string, reply: Reply) =>
  keepLists(id, Object.fromEntries(cachedLists.map(([name, { pack }]) => [name, reply[name].map(pack)])));
async function readCache(id: string): Promise<Reply | undefined> {
  const cached = await readLists(
    id,
    cachedLists.map(([name]) => name),
  );
  if (!cached) return undefined;
  const lists = cachedLists.map(([name, { unpack }]) => {
    const rows = cached[name] ?? [];
    return [name, rows.map(({ id, key, parts }) => unpack(parts, id, key))];
  });
  // The tests of a lesson are not cached, so none are shown until the server has replied.
  return { tests: [], ...Object.fromEntries(lists) };
}

export const lessonContent = createCachedReading<Reply>('lesson');
let openedKey = '';
/** The key of the open chapter or topic. Calls that add a summary, file or video to the lesson send this key. */
export const keyOfOpenLesson = () => openedKey;
export function readLesson({ id, key }: Pick<OpenLesson, 'id' | 'key'>) {
  openedKey = key;
  return lessonContent.open({
    // `context`, `flag` and `chapter` are parameters that the server ignores.
    fetch: options => courses.lesson({ lesson: key, context: key, flag: 'A', chapter: key }, options),
    writeCache: reply => writeCache(id, reply),
    readCache: () => readCache(id),
  });
}
