/** The list of a batch's tests in a subject. Below the scheduled tests are the tests that can still be scheduled. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { required } from '../../../../contract/rules.ts';
import { answersShown, type BatchTest, testBelongsTo } from '../../../../contract/services/tests.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { go, optionsButton, showMenu } from '../../../kit/screens.ts';
import type { OpenBatch } from '../courses/batches.ts';
import { notPast } from '../months.ts';
import { spanText } from '../times.ts';
import { testKind } from './facts.ts';
import { openQuestions } from './questions.ts';
import { openResults } from './results.ts';
import { server } from './server.ts';

const form = createForm([
  { name: 'day', label: 'Date', kind: 'date', rule: required, min: schoolDay, check: notPast },
  { name: 'start', label: 'Start Time', kind: 'time', rule: required },
  {
    name: 'end',
    label: 'End Time',
    kind: 'time',
    rule: required,
    check: (end, { start = '' }) => (start < end ? undefined : 'The end must be after the start'),
  },
]);
function schedule({ id, key, type, title }: BatchTest, { batch }: OpenBatch) {
  form.openDraft(`test ${id} for ${batch.id}`);
  go(
    formScreen({
      title: 'Add Assessment',
      form,
      closesAfterSave: true,
      keepsDraft: true,
      view: () => html`<h2 class="section">${title}</h2><div class="form">${form.fields()}</div>`,
      save(values) {
        const times = { day: values.day, start: `${values.start}:00`, end: `${values.end}:00` };
        return ask(
          server.schedule({ test: key, batch: batch.key, ...times, type, belongsTo: testBelongsTo.subject }, form),
        );
      },
    }),
  );
}

/**
 * "Publish" shows the right answers to all students of the batch. With "Show Ans" each student sees them after
 * submitting the test.
 */
function openOptions(test: BatchTest, { batch }: OpenBatch) {
  const { key, type, title, published, reveal, starts } = test;
  const publish = (value: 'yes' | 'no') => ask(server.publishAnswers({ test: key, what: 'published', value }));
  const setReveal = (value: string) => ask(server.publishAnswers({ test: key, what: 'reveal', value }));
  const isOnLaterDay = starts!.slice(0, 10) > schoolDay();
  showMenu(
    [
      published ? { label: 'UnPublish', run: () => publish('no') } : { label: 'Publish', run: () => publish('yes') },
      { label: 'Edit Answers', run: () => openQuestions(test) },
      reveal === answersShown.atOnce
        ? { label: 'Hide Ans', run: () => setReveal(answersShown.byHand) }
        : { label: 'Show Ans', run: () => setReveal(answersShown.atOnce) },
      { label: 'Result', run: () => openResults(test, batch.key) },
      isOnLaterDay && {
        label: 'Delete',
        danger: true,
        confirm: 'Are you sure ?',
        run: () => ask(server.unschedule({ test: key, type })),
      },
    ],
    title,
  );
}

/** Says when students see the right answers. */
function answersText({ published, reveal }: BatchTest) {
  if (published) return 'Answers published';
  return reveal === answersShown.atOnce ? 'Answers shown on submission' : 'Answers hidden';
}
const scheduledRow = (test: BatchTest, openBatch: OpenBatch) => {
  const details = [spanText(test.starts!, test.ends!), `${testKind(test)} · ${answersText(test)}`];
  return html`<li class="record wide">
  <button class="row" @click=${() => openResults(test, openBatch.batch.key)}><span class="text">
    <b>${test.title}</b>${details.map(text => html`<small>${text}</small>`)}</span>${icon('next')}</button>
  ${optionsButton(test.title, () => openOptions(test, openBatch))}</li>`;
};
const offeredRow = (test: BatchTest, openBatch: OpenBatch) => html`<li class="record">
  <span class="row"><span class="text"><b>${test.title}</b><small>${testKind(test)}</small></span></span>
  <button class="tool" aria-label="Add ${test.title}"
    @click=${() => schedule(test, openBatch)}>${icon('plus')}</button></li>`;

export function scheduledTests(openBatch: OpenBatch) {
  // A master is the test that staff have written. Scheduling it makes a copy for the batch.
  const scheduled = openBatch.tests.filter(({ isMaster }) => !isMaster);
  const isScheduled = ({ id }: BatchTest) => scheduled.some(({ master }) => master === id);
  const offered = openBatch.tests.filter(test => test.isMaster && !isScheduled(test));
  if (!openBatch.tests.length) {
    return noRows('worksheet', {
      text: 'No assessments yet',
      hint: 'Write one under "Subject", then schedule it here.',
    });
  }
  const list = (label: string, tests: readonly BatchTest[], draw: typeof scheduledRow) =>
    tests.length
      ? html`<h2 class="section">${label}</h2>
          <ul class="list" aria-label=${label}>${repeat(
            tests,
            ({ id }) => id,
            test => draw(test, openBatch),
          )}</ul>`
      : '';
  return html`${list('Active Assessments', scheduled, scheduledRow)}${list('Assessments', offered, offeredRow)}`;
}
