/** The figures of an institute's home: always counted from what is stored, and only those that the caller may see. */
import { rupees } from '../../contract/money.ts';
import { holds, type Right } from '../../contract/rights.ts';
import type { Values } from '../store/database.ts';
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

interface Asked {
  branch: number;
  /** None in a coaching institute. */
  session: number | null;
  today: string;
}
const number = (sql: string, ...values: Values) => store.one<{ n: number | null }>(sql, ...values)?.n ?? 0;
const money = (type: BookingType, { branch, today }: Asked) =>
  rupees(
    number(
      `select sum(amount) n from ledger where branch = ? and day = ? and type = ? and cancelled = 0 and ${isMoneySql}`,
      branch,
      today,
      typeLetters[type],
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
     where b.organisation = ? and b.id <> ? and a.role = 'S' and a.active = 1 limit 1`,
    organisation,
    branch,
  );

/** Students are those of one session, money is that of one day; what is owed doesn't end with either. */
const figures = {
  sections: [
    'batches',
    ({ branch, session, today }) =>
      session
        ? number(
            'select count(*) n from section s join class c on c.id = s.class where s.branch = ? and c.academic_session = ?',
            branch,
            session,
          )
        : number(
            `select count(*) n from section s join batch b on b.section = s.id where s.branch = ? and ${batchRunsSql}`,
            branch,
            today,
          ),
  ],
  students: [
    'students',
    ({ branch, session }) => number(`select count(*) n from (${learningSql}) e`, { branch, session }),
  ],
  staff: [
    'colleagues',
    ({ branch }) =>
      number(`select count(*) n from account a where branch = ? and active = 1 and ${isStaffSql('a')}`, branch),
  ],
  dues: [
    'dues',
    ({ branch }) =>
      rupees(
        number(
          `select sum(balance) n from (
             select ${owedSql('a')} balance from (select id account from account where branch = ? and role = 'S') a) d
           where balance > 0`,
          branch,
        ),
      ),
  ],
  enquiries: [
    'enquiries',
    ({ branch }) => number('select count(*) n from enquiry where branch = ? and open = 1', branch),
  ],
  earning: ['earnings', asked => money('earning', asked)],
  expense: ['expenses', asked => money('expense', asked)],
  sms: ['sentSms', ({ branch }) => number('select sum(used) n from sms where branch = ?', branch)],
  logins: [
    'admin',
    ({ branch, session }) =>
      number(`select count(*) n from (${learningSql}) e join visit using (account) where day > :since`, {
        branch,
        session,
        since: daysAgo(recentDays),
      }),
  ],
} satisfies Record<string, [Right, (asked: Asked) => string | number]>;

type Figures = { [Name in keyof typeof figures]: ReturnType<(typeof figures)[Name][1]> | null };
export const figuresOf = (caller: Caller, session: number | null, today: string) =>
  Object.fromEntries(
    Object.entries(figures).map(([name, [right, count]]) => [
      name,
      holds(caller, right) ? count({ branch: caller.branch, session, today }) : null,
    ]),
  ) as Figures;
