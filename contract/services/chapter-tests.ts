/**
 * Tests of a chapter in coaching institutes. A batch has them without an end, and each student's time counts up; all
 * else is as in other tests (`tests.ts`).
 */
import { adds, as, service, sets, type Wired } from '../service.ts';
import { type BatchTest, batchTestFields, type GivenTest, givenTestFields, written } from './tests.ts';

/** How long it should take at most. Nobody is stopped. */
interface Duration {
  hours: number;
  minutes: number;
}
/** `batch`: the id of the batch that has this copy. */
export type WrittenChapterTest = BatchTest & Duration & Record<'batch' | 'batchName', string | null>;
export type GivenChapterTest = GivenTest & Duration;
export const chapterTestFields: Wired<WrittenChapterTest | GivenChapterTest> = {
  ...batchTestFields,
  ...givenTestFields,
  hours: 'hr',
  minutes: 'min',
};

const typedFields = `${written} options:2|3|4|5 hours# minutes#` as const;
export const chapterTestService = service(
  'dwrElearningService',
  {
    addTest: adds('addAssign', 'staff', `$oid chapter:chapter $otype ${typedFields} rows#`, {
      id: as<number>('lastInsertId'),
      key: as<string>('xl'),
    }),
    changeTest: sets('updateAsgn', 'staff', `${typedFields} test:writtenTest changed? seen[]`),
  },
  'Orvell',
  'C',
);
