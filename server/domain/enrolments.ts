/** Coaching students and their batches: joining one with the first payment, leaving it and coming back. */
import type { PayMode } from '../../contract/payment-modes.ts';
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

/** What is charged for joining a batch, and what is paid of it at once. */
export interface FirstFees {
  registration: number;
  fee: number;
  paid: number;
  mode: PayMode;
  note: string;
}

/** Answers the id of the enrolment. Who left a batch can join it again; nobody joins one twice. */
export const join = (caller: Caller, student: number, batch: Batch, first: FirstFees): number | Refusal =>
  store.transaction(() => {
    const joined = store.one<{ id: number }>(
      `insert into enrolment(account, class, section, since) values (?, ?, ?, ?)
       on conflict(account, section) where academic_session is null
       do update set ended = 0, since = excluded.since where enrolment.ended = 1 returning id`,
      student,
      batch.class,
      batch.id,
      today(),
    );
    if (!joined) return duplicate;
    tellMoved(caller, [student]);
    const { registration, fee, paid, mode, note } = first;
    // Two courses can both have a batch "Morning".
    const own = { about: `${batch.course} - ${batch.name}`, section: batch.id };
    const asked = [
      { ...own, name: 'Registration Fee', amount: registration },
      { ...own, name: 'Fee', amount: fee },
    ];
    charge(student, ...asked.filter(({ amount }) => amount));
    if (paid) {
      const charges = openCharges(student);
      receiveMoney(student, { mode, amount: paid, charges, note, batch: batch.id, author: caller.account });
    }
    return store.isAdding('enrolment', joined.id);
  });

/** The account of the new student, or why there is none. Who was here before comes back with all that is known. */
export const admitTo = (caller: Caller, batch: Batch, entered: Entered, first: FirstFees): number | Refusal =>
  store.transaction(() => {
    const known = findNamesake(caller, 'students', entered)?.id;
    const student = known ?? addAccount(caller, 'S', entered);
    const joined = join(caller, student, batch, first);
    if (typeof joined !== 'number') return joined;
    const { other, mail } = entered;
    if (known) saveDetails(known, { ...(other && { other }), ...(mail && { mail }) });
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
export function endEnrolment({ id, account }: Enrolment, ends: boolean) {
  store.run('update enrolment set ended = ? where id = ?', Number(ends), id);
  tellMoved({ type: 'C' }, [account]);
}

/** None in a school. */
export const enrolmentsOf = ({ id }: Member) =>
  store.all<{ id: number; course: string; batch: string; since: string | null; ended: number; place: number }>(
    `select e.id, c.name course, s.name batch, e.since, e.ended, s.id place
     from enrolment e join section s on s.id = e.section join class c on c.id = e.class
     where e.account = ? and e.academic_session is null order by e.id`,
    id,
  );

export interface Joinable {
  id: number;
  className: string;
  name: string;
  students: number;
  classId: number;
  admissionFee: number;
  monthlyFee: number;
}
/** Those that are over come last, and only if somebody was in them, unless all are wanted. */
export const batchesToJoin = ({ branch }: Caller, all: boolean) =>
  store.all<Joinable>(
    `select * from (
       select s.id, c.name className, s.name, c.id classId, b.admission_fee admissionFee, b.monthly_fee monthlyFee, (
         select count(*) from enrolment e join account a on a.id = e.account
         where e.section = s.id and e.ended = 0 and a.active = 1) students,
         exists (select 1 from enrolment where section = s.id) used, coalesce(b.ends, '${noLastDay}') < ? ended, c.position
       from section s join batch b on b.section = s.id join class c on c.id = s.class where s.branch = ?) b
     where ? or used or not ended order by ended, position, classId, lower(name)`,
    today(),
    branch,
    Number(all),
  );
