/**
 * Tests of a chapter, in coaching institutes: staff write them and give them to batches, and students take as long as
 * they need. They are answered as all tests are; only the clock counts up.
 */
import { digits, required, text } from '../../contract/rules.ts';
import { unwritten } from '../remote/client.ts';
import '../modules/learning/learning.css';
import { html } from 'lit-html';
import {
  chapterTestService,
  type GivenChapterTest,
  type WrittenChapterTest,
} from '../../contract/services/chapter-tests.ts';
import type { Batch, Chapter } from '../../contract/services/courses.ts';
import { limits } from '../../contract/services/tests.ts';
import { serviceOf } from '../frame/server.ts';
import { isStudent } from '../frame/session.ts';
import { ask } from '../kit/ask.ts';
import { store } from '../kit/draw.ts';
import { createForm } from '../kit/form.ts';
import { formScreen } from '../kit/form-screen.ts';
import { icon } from '../kit/icons.ts';
import { noRows } from '../kit/no-rows.ts';
import { closeScreen, go, optionsButton, type Screen, showMenu } from '../kit/screens.ts';
import { server as courses } from '../modules/learning/server.ts';
import { kindOf } from '../modules/learning/tests/facts.ts';
import { load } from '../modules/learning/tests/paper.ts';
import { openQuestions } from '../modules/learning/tests/questions.ts';
import { openResults } from '../modules/learning/tests/results.ts';
import { server } from '../modules/learning/tests/server.ts';
import { showSheet } from '../modules/learning/tests/sheet.ts';

const written = serviceOf(chapterTestService);

interface Way {
  name: string;
  open(): unknown;
}
const list = (title: string, ways: readonly Way[]) =>
  go({
    title,
    full: true,
    view: () =>
      ways.length
        ? html`<ul class="list" aria-label=${title}>${ways.map(
            ({ name, open }) =>
              html`<li><button class="row" @click=${open}><span class="text"><b>${name}</b></span>${icon('next')}</button></li>`,
          )}</ul>`
        : noRows('book', true, { text: 'Nothing here yet' }),
  });

export async function showSubjects() {
  const call: Promise<{ subjects: readonly { name: string; key: string }[] }> = isStudent
    ? courses.studiedSubjects()
    : courses.subjects();
  const reply = await ask(call, { cover: true });
  if (reply)
    list(
      'Subjects',
      reply.subjects.map(({ name, key }) => ({ name, open: () => showChapters(name, key) })),
    );
}
async function showChapters(title: string, subject: string) {
  const call = isStudent ? courses.studiedChapters({ subject, section: '', class: '' }) : courses.chapters({ subject });
  const reply = await ask(call, { cover: true });
  if (reply)
    list(
      title,
      reply.chapters.map(chapter => ({ name: chapter.name, open: () => showTests(chapter) })),
    );
}

const state = store({
  chapter: {} as Chapter,
  tests: [] as readonly (WrittenChapterTest | GivenChapterTest)[],
  batches: [] as readonly Batch[],
});
async function read({ key } = state.chapter) {
  const reply = await ask(courses.lesson({ lesson: key, context: key, flag: 'A', chapter: key }), { cover: true });
  if (reply) state.tests = reply.tests;
  return reply;
}
async function showTests(chapter: Chapter) {
  const batches = isStudent ? [] : (await ask(courses.batches(), { cover: true }))?.batches;
  if (!batches || !(await read(chapter))) return;
  Object.assign(state, { chapter, batches });
  go({
    title: chapter.name,
    full: true,
    view: () =>
      isStudent ? givenView(state.tests as GivenChapterTest[]) : writtenView(state.tests as WrittenChapterTest[]),
  });
}
/** "1 hr 30 min"; nothing when none is said. */
const timeOf = ({ hours, minutes }: GivenChapterTest | WrittenChapterTest) =>
  [hours && `${hours} hr`, minutes && `${minutes} min`].filter(Boolean).join(' ');

/* Staff */

let isNew = true;
const counts = (most: number, step: number, unit: string) =>
  Array.from({ length: most / step + 1 }, (_, at) => ({ value: String(at * step), label: `${at * step} ${unit}` }));
