/**
 * The list of a chapter's tests for staff, who write them here and give them to batches. Each batch gets a copy of the
 * test; the test that was written is the master. The texts on the screen call these tests assignments.
 */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { text } from '../../../../contract/rules.ts';
import { chapterTestService, type WrittenChapterTest } from '../../../../contract/services/chapter-tests.ts';
import { answersShown, limits, type Test, testBelongsTo } from '../../../../contract/services/tests.ts';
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

const chapterTests = serviceOf(chapterTestService);

/** The options of a list: "0 min", "5 min" and so on up to `most`. */
const durations = (most: number, step: number, unit: string) =>
  Array.from({ length: most / step + 1 }, (_, index) => {
    const value = String(index * step);
    return { value, label: `${value} ${unit}` };
  });
const form = createForm([
  // Staff know the type by this spelling.
  typeField({ quizLabel: 'Questionaire' }),
  { name: 'title', label: 'Title', placeholder: 'Title', rule: text(1, limits.title) },
  { name: 'hours', label: 'Maximum Time', kind: 'select', initialValue: '0', options: durations(12, 1, 'hr') },
  { name: 'minutes', label: 'Minutes', kind: 'select', initialValue: '0', options: durations(55, 5, 'min') },
  ...paperFields,
]);
/** The fields that are sent both for a new test and for a changed one. */
const fieldsToSend = ({ type, title, text, options, hours, minutes }: typeof form.values) => ({
  type,
  title,
  text,
  options,
  hours: Number(hours),
  minutes: Number(minutes),
});

/** Adds a test to the open chapter. */
function add(chapter: OpenLesson) {
  form.openDraft(`chapter test new ${chapter.id}`);
  let addedTest: Test | undefined;
  go(
    formScreen({
      title: 'Add Assignment',
      form,
      closesAfterSave: true,
      keepsDraft: true,
      async save(values) {
        const reply = await lessonContent.save(
          chapterTests.addTest({ ...fieldsToSend(values), rows: Number(values.rows), chapter: chapter.key }, form),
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
        addedTest = { id: reply.id, key: reply.key, type: type as Test['type'], ...fields };
        return true;
      },
      // After a new test was saved, the screen for its questions opens over the list.
      afterLeaving: () => {
        if (addedTest) void openQuestions(addedTest);
      },
    }),
  );
}
/** The fields that can be changed later. The type and the number of rows are only chosen when a test is added. */
const changeable = ['title', 'hours', 'minutes', 'options', 'text'] as const;
const formValuesOf = ({ type, title, text, options, hours, minutes }: WrittenChapterTest) => ({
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
 * The names of the changed fields, and the values that stood there before. The form has two fields for the maximum
 * time, but the server stores it as one number of minutes. So when somebody changes 1 hour 30 minutes, the changed field
 * is `minutes`, and "90" stood there before.
 */
function changesOf({ hours, minutes }: WrittenChapterTest) {
  const oldValues = new Map(Object.entries(form.seenByName()));
  const isTimeChanged = oldValues.has('hours') || oldValues.has('minutes');
  oldValues.delete('hours');
  if (isTimeChanged) oldValues.set('minutes', String(hours * 60 + minutes));
  // To the server, an empty `changed` means that all fields were changed.
  return { changed: [...oldValues.keys()].join() || 'none', seen: [...oldValues.values()] };
}
function change(test: WrittenChapterTest) {
  const { id, key } = test;
  /** The test whose values the form has taken over. After a failed save, this can be a colleague's newer version. */
  let shownTest = test;
  form.openDraft(`chapter test ${id}`, formValuesOf(test));
  const screen = formScreen({
    title: 'Edit Assignment',
    form,
    closesAfterSave: true,
    view: () => html`<div class="form">${form.fields(changeable)}</div>`,
    save: values =>
      lessonContent.save(chapterTests.changeTest({ ...fieldsToSend(values), test: key, ...changesOf(shownTest) }), {
        onFailure() {
          const newer = lessonContent.value?.tests.find(one => one.id === id);
          if (!newer || screenOnTop() !== screen) return;
          shownTest = newer as WrittenChapterTest;
          form.takeNewer(formValuesOf(shownTest));
        },
      }),
  });
  go(screen);
}

/** A chapter's test has no start or end. */
const noTimes = { day: '', start: '', end: '' };
/** Opens a menu with the running batches that don't have the test yet. `allTests` are the chapter's. */
async function give({ id, key, type, title }: WrittenChapterTest, allTests: readonly WrittenChapterTest[]) {
  const reply = await ask(courses.batches(), { coversPage: true });
  if (!reply) return;
  const batchesWithTest = new Set(allTests.filter(({ master }) => master === id).map(({ batch }) => batch));
  const otherBatches = reply.batches.filter(({ id, ended }) => !ended && !batchesWithTest.has(String(id)));
  if (!otherBatches.length) return say('No other batch is running.', 'note');
  showMenu(
    otherBatches.map(batch => ({
      label: `${batch.className} - ${batch.name}`,
      run: () =>
        lessonContent.save(
          server.schedule(
            { test: key, batch: batch.key, type, belongsTo: testBelongsTo.chapter, ...noTimes },
            unwritten,
          ),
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
  const showResults = () => openResults(test);
  return row(test, test.batchName ?? '', showResults, [
    { label: 'Edit Answers', run: () => openQuestions(test) },
    { label: 'Result', run: showResults },
  ]);
};
const writtenRow = (test: WrittenChapterTest, allTests: readonly WrittenChapterTest[]) =>
  row(test, testKind(test), () => openQuestions(test), [
    { label: 'Give to a batch', run: () => give(test, allTests) },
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
/** Draws the list. Only chapters have it, so the open lesson is never a topic. */
export function writtenTests(chapter: OpenLesson) {
  const allTests = (chapter.reply?.tests ?? []) as readonly WrittenChapterTest[];
  const copiesOfBatches = allTests.filter(({ isMaster }) => !isMaster);
  const masters = allTests.filter(({ isMaster }) => isMaster);
  return html`${
    allTests.length
      ? ''
      : noRowsYet('worksheet', !!chapter.reply, {
          text: 'No assignments yet',
          hint: 'Write one here, then give it to a batch.',
        })
  }
    ${list('Published Assignments', copiesOfBatches, givenRow)}
    ${list('Assignments', masters, test => writtenRow(test, allTests))}
    <div class="add-line"><button class="main soft" @click=${() => add(chapter)}>${icon('plus')}Add Assignment</button></div>`;
}
