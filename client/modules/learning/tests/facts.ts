/** Short facts about a test, for lists. */
import { html } from 'lit-html';
import type { GivenChapterTest, WrittenChapterTest } from '../../../../contract/services/chapter-tests.ts';
import type { Test } from '../../../../contract/services/tests.ts';

/** An answer sheet is called "OMR" in the app, like the printed sheets that machines read. */
export const testKind = ({ type }: Test) => (type === 'quiz' ? 'Quiz' : 'OMR');
export const isScheduled = ({ starts }: Test) => starts !== null;
/** Each batch has a copy of the test. Who corrects a right answer only in the test itself leaves the results wrong. */
export const copiesNote = ({ given }: Test) =>
  given
    ? html`<p class="standing">Batches have this test already. To correct their results, use "Edit Answers" under "Batch".</p>`
    : '';
/** "1 hr 30 min": how long a chapter's test should take. Empty if staff have not set a time. */
export const durationOf = ({ hours, minutes }: GivenChapterTest | WrittenChapterTest) =>
  [hours && `${hours} hr`, minutes && `${minutes} min`].filter(Boolean).join(' ');
