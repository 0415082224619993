/**
 * Tests about one chapter, in coaching institutes. They have no end: a clock counts up how long each student takes.
 * Everything else works as in the tests of a subject (`tests.ts`).
 */
import { orgTypes } from '../records.ts';
import { adds, as, service, sets, type WireNames } from '../service.ts';
import { type BatchTest, batchTestFields, type GivenTest, givenTestFields, testParams } from './tests.ts';

/** How long the test should take. Students who take longer are not stopped. */
interface Duration {
  hours: number;
  minutes: number;
}
/**
 * A test in the list of the staff. Each batch that sits a test has its own copy of it, with the `batch` and its name. In
 * the master, from which the copies are made, both are null.
 */
export type WrittenChapterTest = BatchTest & Duration & Record<'batch' | 'batchName', string | null>;
export type GivenChapterTest = GivenTest & Duration;
export const chapterTestFields: WireNames<WrittenChapterTest | GivenChapterTest> = {
  ...batchTestFields,
  ...givenTestFields,
  hours: 'hr',
  minutes: 'min',
};

const chapterTestParams = `${testParams} options:2|3|4|5 hours# minutes#` as const;
export const chapterTestService = service(
  'dwrElearningService',
  {
    /** `rows` is the number of questions of an answer sheet. */
    addTest: adds('addAssign', 'staff', `$oid chapter:chapter $otype ${chapterTestParams} rows#`, {
      id: as<number>('lastInsertId'),
      key: as<string>('xl'),
    }),
    changeTest: sets('updateAsgn', 'staff', `${chapterTestParams} test:writtenTest changed? seen[]`),
  },
  { onlyFor: orgTypes.coaching },
);
