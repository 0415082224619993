/** The figures of an institute's home: always counted from what is stored. */
import type { Row } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now, wireTime } from './clock.ts';
import { owed, rupees } from './money.ts';

export const sessionsOf = (branch: number) =>
  store.all<Row<'id name starts ends current?'>>(
    `select cast(id as text) id, name, starts, ends, iif(current, '1', null) current
     from academic_session where branch = ? order by starts desc`,
    branch,
  );
export const classesOf = (branch: number) =>
  store.all<Row<'id name'>>(
    'select cast(id as text) id, name from class where branch = ? order by position, id',
    branch,
  );

const day = 86_400_000;
/** Students who opened their account within these days count as signed in. */
const recent = 15 * day;

/** A batch that has begun and has not ended, on a day. */
const running = "? between b.starts and coalesce(b.ends, '9999')";

/** Counters of a branch: students and dues of one session, money of one day. */
export function countersOf({ branch, type }: Caller, session: number | null, today: string) {
  const sum = (sql: string, ...values: (string | number | null)[]) =>
    store.one<{ n: number | null }>(sql, ...values)?.n ?? 0;
  const count = (...query: Parameters<typeof sum>) => String(sum(...query));
  const enrolled =
    'enrolment e join account a on a.id = e.account and a.branch = ? and a.active = 1 where e.academic_session = ?';
  const money = (kind: 'C' | 'D') =>
    rupees(
      sum(
        'select sum(amount) n from ledger where branch = ? and day = ? and type = ? and cancelled = 0',
        branch,
        today,
        kind,
      ),
    );
  return {
    sections:
      type === 'C'
        ? count(
            `select count(*) n from class c join section s on s.class = c.id join batch b on b.section = s.id
             where c.branch = ? and ${running}`,
            branch,
            today,
          )
        : count('select count(*) n from class c join section s on s.class = c.id where c.branch = ?', branch),
    students: count(`select count(*) n from ${enrolled}`, branch, session),
    staff: count("select count(*) n from account where branch = ? and role not in ('S', 'I') and active = 1", branch),
    dues: rupees(
      sum(`select sum(max(balance, 0)) n from (select ${owed('e')} balance from ${enrolled})`, branch, session),
    ),
    enquiries: count('select count(*) n from enquiry where branch = ? and open = 1', branch),
    earning: money('C'),
    expense: money('D'),
    sms: count('select sum(used) n from sms where branch = ?', branch),
    logins: count(
      `select count(*) n from account a join visit v on v.account = a.id
       where a.branch = ? and a.role = 'S' and a.active = 1 and v.day > ?`,
      branch,
      wireTime(now() - recent).slice(0, 10),
    ),
  };
}

type Slot = Row<'teacher course subject time teacherId batch'>;
export const weekdayOf = (date: string) => new Date(`${date}T00:00Z`).getUTCDay();

/**
 * The lessons of a day in the batches that run then: a student's own batch, a teacher's own lessons, and all of them
 * for the administrator and for staff with the module right "mERP".
 */
export function slotsOf({ branch, student, admin, access, section, account }: Caller, date: string) {
  const own = student ? section : account;
  const all = admin || access.split(/[@,]/).includes('mERP');
  const rows = store.all<Omit<Slot, 'time'> & { starts: string; ends: string | null }>(
    `select trim(coalesce(p.first_name, '') || ' ' || coalesce(p.last_name, '')) teacher,
       c.name || ' - ' || s.name course, u.name subject, l.starts, l.ends,
       cast(l.teacher as text) teacherId, cast(s.id as text) batch
     from class c join section s on s.class = c.id join batch b on b.section = s.id
       join slot l on l.section = s.id and l.weekday = ? join subject u on u.id = l.subject
       join account a on a.id = l.teacher join person p on p.id = a.person
     where c.branch = ? and ${running} ${all ? '' : `and ${student ? 's.id' : 'l.teacher'} = ?`}
     order by l.starts, l.id`,
    ...[weekdayOf(date), branch, date, ...(all ? [] : [own])],
  );
  return rows.map(({ starts, ends, ...row }): Slot => ({ ...row, time: ends ? `${starts} - ${ends}` : starts }));
}
