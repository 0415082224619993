/** The numbers at the top of an institute's home. Each is counted anew for every call, if the caller can see it. */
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

/** The figure `logins` counts the students who opened their account within this number of days. */
const recentDays = 15;

/** The branch, the session and the day for which the figures are counted. */
type Scope = {
  branch: number;
  /** Null in a coaching institute. */
  session: number | null;
  day: string;
};
/** Runs a query and returns its column `n`. The query can use the scope's values by name, as `:branch`. */
const queryNumber = (sql: string, values: Scope & { type?: string; since?: string }) =>
  store.one<{ n: number | null }>(sql, values)?.n ?? 0;
/** The money that was booked on the day. Vouchers are left out, because they pay fees without bringing money. */
const sumBooked = (type: BookingType, scope: Scope) =>
  rupees(
    queryNumber(
      `select sum(amount) n from ledger
       where branch = :branch and day = :day and type = :type and cancelled = 0 and ${isMoneySql}`,
      { ...scope, type: typeLetters[type] },
    ),
  );
/**
 * SQL for the students of :session, each of them once: a coaching student can be in several batches. Students who still
 * wait in a class of last year to be promoted are included.
 */
const studentsSql = `select e.account from enrolment e join account a on a.id = e.account
  where a.branch = :branch and e.academic_session is :session and e.ended = 0 and a.active = 1
  union select account from (${leftBehindSql}) l`;

/**
 * Whether the caller's branch is a head branch without sections, while other branches have all the students. Its home
 * then doesn't ask the administrator to add classes and students.
 */
export const isOfficeBranch = ({ branch, head, organisation }: Caller) =>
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
const duesSql = `
  with student as (select id account from account where branch = :branch and role = '${roles.student}'),
    owed as (select ${owedSql('student')} balance from student)
  select sum(balance) n from owed where balance > 0`;

interface Figure {
  /** The right that a person needs to see this figure. */
  right: Right;
  count(scope: Scope): string | number;
}
/** Students are counted for one session, and bookings for one day. Dues are all that is owed at present. */
const figures = {
  sections: {
    right: 'batches',
    count: scope => queryNumber(scope.session ? sectionsOfSessionSql : runningBatchesSql, scope),
  },
  students: {
    right: 'students',
    count: scope => queryNumber(`select count(*) n from (${studentsSql}) e`, scope),
  },
  staff: {
    right: 'colleagues',
    count: scope =>
      queryNumber(
        `select count(*) n from account a where a.branch = :branch and a.active = 1 and ${isStaffSql('a')}`,
        scope,
      ),
  },
  dues: { right: 'dues', count: scope => rupees(queryNumber(duesSql, scope)) },
  enquiries: {
    right: 'enquiries',
    count: scope => queryNumber('select count(*) n from enquiry where branch = :branch and open = 1', scope),
  },
  earning: { right: 'earnings', count: scope => sumBooked('earning', scope) },
  expense: { right: 'expenses', count: scope => sumBooked('expense', scope) },
  sms: { right: 'sentSms', count: scope => queryNumber('select sum(used) n from sms where branch = :branch', scope) },
  logins: {
    right: 'admin',
    count: scope =>
      queryNumber(`select count(*) n from (${studentsSql}) e join visit using (account) where day > :since`, {
        ...scope,
        since: daysAgo(recentDays),
      }),
  },
} satisfies Record<string, Figure>;

/** Figures that the caller may not see are null. */
type Figures = { [Name in keyof typeof figures]: ReturnType<(typeof figures)[Name]['count']> | null };
export const figuresOf = (caller: Caller, session: number | null, day: string) =>
  Object.fromEntries(
    Object.entries(figures).map(([name, { right, count }]) => [
      name,
      holds(caller, right) ? count({ branch: caller.branch, session, day }) : null,
    ]),
  ) as Figures;
