/**
 * The batches of a coaching institute's students: admission with a first payment, joining further batches, leaving one.
 */
import { orgTypes } from '../records.ts';
import { adds, as, type RowOf, reads, service, takesBack } from '../service.ts';

const addedId = { id: as<number>('lastInsertId') };
/**
 * The parameters with which a student joins a batch. The admission fee and the first monthly fee are charged, and `paid`
 * is what the student pays of them at once. `classId` is the course of the batch.
 */
const joiningParams = 'admissionFee:sum monthlyFee:sum paid:sum mode:mode note:text50 batch:batch classId $bid $otype';
export const enrolmentService = service(
  'dwrCoachingOVService',
  {
    /** The batches of the branch. The list "used" leaves out those that are over and never had students. */
    places: reads(
      'getStuLstBtch',
      ['students', 'addStudent', 'addSms', 'addFee', 'finance'],
      'list:used-1|all-2 $bid $otype $session',
      {
        /** `ended`: the last day of the batch has passed. */
        places: 'schRes: className name id students# classId admissionFee monthlyFee ended:yes?',
      },
    ),
    /** Returns the id of the student's account, which may be one from an earlier batch. */
    admitStudent: adds('setStudentDetails', 'addStudent', `first last phones mail ${joiningParams} $eovid`, addedId),
    /** Returns the id of the enrolment. The server ignores the student's first name and phone number. */
    enrol: adds('addToBatch', 'students', `first phone ${joiningParams} student:student $eovid`, addedId),
    /** Takes a student out of a batch, or back in. */
    changeEnrolment: takesBack(
      'removeFrmBatch',
      'students',
      'enrolment:enrolment change:leave-1|return-2 $otype student batch $bid',
    ),
  },
  { onlyFor: orgTypes.coaching },
);
export type BatchPlace = RowOf<typeof enrolmentService, 'places', 'places'>;
