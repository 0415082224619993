/** Joining batches and leaving them: names, numbers and amounts are checked here. */
import { isPayMode } from '../../contract/modes.ts';
import { paise, rupees } from '../../contract/money.ts';
import type { Refusal } from '../../contract/service.ts';
import { enrolmentService } from '../../contract/services/enrolments.ts';
import { admitTo, batchesToJoin, endEnrolment, type FirstFees, join } from '../domain/enrolments.ts';
import { isRight, trimmed, withPhones } from '../domain/people.ts';
import { invalid, serve } from '../remoting.ts';

type SentFees = Record<'registration' | 'fee' | 'paid', number> & Record<'mode' | 'note', string>;
function readFees({ registration, fee, paid, mode, note }: SentFees): FirstFees | undefined {
  const [charged, monthly, received] = [registration, fee, paid].map(amount => paise(String(amount)));
  if (charged === undefined || monthly === undefined || received === undefined) return undefined;
  if (!isPayMode(mode) || note.length > 50) return undefined;
  return { registration: charged, fee: monthly, paid: received, mode, note: note.trim() };
}
const idOr = (joined: number | Refusal) => (typeof joined === 'number' ? { id: joined } : joined);

serve(enrolmentService, {
  places: (caller, { list }) => ({
    places: batchesToJoin(caller, list === '2').map(batch => ({
      ...batch,
      id: String(batch.id),
      students: String(batch.students),
      classId: String(batch.classId),
      admissionFee: rupees(batch.admissionFee),
      monthlyFee: rupees(batch.monthlyFee),
    })),
  }),

  admitStudent(caller, { place: batch, first, last, phones, mail, ...sent }) {
    const entered = trimmed(withPhones({ first, last, phones, mail }));
    const fees = readFees(sent);
    return isRight(entered) && fees ? idOr(admitTo(caller, batch, entered, fees)) : invalid;
  },
  enrol(caller, { place: batch, student, ...sent }) {
    const fees = readFees(sent);
    return fees ? idOr(join(caller, student.id, batch, fees)) : invalid;
  },
  changeEnrolment(_, { id: enrolment, change }) {
    endEnrolment(enrolment, change === '1');
    return {};
  },
});
