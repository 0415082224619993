/** What the record of a test says of it. */
import type { GivenChapterTest, WrittenChapterTest } from '../../../../contract/services/chapter-tests.ts';
import type { Test } from '../../../../contract/services/tests.ts';

export const testKind = ({ type }: Test) => (type === 'quiz' ? 'Quiz' : 'OMR');
export const isScheduled = ({ starts }: Test) => starts !== null;
/** How long a chapter's test should take, "1 hr 30 min"; nothing when none is said. */
export const durationOf = ({ hours, minutes }: GivenChapterTest | WrittenChapterTest) =>
  [hours && `${hours} hr`, minutes && `${minutes} min`].filter(Boolean).join(' ');