const form = createForm([
  {
    ...{ name: 'type', label: 'Type', kind: 'choice', start: 'A', when: () => isNew },
    options: [
      { value: 'A', label: 'Questionaire' },
      { value: 'O', label: 'OMR' },
    ],
  },
  { name: 'title', label: 'Title', rule: text(1, limits.title) },
  { name: 'hours', label: 'Maximum Time', kind: 'select', start: '0', options: counts(12, 1, 'hr') },
  { name: 'minutes', label: 'Minutes', kind: 'select', start: '0', options: counts(55, 5, 'min') },
  {
    ...{ name: 'options', label: 'No of Options', kind: 'select', rule: required },
    options: limits.options.map(count => ({ value: String(count), label: String(count) })),
  },
  {
    ...{ name: 'rows', label: 'No of questions', kind: 'number', rule: digits(1, 3) },
    when: ({ type }) => isNew && type === 'O',
  },
  { name: 'text', label: 'Description', kind: 'area', rule: text(1, limits.text) },
]);
const entered = ({ type, title, text, options, hours, minutes }: typeof form.values) => ({
  ...{ type, title, text, options },
  ...{ hours: Number(hours), minutes: Number(minutes) },
});
function add() {
  isNew = true;
  form.begin(`chapter test ${state.chapter.id}`);
  let made = '';
  go(
    formScreen({
      ...{ title: 'Add Assignment', form, closes: true, keeps: true },
      async save(values) {
        const rows = Number(values.rows);
        const reply = await ask(written.addTest({ ...entered(values), rows, chapter: state.chapter.key }, form), {
          cover: true,
        });
        made = reply?.key ?? '';
        return reply;
      },
      // Its questions come next, over the list.
      async left() {
        if (!made) return;
        await read();
        const test = state.tests.find(({ key }) => key === made);
        if (test) await openQuestions(test);
      },
    }),
  );
}
function change({ id, key, type, title, text, options, hours, minutes }: WrittenChapterTest) {
  isNew = false;
  const stored = { type, title, text, options: String(options), hours: String(hours), minutes: String(minutes) };
  form.begin(`chapter test ${id}`, stored);
  go(
    formScreen({
      ...{ title: 'Edit Assignment', form, closes: true },
      async save(values) {
        // The time is one value at the server.
        const changed = form.changed().replace('hours', 'minutes');
        const call = written.changeTest({ ...entered(values), test: key, changed });
        return (await ask(call, { cover: true })) && read();
      },
    }),
  );
}
const noTimes = { day: '', start: '', end: '' };
const give = ({ id, key, type, title }: WrittenChapterTest) => {
  const has = (batch: Batch) =>
    (state.tests as WrittenChapterTest[]).some(one => one.master === id && one.batch === String(batch.id));
  showMenu(
    state.batches
      .filter(batch => !has(batch))
      .map(batch => ({
        label: `${batch.className} ${batch.name}`,
        run: async () =>
          (await ask(server.schedule({ test: key, batch: batch.key, type, kind: 'A', ...noTimes }, unwritten), {
            cover: true,
          })) && read(),
      })),
    `Give: ${title}`,
  );
};
function writtenView(tests: readonly WrittenChapterTest[]) {
  const row = (test: WrittenChapterTest, note: string, open: () => unknown, options: Parameters<typeof showMenu>[0]) =>
    html`<li class="record wide"><button class="row" @click=${open}><span class="text"><b>${test.title}</b>
      <small>${note}</small></span>${icon('next')}</button>${optionsButton(test.title, () => showMenu(options, test.title))}</li>`;
  const batchOf = ({ batch }: WrittenChapterTest) => state.batches.find(({ id }) => String(id) === batch);
  const [masters, copies] = ['Y', 'N'].map(kind => tests.filter(({ isMaster }) => isMaster === kind));
  return html`${
    tests.length ? '' : noRows('worksheet', true, { text: 'No assignments yet', hint: 'Write the first one.' })
  }
    ${copies!.length ? html`<h2 class="section">Published Assignments</h2>` : ''}
    <ul class="list" aria-label="Published Assignments">${copies!.map(test => {
      const result = () => openResults(test, batchOf(test)?.key);
      return row(test, [batchOf(test)?.name, timeOf(test)].filter(Boolean).join(' · '), result, [
        { label: 'Edit Answers', run: () => openQuestions(test) },
        { label: 'Result', run: result },
      ]);
    })}</ul>
    ${masters!.length ? html`<h2 class="section">Assignments</h2>` : ''}
    <ul class="list" aria-label="Assignments">${masters!.map(test =>
      row(test, [kindOf(test), timeOf(test)].filter(Boolean).join(' · '), () => openQuestions(test), [
        { label: 'Give to a batch', run: () => give(test) },
        { label: 'Edit', run: () => change(test) },
        { label: 'Add Ques', run: () => openQuestions(test) },
        {
          ...{ label: 'Delete', danger: true, confirm: 'Are you sure ?' },
          run: async () => (await ask(server.deleteTest({ test: test.key }), { cover: true })) && read(),
        },
      ]),
    )}</ul>
    <div class="add-line"><button class="main soft" @click=${add}>${icon('plus')}Add Assignment</button></div>`;
}

/* Students */

async function take(test: GivenChapterTest) {
  if (!(await load(test))) return;
  showSheet(() => void read());
  void read();
}
function open(test: GivenChapterTest) {
  if (test.sheetId) return take(test);
  async function begin() {
    await closeScreen(description);
    await take(test);
  }
  const description: Screen = {
    ...{ title: test.title, full: true },
    actions: () => [{ label: 'Start', run: begin }],
    view: () =>
      html`<section class="card"><h2>Description</h2><p>${test.text}</p><small>${timeOf(test)}</small></section>`,
  };
  go(description);
}
const givenView = (tests: readonly GivenChapterTest[]) =>
  tests.length
    ? html`<ul class="list" aria-label="Tests">${tests.map(test => {
        const tag = test.submitted ? 'Submitted' : test.sheetId ? 'Started' : '';
        return html`<li class="record wide"><button class="row" @click=${() => open(test)}><span class="text">
            <b>${test.title} ${tag ? html`<span class="tag">${tag}</span>` : ''}</b><small>${timeOf(test)}</small></span>${icon('next')}</button>
          <button class="chip" aria-label=${`Result, ${test.title}`} @click=${() => openResults(test)}>Result</button></li>`;
      })}</ul>`
    : noRows('pen', true, { text: 'No tests yet' });
