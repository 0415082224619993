/** The handlers with which students of a coaching institute join and leave batches. */
import { rupees } from '../../contract/money.ts';
import type { Refusal } from '../../contract/service.ts';
import { enrolmentService } from '../../contract/services/enrolments.ts';
import { admitToBatch, batchesToJoin, joinBatch, setEnded } from '../domain/enrolments.ts';
import { areValidDetails, splitPhones, trimmed } from '../domain/people.ts';
import { invalid } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

/** A reply with the id of the added record, or the refusal. */
const replyOf = (added: number | Refusal) => (typeof added === 'number' ? { id: added } : added);

serve(enrolmentService, {
  places: (caller, { list }) => ({
    places: batchesToJoin(caller, { withNeverUsed: list === 'all' }).map(batch => ({
      ...batch,
      admissionFee: rupees(batch.admissionFee),
      monthlyFee: rupees(batch.monthlyFee),
      ended: !!batch.isOver,
    })),
  }),

  admitStudent(caller, { batch, first, last, phones, mail, ...fees }) {
    const entered = trimmed(splitPhones({ first, last, phones, mail }));
    return areValidDetails(entered) ? replyOf(admitToBatch(caller, batch, entered, fees)) : invalid;
  },
  enrol: (caller, { batch, student, ...fees }) => replyOf(joinBatch(caller, student.id, batch, fees)),
  changeEnrolment(_, { enrolment, change }) {
    setEnded(enrolment, change === 'leave');
    return {};
  },
});
