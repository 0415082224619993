/** The lists of tests: what staff see of a subject, chapter or batch, and what a student can take. */
import type { GivenChapterTest, WrittenChapterTest } from '../../contract/services/chapter-tests.ts';
import { type BatchTest, type GivenTest, type Test, withheld } from '../../contract/services/tests.ts';
import type { Caller } from './accounts.ts';
import { wireTime } from './clock.ts';
import { placeOf } from './places.ts';
import { signedKey } from './secrets.ts';
import {
  areAnswersReleased,
  isGiven,
  isScheduled,
  type ScheduledTest,
  type StoredTest,
  type TestBase,
  testsWhere,
  typeOf,
} from './tests.ts';
import { choicesOf, sheetOf } from './tests-taken.ts';

const testRow = (test: StoredTest): Test => ({
  id: test.id,
  key: signedKey('test', test.id),
  type: typeOf(test),
  title: test.title,
  text: test.text,
  options: test.options,
  reveal: test.reveal,
  published: !!test.published,
  starts: isScheduled(test) ? wireTime(test.starts) : null,
  ends: isScheduled(test) ? wireTime(test.ends) : null,
});
/** Whether a test is about the whole subject and not about one of its chapters. */
const isOfSubjectSql = 't.learning_subject = :subject and t.chapter is null';
/** The tests that staff have written for a subject, without the copies for batches. */
export const testsOfSubject = (caller: Caller, subject: number) =>
  testsWhere(caller, `${isOfSubjectSql} and t.section is null`, { subject }).map(test => ({
    ...testRow(test),
    given: isGiven(test),
  }));
/** The masters of a subject, which are the tests that staff have written, and their copies for this batch. */
export const testsForBatch = (caller: Caller, batch: number, subject: number) =>
  testsWhere(caller, `${isOfSubjectSql} and (t.section is null or t.section = :batch)`, { subject, batch }).map(
    (test): BatchTest => ({ ...testRow(test), isMaster: !isScheduled(test), master: test.master }),
  );
/** A test in the list of a student, with the student's sheet. */
function givenRow(test: ScheduledTest, account: number): GivenTest {
  const sheet = sheetOf(test, account);
  return {
    ...testRow(test),
    reveal: areAnswersReleased(test) ? test.reveal : withheld,
    sheetId: sheet?.id ?? null,
    sheet: sheet ? signedKey('test sheet', sheet.id) : null,
    started: sheet ? wireTime(sheet.started) : null,
    submitted: sheet?.submitted ? wireTime(sheet.submitted) : null,
    choices: sheet ? choicesOf(sheet) : null,
  };
}
/**
 * The tests of a subject that a student can take or has taken. For a student, `testsWhere` finds only the copies that
 * were scheduled for the student's batches.
 */
export const testsGivenTo = (caller: Caller, subject: number) =>
  testsWhere<ScheduledTest>(caller, isOfSubjectSql, { subject }).map(test => givenRow(test, caller.account));

/** How long a chapter's test should take: 90 minutes are `{ hours: 1, minutes: 30 }`. */
function durationOf({ minutes }: TestBase) {
  const total = minutes ?? 0;
  return { hours: Math.floor(total / 60), minutes: total % 60 };
}
/** "Science 11 - Morning". The course is needed, because another course may have a batch of the same name. */
function batchNameOf(caller: Caller, { section }: ScheduledTest) {
  const place = placeOf(caller, String(section));
  return place ? `${place.className} - ${place.name}` : null;
}
const writtenChapterRow = (caller: Caller, test: StoredTest): WrittenChapterTest => ({
  ...testRow(test),
  ...durationOf(test),
  isMaster: !isScheduled(test),
  master: test.master,
  batch: isScheduled(test) ? String(test.section) : null,
  batchName: isScheduled(test) ? batchNameOf(caller, test) : null,
});
export function testsOfChapter(caller: Caller, chapter: number): (WrittenChapterTest | GivenChapterTest)[] {
  const tests = testsWhere(caller, 't.chapter = :chapter', { chapter });
  if (!caller.student) return tests.map(test => writtenChapterRow(caller, test));
  // Students get only tests that were scheduled for a batch.
  return tests.map(test => ({ ...givenRow(test as ScheduledTest, caller.account), ...durationOf(test) }));
}
