/** The list of a chapter's tests for staff, who write them here and give them to batches. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { text } from '../../../../contract/rules.ts';
import { chapterTestService, type WrittenChapterTest } from '../../../../contract/services/chapter-tests.ts';
import { answersShown, limits, type Test, testOf } from '../../../../contract/services/tests.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { say } from '../../../kit/messages.ts';
import { noRowsYet } from '../../../kit/no-rows.ts';
import { go, type MenuItem, optionsButton, screenOnTop, showMenu } from '../../../kit/screens.ts';
import { unwritten } from '../../../remote/client.ts';
import { lessonContent, type OpenLesson } from '../courses/open-lesson.ts';
import { courses } from '../courses/server.ts';
import { durationOf, testKind } from './facts.ts';
import { paperFields, typeField } from './paper-fields.ts';
import { openQuestions } from './questions.ts';
import { openResults } from './results.ts';
import { server } from './server.ts';

const service = serviceOf(chapterTestService);

/** The options of a list: "0 min", "5 min" and so on up to `most`. */
const durations = (most: number, step: number, unit: string) =>
  Array.from({ length: most / step + 1 }, (_, index) => {
    const value = String(index * step);
    return { value, label: `${value} ${unit}` };
  });
const form = createForm([
  typeField('Questionaire'),
  { name: 'title', label: 'Title', placeholder: 'Title', rule: text(1, limits.title) },
  { name: 'hours', label: 'Maximum Time', kind: 'select', initialValue: '0', options: durations(12, 1, 'hr') },
  { name: 'minutes', label: 'Minutes', kind: 'select', initialValue: '0', options: durations(55, 5, 'min') },
  ...paperFields,
]);
/** The fields that a new test and a changed one send alike. */
const fieldsToSend = ({ type, title, text, options, hours, minutes }: typeof form.values) => ({
  type,
  title,
  text,
  options,
  hours: Number(hours),
  minutes: Number(minutes),
});

/** Adds a test to the open lesson. Topics don't have this list, so the lesson is always a chapter. */
function add({ id: lesson, key: chapter }: OpenLesson) {
  form.begin(`chapter test new ${lesson}`);
  let made: Test | undefined;
  go(
    formScreen({
      title: 'Add Assignment',
      form,
      closesAfterSave: true,
      keepsDraft: true,
      async save(values) {
        const reply = await lessonContent.save(
          service.addTest({ ...fieldsToSend(values), rows: Number(values.rows), chapter }, form),
        );
        if (!reply) return false;
        const { type, title, text, options } = values;
        const fields = {
          title,
          text,
          options: Number(options),
          reveal: answersShown.atOnce,
          published: false,
          starts: null,
          ends: null,
        };
        made = { id: reply.id, key: reply.key, type: type as Test['type'], ...fields };
        return true;
      },
      // After a new test was saved, the screen for its questions opens over the list.
      afterLeaving: () => {
        if (made) void openQuestions(made);
      },
    }),
  );
}
/** The fields that can be changed later. The type and the number of rows are only chosen when a test is added. */
const changeable = ['title', 'hours', 'minutes', 'options', 'text'] as const;
const fieldsOf = ({ type, title, text, options, hours, minutes }: WrittenChapterTest) => ({
  type,
  title,
  text,
  options: String(options),
  // The form for a changed test doesn't show the number of rows, but checks it all the same.
  rows: '1',
  hours: String(hours),
  minutes: String(minutes),
});
/**
 * The names of the changed fields, and the values that stood there before. The server stores hours and minutes as one
 * number, `minutes`.
 */
