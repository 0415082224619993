/**
 * The batches of a coaching institute. A batch opens the list of its subjects, and a subject the chapters and tests that
 * the batch gets.
 */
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
import { go } from '../../../kit/screens.ts';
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
/** What the tabs of a batch's subject get. */
export interface OpenBatch {
  batch: Batch;
  subject: Subject;
  /** The subject's tests, and the copies of them that are scheduled for this batch. */
  tests: readonly BatchTest[];
}
const nameWithCourse = ({ className, name }: Batch) => `${className} - ${name}`;

async function openSubject(batch: Batch, subject: Subject) {
  const read = () => ask(courses.chaptersOfBatch({ batch: batch.key, subject: subject.key }), { coversPage: true });
  const reply = await read();
  if (!reply) return;
  const state = store({ tests: reply.tests });
  /** The chapters need no refresh, because their two lists below move the rows themselves. */
  async function refreshTests() {
    const newReply = await read();
    if (newReply) state.tests = newReply.tests;
  }
  const chapterLists = createLinker({
    linkedHeading: 'Added Chapters',
    othersHeading: 'All Chapters',
    hasSearchBox: true,
    asksToRemove: true,
    mayChange: managesCourses,
    add: ({ key }) => courses.linkChapter({ batch: batch.key, chapter: key }, unwritten),
    remove: ({ linkKey, key }) => courses.unlinkChapter({ batchChapter: linkKey, chapter: key, batch: batch.key }),
    openRow: row => showTopicList(row),
  });
  chapterLists.fill(reply.chapters.map(({ name, id, key, linkKey }) => ({ name, id: String(id), key, linkKey })));
  const hasOthers = reply.chapters.some(({ linkKey }) => !linkKey);
  // Teachers look here for a new chapter that their students don't see. They can't add it themselves.
  const chaptersView = () =>
    html`${chapterLists.view()}${
      hasOthers && !managesCourses() ? html`<p class="none">The office adds chapters to a batch.</p>` : ''
    }`;
  const tabs = createTabs<OpenBatch>([
    { name: 'chapters', label: 'Chapter', right: 'staff', load: async () => chaptersView },
    {
      name: 'tests',
      label: 'Assessment',
      right: 'staff',
      load: async () => (await import('../tests/scheduled.ts')).scheduledTests,
    },
  ]);
  await tabs.load();
  go({
    title: subject.name,
    hidesMenu: true,
    refresh: refreshTests,
    view: () => tabs.view({ batch, subject, tests: state.tests }),
  });
}

const row = (name: string, open: () => unknown) =>
  html`<li><button class="row" @click=${open}><span class="text"><b>${name}</b></span>${icon('next')}</button></li>`;
async function openBatch(batch: Batch) {
  const reply = await ask(courses.subjectsOfBatch({ course: batch.classKey }), { coversPage: true });
  if (!reply) return;
  const { subjects } = reply;
  const subjectRow = (subject: Subject) => row(subject.name, () => openSubject(batch, subject));
  go({
    title: nameWithCourse(batch),
    hidesMenu: true,
    view: () =>
      subjects.length
        ? html`<ul class="list" aria-label="Subjects">${subjects.map(subjectRow)}</ul>`
        : noRows('book', { text: 'No subjects yet', hint: 'Add subjects to this course under "Add To Class".' }),
  });
}

const batches = createReading<readonly Batch[]>();
const batchesView = () =>
  batches.view(list =>
    list.length
      ? html`<ul class="list" aria-label="Batches">${repeat(
          list,
          ({ id }) => id,
          batch => row(nameWithCourse(batch), () => openBatch(batch)),
        )}</ul>`
      : noRows('people', { text: 'No batches yet' }),
  );
/**
 * Reads the batches and returns their view. The home calls this when it opens or is refreshed, and for each tap on its
 * tab "Batch".
 */
export function loadBatches() {
  void batches.read(async () => (await ask(courses.batches()))?.batches);
  return batchesView;
}
