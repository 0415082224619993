/** Short facts about a test, for lists. */
import type { GivenChapterTest, WrittenChapterTest } from '../../../../contract/services/chapter-tests.ts';
import type { Test } from '../../../../contract/services/tests.ts';

/** An answer sheet is called "OMR" in the app, like the printed sheets that machines read. */
export const testKind = ({ type }: Test) => (type === 'quiz' ? 'Quiz' : 'OMR');
export const isScheduled = ({ starts }: Test) => starts !== null;
/** "1 hr 30 min": how long a chapter's test should take. Empty if staff have not set a time. */
export const durationOf = ({ hours, minutes }: GivenChapterTest | WrittenChapterTest) =>
  [hours && `${hours} hr`, minutes && `${minutes} min`].filter(Boolean).join(' ');
