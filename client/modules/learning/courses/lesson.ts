/** One chapter, or one topic of it: what there is to read, see and ask. The same page for staff and students. */
import './lesson.css';
import { html } from 'lit-html';
import type { Chapter, ChapterFile, Summary, Topic } from '../../../../contract/services/courses.ts';
import { fields, type QuestionRow } from '../../../../contract/services/questions.ts';
import { isStudent } from '../../../frame/session.ts';
import { store } from '../../../kit/draw.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { inFields, type KeptRow, type Kind, keepLists, readLists } from '../cache.ts';
import { colourOf } from '../colours.ts';
import { createReading } from '../reading.ts';
import { server } from '../server.ts';
import { createTabs } from '../tabs.ts';

type Reply = Awaited<ReturnType<typeof server.getSum>>;
export type Video = Reply['vdoList'][number];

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
  topicList: {
    kind: 'TPC',
    pack: ({ topicId, xt, name }: Topic) => ({ id: String(topicId), key: xt, parts: [name] }),
    read: (id: string, key: string, [name = '']: string[]): Topic => ({ topicId: Number(id), xt: key, name }),
  },
  sumList: {
    kind: 'SUM',
    pack: ({ sumId, xs, heading, desc, tpc }: Summary) => ({
      id: String(sumId),
      key: xs,
      parts: [heading, desc, tpc],
    }),
    read: (id: string, key: string, [heading = '', desc = '', tpc = '']: string[]): Summary => ({
      sumId: Number(id),
      xs: key,
      heading,
      desc,
      tpc,
    }),
  },
  noteList: {
    kind: 'NOT',
    pack: ({ noteId, xn, name, size, surl, dur, tag, tpc }: ChapterFile) => ({
      id: String(noteId),
      key: xn,
      parts: [name, size, surl, dur, tag, tpc],
    }),
    read: (
      id: string,
      key: string,
      [name = '', size = '', surl = '', dur = '', tag = '', tpc = '']: string[],
    ): ChapterFile => ({ noteId: Number(id), xn: key, name, size, surl, dur, tag, tpc }),
  },
  vdoList: {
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
  quesList: { kind: 'QUES', ...inFields<QuestionRow>(fields.question) },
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
  return { asgnList: [], ...Object.fromEntries(read) };
}

interface State extends Omit<OpenLesson, 'reply'> {
  /** Hears whether something of it was saved. */
  left(changed: boolean): unknown;
}
const state = store({ lesson: undefined as State | undefined });
export const content = createReading<Reply>('lesson');
const tabs = createTabs('lesson');

const screen: Screen = {
  title: () => state.lesson!.name,
  look: 'lesson',
  full: true,
  heading: () =>
    html`<h1 tabindex="-1">${state.lesson!.name}</h1>${
      isStudent ? '' : html`<button class="word" @click=${addTopics}>Add Topic</button>`
    }`,
  view: () =>
    html`<div class="coloured" style=${colourOf(state.lesson!.subject.colour)}>${tabs.view({
      ...state.lesson!,
      reply: content.value,
    })}</div>`,
  left: () => state.lesson!.left(content.changed),
};
const addTopics = async () => (await import('./topics.ts')).showTopics();

async function open(lesson: State) {
  const { id, key } = lesson;
  state.lesson = lesson;
  void content.open({
    fetch: () => server.getSum({ lesson: key, context: key, flag: 'A', chapter: key }),
    keep: reply => keep(id, reply),
    kept: () => kept(id),
  });
  await tabs.start();
  go(screen);
}
type Of = OpenLesson['subject'];
export const openChapter = (
  { chapId, xc, name }: Pick<Chapter, 'chapId' | 'xc' | 'name'>,
  subject: Of,
  left: State['left'],
) => open({ id: String(chapId), key: xc, name, subject, left });
export const openTopic = ({ topicId, xt, name }: Topic, subject: Of, left: State['left']) =>
  open({ id: `t${topicId}`, key: xt, name, subject, left });
/** Asks anew for what is open, after a tab changed it. */
export const refreshLesson = () => content.renew();
/** The id of the open chapter, for what is added to it. */
export const openKey = () => state.lesson!.key;
