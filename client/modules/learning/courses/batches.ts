/** The batches of a coaching institute: which chapters of its subjects each of them takes. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { Batch } from '../../../../contract/services/courses.ts';
import type { BatchTest } from '../../../../contract/services/tests.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { createLinker } from '../../../kit/linker.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { createReading } from '../../../kit/reading.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { unwritten } from '../../../remote/client.ts';
import { managesCourses } from '../rights.ts';
import { createTabs } from '../tabs.ts';
import { courses } from './server.ts';
import { showTopicList } from './topic-list.ts';

interface Subject {
  name: string;
  id: number;
  key: string;
}
/** What the tabs beside a batch's chapters get. */
export interface OpenBatch {
  batch: Batch;
  subject: Subject;
  /** Those of the subject, and those that are scheduled for the batch. */
  tests: readonly BatchTest[];
  /** Reads the tests anew. */
  reload(): Promise<unknown>;
}
const state = store({
  batch: undefined as Batch | undefined,
  subjects: [] as readonly Subject[],
  subject: undefined as Subject | undefined,
  tests: [] as readonly BatchTest[],
});
const nameOf = ({ className, name }: Batch) => `${className} - ${name}`;

const chapters = createLinker({
  linked: 'Added Chapters',
  others: 'All Chapters',
  searches: true,
  asks: true,
  mayChange: managesCourses,
  add: ({ key }) => courses.linkChapter({ batch: state.batch!.key, chapter: key }, unwritten),
  remove: ({ link, key }) => courses.unlinkChapter({ link, chapter: key, batch: state.batch!.key }),
  follow: row => showTopicList(row),
});

const tabs = createTabs<OpenBatch>([
  { name: 'chapters', label: 'Chapter', right: 'staff', load: async () => chapters.view },
  {
    name: 'tests',
    label: 'Assessment',
    right: 'staff',
    only: 'C',
    load: async () => (await import('../tests/scheduled.ts')).scheduledTests,
  },
]);
const taken: Screen = {
  title: () => state.subject!.name,
  full: true,
  view: () => tabs.view({ batch: state.batch!, subject: state.subject!, tests: state.tests, reload }),
};
const read = (subject: Subject) =>
  ask(courses.chaptersOfBatch({ batch: state.batch!.key, subject: subject.key }), { cover: true });
async function reload() {
  const reply = await read(state.subject!);
  if (reply) state.tests = reply.tests;
}
async function openSubject(subject: Subject) {
  const reply = await read(subject);
  if (!reply) return;
  Object.assign(state, { subject, tests: reply.tests });
  chapters.fill(reply.chapters.map(({ name, id, key, link }) => ({ name, id: String(id), key, link })));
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
  const reply = await ask(courses.subjectsOfBatch({ class: batch.classKey }), { cover: true });
  if (!reply) return;
  Object.assign(state, { batch, subjects: reply.subjects });
  go(subjects);
}

const batches = createReading<readonly Batch[]>();
const batchesView = () =>
  batches.view(list =>
    list.length
      ? html`<ul class="list" aria-label="Batches">${repeat(
          list,
          ({ id }) => id,
          batch => lead(nameOf(batch), () => openBatch(batch)),
        )}</ul>`
      : noRows('people', true, { text: 'No batches yet' }),
  );
/** They are read whenever the home is, and when somebody turns to them again. */
export function loadBatches() {
  void batches.read(async () => (await ask(courses.batches()))?.batches);
  return batchesView;
}
