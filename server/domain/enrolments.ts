/**
 * The batches of a coaching student: joining one with a first payment, leaving it and coming back. In the table
 * `enrolment`, the rows for batches are those without an academic session.
 */
import type { PayMode } from '../../contract/payment-modes.ts';
import { orgTypes, roles } from '../../contract/records.ts';
import type { Refusal } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Batch } from './batches.ts';
import { noLastDay, today } from './clock.ts';
import { charge, openCharges } from './fees.ts';
import { tellMoved } from './moves.ts';
import { duplicate } from './names.ts';
import { addAccount, type Entered, findNamesake, type Member, saveDetails } from './people.ts';
import { receiveMoney } from './receipts.ts';

/** The fees that are charged when a student joins a batch. `paid` is what the student pays of them at once. */
export interface FirstFees {
  admissionFee: number;
  monthlyFee: number;
  paid: number;
  mode: PayMode;
  note: string;
}

/**
 * Enrols a student in a batch and books the first fees. Returns the id of the enrolment, or a refusal if the student is
 * in the batch already. Students who have left the batch can join it again.
 */
export const joinBatch = (caller: Caller, student: number, batch: Batch, fees: FirstFees): number | Refusal =>
  store.transaction(() => {
    // Somebody who has left the batch still has an enrolment in it, which is taken up again. For somebody who is
    // still in it, nothing changes and no row comes back.
    const joined = store.one<{ id: number }>(
      `insert into enrolment(account, class, section, since) values (:student, :course, :batch, :today)
       on conflict(account, section) where academic_session is null
       do update set ended = 0, since = excluded.since where enrolment.ended = 1 returning id`,
      { student, course: batch.class, batch: batch.id, today: today() },
    );
    if (!joined) return duplicate;
    tellMoved(caller, [student]);
    const { admissionFee, monthlyFee, paid, mode, note } = fees;
    // The charge names the course too, because two courses can both have a batch "Morning".
    const forBatch = { about: `${batch.course} - ${batch.name}`, section: batch.id };
    const charges = [
      { ...forBatch, name: 'Registration Fee', amount: admissionFee },
      { ...forBatch, name: 'Fee', amount: monthlyFee },
    ];
    charge(student, ...charges.filter(({ amount }) => amount));
    if (paid) {
      receiveMoney(student, {
        mode,
        amount: paid,
        charges: openCharges(student),
        note,
        batch: batch.id,
        author: caller.account,
      });
    }
    // This call has also added charges and a receipt. `noteAdded` says that the enrolment is what it was meant to add.
    return store.noteAdded('enrolment', joined.id);
  });

/**
 * Adds a student and enrols him or her in a batch. Returns the id of the student's account. When the branch already has
 * a student of the same name and number, perhaps from an earlier batch, that account is used, with all its data.
 */
export const admitToBatch = (caller: Caller, batch: Batch, entered: Entered, fees: FirstFees): number | Refusal =>
  store.transaction(() => {
    const existingStudent = findNamesake(caller, 'students', entered)?.id;
    const student = existingStudent ?? addAccount(caller, roles.student, entered);
    const joined = joinBatch(caller, student, batch, fees);
    if (typeof joined !== 'number') return joined;
    // An empty field of the form doesn't delete what the account has.
    const { other: secondPhone, mail } = entered;
    if (existingStudent && secondPhone) saveDetails(existingStudent, { other: secondPhone });
    if (existingStudent && mail) saveDetails(existingStudent, { mail });
    return student;
  });

interface Enrolment {
  id: number;
  account: number;
}
export const enrolmentOf = ({ branch }: Caller, id: string) =>
  store.one<Enrolment>(
    `select e.id, e.account from enrolment e join account a on a.id = e.account
     where e.id = ? and a.branch = ? and e.academic_session is null`,
    id,
    branch,
  );
/** Takes a student out of a batch, or puts the student back into it. */
export function setEnded({ id, account }: Enrolment, isEnded: boolean) {
  store.change('enrolment', id, { ended: Number(isEnded) });
  // Only coaching institutes have batches.
  tellMoved({ type: orgTypes.coaching }, [account]);
}

/** The batches in which a student is or was. In a school the list is empty. */
export const enrolmentsOf = ({ id }: Member) =>
  store.all<{ id: number; course: string; batch: string; since: string | null; ended: number; batchId: number }>(
    `select e.id, c.name course, s.name batch, e.since, e.ended, s.id batchId
     from enrolment e join section s on s.id = e.section join class c on c.id = e.class
     where e.account = ? and e.academic_session is null order by e.id`,
    id,
  );

export interface JoinableBatch {
  id: number;
  /** The name of the batch's course. */
  className: string;
  name: string;
  students: number;
  classId: number;
  admissionFee: number;
  monthlyFee: number;
  isOver: number;
}
/**
 * The batches of a branch; those that are over come last. Batches that are over and never had a student are only listed
 * with `withNeverUsed`.
 */
export const batchesToJoin = ({ branch }: Caller, { withNeverUsed }: { withNeverUsed: boolean }) =>
  store.all<JoinableBatch>(
    `select * from (
       select s.id, s.name, c.id classId, c.name className, c.position,
         b.admission_fee admissionFee, b.monthly_fee monthlyFee,
         coalesce(b.ends, '${noLastDay}') < :today isOver,
         exists (select 1 from enrolment where section = s.id) wasUsed,
         (select count(*) from enrolment e join account a on a.id = e.account
          where e.section = s.id and e.ended = 0 and a.active = 1) students
       from section s join batch b on b.section = s.id join class c on c.id = s.class
       where s.branch = :branch) found
     where not isOver or wasUsed or :withNeverUsed = 1
     order by isOver, position, classId, lower(name)`,
    { branch, today: today(), withNeverUsed: Number(withNeverUsed) },
  );
