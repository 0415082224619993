/** The batches of a coaching institute's courses: sections with dates, fees and weekly lessons. */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Class } from './classes.ts';
import { today } from './clock.ts';
import { announceClassChange } from './moves.ts';
import { duplicate, fullNameSql, isNameTaken, rename } from './names.ts';
import { addSection } from './places.ts';
import { isStaffSql } from './roles.ts';
import { batchRunsSql } from './timetable.ts';

export interface BatchDetails {
  name: string;
  starts: string;
  ends: string | null;
  /** The last day on which the batch's students may sign in. */
  until: string | null;
  /** Both fees are in paise. */
  admissionFee: number;
  monthlyFee: number;
}
export interface Batch extends BatchDetails {
  id: number;
  class: number;
  course: string;
}
export const batchOf = ({ branch }: Caller, id: string | number) =>
  store.one<Batch>(
    `select s.id, s.class, c.name course, s.name, b.starts, b.ends, b.until, b.admission_fee admissionFee,
       b.monthly_fee monthlyFee
     from section s join batch b on b.section = s.id join class c on c.id = s.class where s.id = ? and s.branch = ?`,
    id,
    branch,
  );

/**
 * The courses of the institute, with counts for the caller's branch: `batches` are only the running batches, and
 * `enquiries` the open enquiries.
 */
export const coursesOf = ({ branch, head }: Caller) =>
  store.all<{ id: number; name: string; batches: number; allBatches: number; enquiries: number }>(
    `select c.id, c.name, (
       select count(*) from section s join batch b on b.section = s.id
       where s.class = c.id and s.branch = :branch and ${batchRunsSql}) batches, (
       select count(*) from section s join batch b on b.section = s.id
       where s.class = c.id and s.branch = :branch) allBatches, (
       select count(*) from enquiry where class = c.id and branch = :branch and open = 1) enquiries
     from class c where c.branch = :head and c.academic_session is null order by c.position, c.id`,
    // `batchRunsSql` compares the days of a batch with :day.
    { branch, head, day: today() },
  );

export const batchesOf = ({ branch }: Caller, { id }: Class) =>
  store.all<{ id: number; name: string; starts: string; ends: string | null; students: number }>(
    `select s.id, s.name, b.starts, b.ends, (
       select count(*) from enrolment e join account a on a.id = e.account
       where e.section = s.id and e.ended = 0 and a.active = 1) students
     from section s join batch b on b.section = s.id
     where s.class = ? and s.branch = ? order by b.starts, lower(s.name)`,
    id,
    branch,
  );

/**
 * Saves a batch, or adds one when there is no `id`. Returns a refusal if the course has another batch of that name, and
 * otherwise undefined.
 */
export const saveBatch = (caller: Caller, { id, course }: { id?: number; course: number }, details: BatchDetails) =>
  store.transaction(() => {
    const { name, starts, ends, until, admissionFee, monthlyFee } = details;
    if (isNameTaken('section', name, { branch: caller.branch, class: course }, id)) return duplicate;
    if (id) rename('section', id, name);
    const section = id ?? addSection(caller, course, name);
    store.upsert('batch', { section }, { starts, ends, until, admission_fee: admissionFee, monthly_fee: monthlyFee });
    announceClassChange(caller, course);
    return undefined;
  });

/** Whether the account `a` works in :branch. All of the staff can teach. */
const worksHereSql = `a.branch = :branch and a.active = 1 and ${isStaffSql('a')}`;
export const teacherOf = ({ branch }: Caller, id: string) =>
  store.one<{ id: number }>(`select a.id from account a where ${worksHereSql} and a.id = :id`, { branch, id });
/**
 * The staff who can teach a course. Somebody who has left is `gone`, and listed only if a lesson still has that
 * teacher.
 */
export const teachersOf = ({ branch }: Caller, { id }: Class) =>
  store.all<{ id: number; name: string; gone: number }>(
    `select * from (select a.id, ${fullNameSql} name, case when ${worksHereSql} then 0 else 1 end gone
     from account a join person p on p.id = a.person
     where (${worksHereSql}) or a.id in (
       select teacher from slot join section s on s.id = slot.section
       where s.class = :course and s.branch = :branch)) teacher
     order by lower(name), id`,
    { branch, course: id },
  );

/** A weekly lesson of a batch. */
interface Slot {
  id: number;
  /** 0 is Sunday. */
  weekday: number;
  subject: number;
  /** The teacher's account. */
  teacher: number;
  /** Times such as "17:00". */
  starts: string;
  ends: string | null;
}
export const slotOf = ({ branch }: Caller, id: string) =>
  store.one<{ id: number; teacher: number }>(
    'select slot.id, slot.teacher from slot join section s on s.id = slot.section where slot.id = ? and s.branch = ?',
    id,
    branch,
  );
export const slotsIn = ({ id }: Batch) =>
  store.all<Slot>(
    'select id, weekday, subject, teacher, starts, ends from slot where section = ? order by weekday, starts, id',
    id,
  );
interface NewSlot {
  weekday: number;
  subject: number;
  teacher: number;
  starts: string;
  ends: string;
}
/** Whether the batch has the same lesson already: two colleagues may enter a timetable at once. */
export const hasSlot = ({ id }: Batch, { weekday, subject, teacher, starts }: NewSlot) =>
  !!store.one(
    'select 1 from slot where section = ? and weekday = ? and subject = ? and teacher = ? and starts = ?',
    id,
    weekday,
    subject,
    teacher,
    starts,
  );
export const addSlot = ({ id }: Batch, { ends, ...slot }: NewSlot) =>
  store.add('slot', { section: id, ...slot, ends: ends || null });
export const removeSlot = ({ id }: { id: number }) => store.run('delete from slot where id = ?', id);