function changesOf({ hours, minutes }: WrittenChapterTest) {
  const names = form.changed().split(',');
  const seen = new Map(form.seen().map((text, index) => [names[index], text]));
  const isTimeChanged = seen.has('hours') || seen.has('minutes');
  seen.delete('hours');
  if (isTimeChanged) seen.set('minutes', String(hours * 60 + minutes));
  // To the server, an empty `changed` means that all fields were changed.
  return { changed: [...seen.keys()].join() || 'none', seen: [...seen.values()] };
}
function change(test: WrittenChapterTest) {
  const { id, key } = test;
  /** The test as the form last showed it. A failed save loads what a colleague may have changed. */
  let known = test;
  form.begin(`chapter test ${id}`, fieldsOf(test));
  const screen = formScreen({
    title: 'Edit Assignment',
    form,
    closesAfterSave: true,
    view: () => html`<div class="form">${form.fields(changeable)}</div>`,
    save: values =>
      lessonContent.save(service.changeTest({ ...fieldsToSend(values), test: key, ...changesOf(known) }), {
        failed() {
          const newer = lessonContent.value?.tests.find(one => one.id === id);
          if (!newer || screenOnTop() !== screen) return;
          known = newer as WrittenChapterTest;
          form.takeNewer(fieldsOf(known));
        },
      }),
  });
  go(screen);
}

/** A chapter's test has no start or end. */
const noTimes = { day: '', start: '', end: '' };
/** Opens a menu with the batches that don't have the test yet. */
async function give({ id, key, type, title }: WrittenChapterTest, all: readonly WrittenChapterTest[]) {
  const reply = await ask(courses.batches(), { coversPage: true });
  if (!reply) return;
  const batchesWithTest = new Set(all.filter(({ master }) => master === id).map(({ batch }) => batch));
  const otherBatches = reply.batches.filter(batch => !batchesWithTest.has(String(batch.id)));
  if (!otherBatches.length) return say('Every batch has it already.', 'note');
  showMenu(
    otherBatches.map(batch => ({
      label: `${batch.className} - ${batch.name}`,
      run: () =>
        lessonContent.save(
          server.schedule({ test: key, batch: batch.key, type, kind: testOf.chapter, ...noTimes }, unwritten),
        ),
    })),
    `Give: ${title}`,
  );
}

const row = (test: WrittenChapterTest, note: string, open: () => unknown, options: readonly MenuItem[]) =>
  html`<li class="record wide"><button class="row" @click=${open}><span class="text"><b>${test.title}</b>
      <small>${[note, durationOf(test)].filter(Boolean).join(' · ')}</small></span>${icon('next')}</button>
    ${optionsButton(test.title, () => showMenu(options, test.title))}</li>`;
const givenRow = (test: WrittenChapterTest) => {
  const result = () => openResults(test);
  return row(test, test.batchName ?? '', result, [
    { label: 'Edit Answers', run: () => openQuestions(test) },
    { label: 'Result', run: result },
  ]);
};
const writtenRow = (test: WrittenChapterTest, all: readonly WrittenChapterTest[]) =>
  row(test, testKind(test), () => openQuestions(test), [
    { label: 'Give to a batch', run: () => give(test, all) },
    { label: 'Edit', run: () => change(test) },
    { label: 'Add Ques', run: () => openQuestions(test) },
    {
      label: 'Delete',
      danger: true,
      confirm: 'Are you sure ?',
      run: () => lessonContent.save(server.deleteTest({ test: test.key })),
    },
  ]);
const list = (label: string, tests: readonly WrittenChapterTest[], draw: typeof givenRow) =>
  tests.length
    ? html`<h2 class="section">${label}</h2><ul class="list" aria-label=${label}>${repeat(tests, ({ id }) => id, draw)}</ul>`
    : '';
export function writtenTests(open: OpenLesson) {
  const all = (open.reply?.tests ?? []) as readonly WrittenChapterTest[];
  const copiesOfBatches = all.filter(({ isMaster }) => !isMaster);
  const masters = all.filter(({ isMaster }) => isMaster);
  return html`${
    all.length
      ? ''
      : noRowsYet('worksheet', !!open.reply, {
          text: 'No assignments yet',
          hint: 'Write one here, then give it to a batch.',
        })
  }
    ${list('Published Assignments', copiesOfBatches, givenRow)}
    ${list('Assignments', masters, test => writtenRow(test, all))}
    <div class="add-line"><button class="main soft" @click=${() => add(open)}>${icon('plus')}Add Assignment</button></div>`;
}
