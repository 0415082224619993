/** Students of a coaching institute and their batches: admission with the first payment, further batches, leaving one. */
import { as, method, service } from '../service.ts';

const added = { lastInsertId: as<number>() };
/** `registration` and `fee` are charged, `paid` is received at once by a `mode`; all are rupees. */
const joining = 'registration# fee# paid# mode note place:batch classId $bid $otype';
export const enrolmentService = service(
  'dwrCoachingOVService',
  {
    /** `list`: "1" batches that run, are to come or had students, "2" all. */
    getStuLstBtch: method(['mnMnu_2', 'mnMnu_10', 'mnMnu_15', 'mnMnu_16', 'mnMnu_23'], 'list $bid $otype $session', {
      schRes: 'className name id students classId admissionFee monthlyFee',
    }),
    /** Answers the id of the new student. */
    setStudentDetails: method('mnMnu_10', `first last phones mail ${joining} $eovid`, added),
    /** Answers the id of the enrolment. */
    addToBatch: method('mnMnu_2', `first phone ${joining} student:student $eovid`, added),
    /** `change`: "1" takes the student out of the batch, "2" back in. */
    removeFrmBatch: method('mnMnu_2', 'id:enrolment change $otype student place $bid'),
  },
  'Orvell',
  'C',
);
