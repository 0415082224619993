/** The list of a student's tests in a subject, with their times and results. */
import './given.css';
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { GivenTest } from '../../../../contract/services/tests.ts';
import { connection } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, dayHere, daysAway, hourText, serverTime } from '../../../kit/dates.ts';
import { icon } from '../../../kit/icons.ts';
import { say } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { clock } from '../answering/clock.ts';
import { refusedAnswersLink } from '../answering/refused.ts';
import type { SubjectTests } from '../courses/chapters.ts';
import { spanText, toDeviceTime } from '../times.ts';
import { openTest } from './paper.ts';
import { openResults } from './results.ts';
import { server } from './server.ts';
import { showDescription, showSheet } from './sheet.ts';

/* Students get only tests that were scheduled for their batch, so `starts` and `ends` are never null here. */

const isOver = ({ ends }: GivenTest) => serverTime(ends!).getTime() <= clock.now();
const stateOf = (test: GivenTest) => {
  if (test.submitted) return 'Submitted';
  if (isOver(test)) return 'Over';
  return test.sheetId ? 'Started' : '';
};
const whenOf = ({ starts, ends }: GivenTest) => {
  const start = toDeviceTime(starts!);
  return html`<small>${daysAway(start, dayHere())}</small><small>${spanText(start, toDeviceTime(ends!))}</small>`;
};

const openingText = ({ starts }: GivenTest) => {
  const start = toDeviceTime(starts!);
  return `on ${dateText(start, 'dd-Mmm')} at ${hourText(start)}`;
};

type Reload = SubjectTests['reload'];
async function openSheet(test: GivenTest, reload: Reload) {
  if (!(await openTest(test))) return;
  const reloadList = () => {
    void reload();
  };
  // The list is read again when the student leaves the test, and also now: the phone keeps the list, and has to know
  // that the test was started even if the app is closed during the test.
  showSheet(reloadList);
  reloadList();
}
async function open(test: GivenTest, reload: Reload) {
  // Before a new test begins, the server says whether it is time, and the student reads the description. Without a
  // connection only a paper that the phone has kept can be opened.
  const isNew = !test.sheetId && !isOver(test);
  if (!isNew || !connection.online) return openSheet(test, reload);
  const reply = await ask(server.hasBegun({ test: test.key }), { coversPage: true });
  if (!reply) return;
  if (!reply.begun) return say(`Assessment not yet started. It opens ${openingText(test)}.`);
  showDescription(test, whenOf(test), () => openSheet(test, reload));
}

const resultButton = (test: GivenTest) =>
  html`<button class="chip" aria-label=${`Result, ${test.title}`} @click=${() => openResults(test)}>Result</button>`;
const row = (test: GivenTest, reload: Reload) => {
  const tag = stateOf(test);
  const titleView = html`<b>${`${test.title} `}${tag ? html`<span class="tag">${tag}</span>` : ''}</b>`;
  const isOnLaterDay = toDeviceTime(test.starts!).slice(0, 10) > dayHere();
  return html`<li class="record wide given-test"><button class="row" @click=${() => open(test, reload)}>
      <span class="text">${titleView}${whenOf(test)}</span>${icon('next')}</button>
    ${isOnLaterDay ? '' : resultButton(test)}</li>`;
};
/** Draws the list. The tests of a `SubjectTests` are always of the type `GivenTest` when a student has opened it. */
export const givenView = ({ tests, reload }: SubjectTests) =>
  tests.length
    ? html`${refusedAnswersLink()}<ul class="list" aria-label="Tests">${repeat(
        tests as readonly GivenTest[],
        ({ id }) => id,
        test => row(test, reload),
      )}</ul>`
    : noRows('pen', { text: 'No tests yet', hint: 'They appear here as soon as your batch gets one.' });
