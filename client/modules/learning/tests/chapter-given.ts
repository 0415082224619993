/**
 * The list of a student's tests about one chapter, which people know as "Assignments". The tests have no end: a clock
 * counts up until the student submits.
 */
import './given.css';
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { GivenChapterTest } from '../../../../contract/services/chapter-tests.ts';
import { icon } from '../../../kit/icons.ts';
import { refusedAnswersLink } from '../answering/refused.ts';
import { lessonContent, type OpenLesson } from '../courses/open-lesson.ts';
import { durationOf } from './facts.ts';
import { openTest } from './paper.ts';
import { openResults } from './results.ts';
import { showDescription, showSheet } from './sheet.ts';

async function openSheet(test: GivenChapterTest) {
  if (!(await openTest(test))) return;
  const reloadList = () => {
    void lessonContent.refresh();
  };
  // The list is read again when the student leaves the test, and also now, because it has to say "Started".
  showSheet(reloadList);
  reloadList();
}
const openOrDescribe = (test: GivenChapterTest) =>
  test.sheetId
    ? openSheet(test)
    : showDescription(test, html`<small>${durationOf(test)}</small>`, () => openSheet(test));
function stateOf(test: GivenChapterTest) {
  if (test.submitted) return 'Submitted';
  return test.sheetId ? 'Started' : '';
}
const row = (test: GivenChapterTest) => {
  const tag = stateOf(test);
  return html`<li class="record wide given-test"><button class="row" @click=${() => openOrDescribe(test)}><span class="text">
      <b>${`${test.title} `}${tag ? html`<span class="tag">${tag}</span>` : ''}</b><small>${durationOf(test)}</small></span>${icon('next')}</button>
    <button class="chip" aria-label=${`Result, ${test.title}`} @click=${() => openResults(test)}>Result</button></li>`;
};
/** Draws the list. Here `tests` are always of the type `GivenChapterTest`, because only staff get the other type. */
export const givenTests = ({ reply }: OpenLesson) =>
  html`${refusedAnswersLink()}<ul class="list" aria-label="Assignments">${repeat(
    (reply?.tests ?? []) as readonly GivenChapterTest[],
    ({ id }) => id,
    row,
  )}</ul>`;
