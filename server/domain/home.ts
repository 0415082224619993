/** The figures of an institute's home: always counted from what is stored, and only those that the caller may see. */
import { rupees } from '../../contract/money.ts';
import { roles } from '../../contract/records.ts';
import { holds, type Right } from '../../contract/rights.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { daysAgo } from './clock.ts';
import { owedSql } from './fees.ts';
import { type BookingType, isMoneySql, typeLetters } from './ledger.ts';
import { leftBehindSql } from './places.ts';
import { isStaffSql } from './roles.ts';
import { batchRunsSql } from './timetable.ts';

/** Students who opened their account within so many days count as signed in. */
const recentDays = 15;

/** For what the figures are counted. */
type Scope = {
  branch: number;
  /** None in a coaching institute. */
  session: number | null;
  day: string;
};
/** Answers the column `n` of a statement, which may use what the scope names. */
const numberOf = (sql: string, values: Scope & { type?: string; since?: string }) =>
  store.one<{ n: number | null }>(sql, values)?.n ?? 0;
const booked = (type: BookingType, scope: Scope) =>
  rupees(
    numberOf(
      `select sum(amount) n from ledger
       where branch = :branch and day = :day and type = :type and cancelled = 0 and ${isMoneySql}`,
      { ...scope, type: typeLetters[type] },
    ),
  );
/** A coaching student can be in several batches, and is one student; so is who still waits in a class of last year. */
const learningSql = `select e.account from enrolment e join account a on a.id = e.account
  where a.branch = :branch and e.academic_session is :session and e.ended = 0 and a.active = 1
  union select account from (${leftBehindSql}) l`;

/** Whether a head branch has nothing to set up for students: others have them, and it has not begun a section of its own. */
export const isOffice = ({ branch, head, organisation }: Caller) =>
  branch === head &&
  !store.one('select 1 from section where branch = ? limit 1', branch) &&
  !!store.one(
    `select 1 from branch b join account a on a.branch = b.id
     where b.organisation = ? and b.id <> ? and a.role = '${roles.student}' and a.active = 1 limit 1`,
    organisation,
    branch,
  );

const sectionsOfSessionSql = `select count(*) n from section s join class c on c.id = s.class
  where s.branch = :branch and c.academic_session = :session`;
const runningBatchesSql = `select count(*) n from section s join batch b on b.section = s.id
  where s.branch = :branch and ${batchRunsSql}`;
const duesSql = `select sum(balance) n from (
    select ${owedSql('a')} balance from (
      select id account from account where branch = :branch and role = '${roles.student}') a) d
  where balance > 0`;

interface Figure {
  /** Who sees it. */
  right: Right;
  count(scope: Scope): string | number;
}
/** Students are those of one session, money is that of one day; what is owed doesn't end with either. */
const figures = {
  sections: {
    right: 'batches',
    count: scope => numberOf(scope.session ? sectionsOfSessionSql : runningBatchesSql, scope),
  },
  students: {
    right: 'students',
    count: scope => numberOf(`select count(*) n from (${learningSql}) e`, scope),
  },
  staff: {
    right: 'colleagues',
    count: scope =>
      numberOf(
        `select count(*) n from account a where a.branch = :branch and a.active = 1 and ${isStaffSql('a')}`,
        scope,
      ),
  },
  dues: { right: 'dues', count: scope => rupees(numberOf(duesSql, scope)) },
  enquiries: {
    right: 'enquiries',
    count: scope => numberOf('select count(*) n from enquiry where branch = :branch and open = 1', scope),
  },
  earning: { right: 'earnings', count: scope => booked('earning', scope) },
  expense: { right: 'expenses', count: scope => booked('expense', scope) },
  sms: { right: 'sentSms', count: scope => numberOf('select sum(used) n from sms where branch = :branch', scope) },
  logins: {
    right: 'admin',
    count: scope =>
      numberOf(`select count(*) n from (${learningSql}) e join visit using (account) where day > :since`, {
        ...scope,
        since: daysAgo(recentDays),
      }),
  },
} satisfies Record<string, Figure>;

type Figures = { [Name in keyof typeof figures]: ReturnType<(typeof figures)[Name]['count']> | null };
export const figuresOf = (caller: Caller, session: number | null, day: string) =>
  Object.fromEntries(
    Object.entries(figures).map(([name, { right, count }]) => [
      name,
      holds(caller, right) ? count({ branch: caller.branch, session, day }) : null,
    ]),
  ) as Figures;
