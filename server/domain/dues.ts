/** Lists the students who owe fees, and reminds them. */
import { rupees } from '../../contract/money.ts';
import { roles } from '../../contract/records.ts';
import { store } from '../store/store.ts';
import { type Caller, mayOpenSql } from './accounts.ts';
import type { AcademicSession } from './classes.ts';
import { balanceOf, owedSql } from './fees.ts';
import { contactsOfAccounts, sendSeveral } from './messages.ts';
import { instituteNameOf, nameOrNumberSql } from './names.ts';
import { tellPeople } from './news.ts';
import type { Member } from './people.ts';
import { newestEnrolmentSql, notPromotedBySql, type Place } from './places.ts';
import { nobodyChosen, refuse } from './refusals.ts';

/** A student with what he or she owes. */
export interface Owing {
  id: number;
  name: string;
  /** In paise. Negative when the student has paid too much. */
  balance: number;
  /** The person's phone numbers, joined by ",". */
  phones: string;
  /** The class or course with the section or batch, "7 - B". If it isn't this year's class, "7 (2025-26) - B". */
  placeName: string;
  class: number | null;
  section: number | null;
}
/** The academic session of an enrolment `e`, " (2025-26)", or an empty text if it is the running one. */
const otherYearSql = `coalesce((select ' (' || name || ')' from academic_session
  where id = e.academic_session and id <> (select id from running_session where branch = :branch)), '')`;
/**
 * SQL for the students of :branch with their balances. `joinEnrolment` joins an enrolment `e`, whose place is listed with
 * the student. The column `ended` is true for students who have left this place, or the institute. The subquery `student`
 * has the column `account` that `owedSql` needs.
 */
const studentsSql = (joinEnrolment: string) => `
  select a.id, ${nameOrNumberSql} name, ${owedSql('student')} balance,
    p.phone || coalesce(',' || d.other, '') phones,
    coalesce(c.name || ${otherYearSql} || coalesce(' - ' || s.name, ''), '') placeName, e.class, e.section,
    coalesce(e.ended, 0) = 1 or a.active = 0 ended
  from (select id account from account where branch = :branch and role = '${roles.student}') student
    join account a on a.id = student.account join person p on p.id = a.person left join details d on d.account = a.id
    ${joinEnrolment} left join class c on c.id = e.class left join section s on s.id = e.section`;

/**
 * The students of a class or batch with their balances. Students who have left are listed until everything is paid.
 * Students who have moved on to a later class by the time of `session` are listed there instead.
 */
export const balancesIn = (
  { branch }: Caller,
  { class: classId, section }: Place,
  session: AcademicSession | undefined,
) =>
  store.all<Owing>(
    `select * from (
       ${studentsSql('join enrolment e on e.account = a.id')}
       where e.class = :class and e.section is :section and ${notPromotedBySql(':session')}) listed
     where not ended or balance <> 0 order by ended, lower(name)`,
    { branch, class: classId, section, session: session?.id ?? null },
  );

/** All students of the branch who owe something, from whatever session or batch. Each is listed once. */
export const duesOf = ({ branch }: Pick<Caller, 'branch'>) =>
  store.all<Owing>(
    `select * from (${studentsSql(`left join enrolment e on e.id = ${newestEnrolmentSql('a.id')}`)}) listed
     where balance > 0 order by lower(name)`,
    { branch },
  );

/**
 * Reminds students of what they owe, in the app and if wished by SMS. Only an SMS reaches students who can't open the app
 * any more, because they have left or their batches are over. Returns how many were not reached, or a refusal when nobody
 * was.
 */
export const remindOfFees = ({ branch }: Caller, students: readonly Member[], bySms: boolean) =>
  store.transaction(() => {
    const institute = instituteNameOf(branch);
    const reminders = [...new Set(students.map(({ id }) => id))].flatMap(id => {
      const balance = balanceOf(id);
      if (balance <= 0) return [];
      const [contact] = contactsOfAccounts([id]);
      const { name, mayOpen } = store.one<{ name: string | null; mayOpen: number }>(
        `select p.first_name name, ${mayOpenSql} "mayOpen" from person p join account a on a.person = p.id where a.id = ?`,
        id,
      )!;
      // The name is missing until the person or the office has entered it.
      const whose = name ? ` for ${name}` : '';
      const text = `Fees of Rs. ${rupees(balance)} are due${whose}. ${institute}`;
      return [{ id, numbers: [contact!.phone], text, isReached: bySms || !!mayOpen }];
    });
    if (!students.length) return nobodyChosen;
    // A colleague may have received the fees since the list was loaded.
    if (!reminders.length) return refuse('Nobody was reminded: these fees are paid already.');
    const reached = reminders.filter(({ isReached }) => isReached);
    if (!reached.length) return refuse("Nobody was reminded: they can't open the app any more. Please choose SMS.");
    const refusal = bySms ? sendSeveral(branch, reached) : undefined;
    if (refusal) return refusal;
    for (const { id, text } of reached) tellPeople('Outstanding Fees', [id], { text });
    return { unreached: reminders.length - reached.length };
  });
