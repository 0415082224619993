/** The timetable of a coaching institute: the lessons that its batches have on each weekday. */
import { holds } from '../../contract/rights.ts';
import type { Row } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { noLastDay } from './clock.ts';
import { fullNameSql } from './names.ts';

/** Whether batch `b` is running on :day. */
export const batchRunsSql = `:day between b.starts and coalesce(b.ends, '${noLastDay}')`;

/** A lesson in the timetable. `course` also names the batch: "Science 11 - Morning". */
type Slot = Row<'teacher course subject time teacherId batch'>;
/** The weekday of a date: 0 for a Sunday, 6 for a Saturday. */
export const weekdayOf = (date: string) => new Date(`${date}T00:00Z`).getUTCDay();

/**
 * The lessons of a day. Students see those of their batches, teachers their own. The administrator and staff with the
 * right "erp" see the lessons of all running batches.
 */
export function slotsOf(caller: Caller, day: string) {
  const { branch, student, account } = caller;
  const isOwnSql = student
    ? 's.id in (select section from belongs where account = :account)'
    : 'slot.teacher = :account';
  const isListedSql = holds(caller, 'erp') ? 'true' : isOwnSql;
  const rows = store.all<Omit<Slot, 'time'> & { starts: string; ends: string | null }>(
    `select ${fullNameSql} teacher,
       c.name || ' - ' || s.name course, subject.name subject, slot.starts, slot.ends,
       cast(slot.teacher as text) teacherId, cast(s.id as text) batch
     from class c join section s on s.class = c.id join batch b on b.section = s.id
       join slot on slot.section = s.id and slot.weekday = :weekday join subject on subject.id = slot.subject
       join account a on a.id = slot.teacher join person p on p.id = a.person
     where s.branch = :branch and ${batchRunsSql} and ${isListedSql}
     order by slot.starts, slot.id`,
    { branch, account, day, weekday: weekdayOf(day) },
  );
  return rows.map(({ starts, ends, ...row }): Slot => ({ ...row, time: ends ? `${starts} - ${ends}` : starts }));
}
