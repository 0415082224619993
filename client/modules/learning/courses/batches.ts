/** The batches of a coaching institute: which chapters of its subjects each of them takes. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { Batch, Topic } from '../../../../contract/services/courses.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { createLinker, type Linked } from '../../../kit/linker.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { keepLists, readLists } from '../cache.ts';
import { bears, searchBox } from '../names.ts';
import { createReading } from '../reading.ts';
import { managesCourses } from '../rights.ts';
import { server } from '../server.ts';
import { createTabs } from '../tabs.ts';

interface Subject {
  name: string;
  subId: number;
  xs: string;
}
/** What the tabs beside a batch's chapters get. */
export interface OpenBatch {
  batch: Batch;
  subject: Subject;
  /** Older tests of the subject and those scheduled for the batch, as the server sends them. */
  tests: readonly object[];
}
const state = store({
  batch: undefined as Batch | undefined,
  subjects: [] as readonly Subject[],
  subject: undefined as Subject | undefined,
  tests: [] as readonly object[],
  chapter: '',
  search: '',
});
const nameOf = ({ clsName, name }: Batch) => `${clsName} - ${name}`;

/* The topics of a chapter that the batch takes, as they were read last. */
const topics = createReading<readonly Topic[]>('batch topics');
const topicList: Screen = {
  title: 'Topic',
  full: true,
  view: () => html`${searchBox('Search topic', state.search, search => Object.assign(state, { search }))}
    ${topics.view(list => {
      const shown = list.filter(({ name }) => bears(name, state.search));
      return shown.length
        ? html`<ul class="list" aria-label="Topics">${shown.map(
            ({ name }) => html`<li class="row"><span class="text"><b>${name}</b></span></li>`,
          )}</ul>`
        : noRows('ledger', true, { text: 'No topics yet' });
    })}`,
};
function showTopics({ id, key }: Linked) {
  state.search = '';
  void topics.open({
    fetch: async () => (await server.getTopic({ chapter: key })).topicList,
    keep: list =>
      keepLists(id, { TPC: list.map(({ topicId, xt, name }) => ({ id: String(topicId), key: xt, parts: [name] })) }),
    async kept() {
      const found = await readLists(id, ['TPC']);
      return found?.TPC?.map(row => ({ topicId: Number(row.id), xt: row.key, name: row.parts[0] ?? '' }));
    },
  });
  go(topicList);
}

const chapters = createLinker({
  linked: 'Added Chapters',
  others: 'All Chapters',
  searches: true,
  asks: true,
  mayChange: managesCourses,
  add: ({ key }) => server.addSecChpMap({ batch: state.batch!.xc, chapter: key }),
  remove: ({ link, key }) => server.removeSecChpMap({ link, chapter: key, batch: state.batch!.xc }),
  follow: showTopics,
});
export const takenView = () => chapters.view();

const tabs = createTabs('batch');
const taken: Screen = {
  title: () => state.subject!.name,
  full: true,
  view: () => tabs.view({ batch: state.batch!, subject: state.subject!, tests: state.tests }),
};
async function openSubject(subject: Subject) {
  const reply = await ask(server.getSubChapMap({ batch: state.batch!.xc, subject: subject.xs }), { cover: true });
  if (!reply) return;
  Object.assign(state, { subject, tests: reply.asgnList });
  chapters.fill(reply.chapList.map(({ name, chapId, xc, xm }) => ({ name, id: String(chapId), key: xc, link: xm })));
  await tabs.start();
  go(taken);
}

const lead = (name: string, open: () => unknown) =>
  html`<li><button class="row" @click=${open}><span class="text"><b>${name}</b></span>${icon('next')}</button></li>`;
const subjects: Screen = {
  title: () => nameOf(state.batch!),
  full: true,
  view: () =>
    state.subjects.length
      ? html`<ul class="list" aria-label="Subjects">${state.subjects.map(subject => lead(subject.name, () => openSubject(subject)))}</ul>`
      : noRows('book', true, { text: 'No subjects yet', hint: 'Add subjects to this course under "Add To Class".' }),
};
async function openBatch(batch: Batch) {
  const reply = await ask(server.getBtcSubList({ class: batch.xcl }), { cover: true });
  if (!reply) return;
  Object.assign(state, { batch, subjects: reply.subList });
  go(subjects);
}

const batches = createReading<readonly Batch[]>('batches');
const batchesView = () =>
  batches.view(list =>
    list.length
      ? html`<ul class="list" aria-label="Batches">${repeat(
          list,
          ({ chapId }) => chapId,
          batch => lead(nameOf(batch), () => openBatch(batch)),
        )}</ul>`
      : noRows('people', true, { text: 'No batches yet' }),
  );
/** They are read whenever the home is. */
export function loadBatches() {
  void batches.open({
    fetch: async () => (await server.getSecList()).chapList,
    keep: () => {},
    kept: async () => undefined,
  });
  return batchesView;
}
