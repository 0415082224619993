/**
 * Attendance in the lessons of a coaching institute. It is taken in each subject of a batch, and stored as a text for
 * each calendar year, with one letter for each day (`contract/days.ts`).
 */
import { lastTwelveMonths, withEarlierDays } from '../../contract/days.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Register } from './attendance.ts';
import type { Named } from './classes.ts';
import { today } from './clock.ts';

/** The id of a batch. Null for a course that has no batches yet, and so no students. */
type BatchId = number | null;
/** "Science 11 - Morning": a batch is named with its course, because each course can have a batch "Morning". */
const batchNameSql = "c.name || coalesce(' - ' || batch.name, '')";
const nameOfBatch = (batch: BatchId) =>
  store.one<{ name: string }>(
    `select ${batchNameSql} name from section batch join class c on c.id = batch.class where batch.id = ?`,
    batch,
  )!.name;
/** Whether attendance was taken on any of these days. A day on which it was not taken has the letter "X". */
const isAnyTaken = (days: string) => /[^X]/.test(days);

/** The first and the last day of a calendar year. */
export const calendarYear = (year: string) => ({ starts: `${year}-01-01`, ends: `${year}-12-31` });
/** The first and the last day of the twelve months that students see: in January they still see December. */
export function monthsOfLessons() {
  const [year, month] = today().split('-').map(Number) as [number, number];
  // `Date.UTC` counts months from 0, and takes "day 0" for the last day of the month before.
  const monthIndex = month - 1;
  const firstDay = new Date(Date.UTC(year, monthIndex - 11, 1));
  const lastDay = new Date(Date.UTC(year, monthIndex + 1, 0));
  return { starts: firstDay.toISOString().slice(0, 10), ends: lastDay.toISOString().slice(0, 10) };
}
/**
 * A student's attendance of the last twelve months in each subject. When the student has the same subject in several
 * batches, its name includes the batch: "Physics (Science 11 - Morning)".
 */
export function lessonAttendanceOf({ account }: Pick<Caller, 'account'>) {
  const thisYear = Number(today().slice(0, 4));
  // `max` puts the texts of the two years into one row: there is only one text for each year.
  const lessons = store
    .all<{ subject: string; batchName: string; days: string | null; lastYearsDays: string | null }>(
      `select s.name subject, ${batchNameSql} batchName,
         max(case when taken.year = :thisYear then taken.days end) days,
         max(case when taken.year = :lastYear then taken.days end) lastYearsDays
       from enrolment e join batch_attendance taken on taken.enrolment = e.id and taken.year in (:thisYear, :lastYear)
         join subject s on s.id = taken.subject join class c on c.id = e.class
         left join section batch on batch.id = e.section
       where e.account = :account group by e.id, s.id, s.name, c.name, batch.name order by lower(s.name), s.id, e.id`,
      { account, thisYear, lastYear: thisYear - 1 },
    )
    .map(({ days, lastYearsDays, ...lesson }) => ({ ...lesson, days: lastTwelveMonths(today(), days, lastYearsDays) }))
    .filter(({ days }) => isAnyTaken(days));
  return lessons.map(({ subject, batchName, days }) => {
    const isOnlyBatch = lessons.filter(other => other.subject === subject).length === 1;
    return { subject: isOnlyBatch ? subject : `${subject} (${batchName})`, days };
  });
}

/**
 * Returns a function that gives a student's attendance of the last twelve months in one subject of a batch. For
 * students who came from another batch of the course, it includes the days in that batch, but not today's letter:
 * otherwise the sheet would show that today's attendance was taken here already.
 */
export function lessonReader(batch: BatchId, { id: subject }: Named) {
  const thisYear = Number(today().slice(0, 4));
  // A student who came from the batch "Evening" has two rows for a year: first the days in this batch, then those in
  // "Evening".
  const rows = store.all<{ account: number; isEarlierBatch: number; year: number; days: string }>(
    `select here.account, hereOrEarlier.ended isEarlierBatch, taken.year, taken.days
     from enrolment here
       join enrolment hereOrEarlier on hereOrEarlier.account = here.account and hereOrEarlier.class = here.class
         and (hereOrEarlier.id = here.id or hereOrEarlier.ended = 1)
       join batch_attendance taken on taken.enrolment = hereOrEarlier.id and taken.subject = :subject
         and taken.year in (:thisYear, :lastYear)
     where here.section = :batch and here.ended = 0
     order by isEarlierBatch, hereOrEarlier.since desc, hereOrEarlier.id desc`,
    { batch, subject, thisYear, lastYear: thisYear - 1 },
  );
  /** The days of students in each of the two years, by account and year. */
  const daysByYear = new Map<string, string>();
  const daysIn = (year: number, account: number) => daysByYear.get(`${account}-${year}`) ?? null;
  for (const { account, isEarlierBatch, year, days } of rows) {
    const { starts: start } = calendarYear(String(year));
    const combinedDays = isEarlierBatch
      ? withEarlierDays({ days: daysIn(year, account), earlier: days, start, before: today() })
      : days;
    daysByYear.set(`${account}-${year}`, combinedDays);
  }
  return (account: number) => {
    const days = lastTwelveMonths(today(), daysIn(thisYear, account), daysIn(thisYear - 1, account));
    return isAnyTaken(days) ? days : undefined;
  };
}

/** The register in which today's attendance of one subject of a batch is taken. */
export function lessonRegister(batch: BatchId, { id: subject, name }: Named): Register {
  const year = today().slice(0, 4);
  const students = new Map(
    store
      .all<{ account: number; enrolment: number; days: string | null; inTwoBatches: number }>(
        `select e.account, e.id enrolment, taken.days, exists (
           select 1 from enrolment other join subject s on s.class = other.class
           where other.account = e.account and other.id <> e.id and other.ended = 0 and s.name = :name) inTwoBatches
         from enrolment e left join batch_attendance taken on taken.enrolment = e.id and taken.subject = :subject
           and taken.year = :year
         where e.section = :batch and e.ended = 0`,
        { batch, subject, name, year },
      )
      .map(student => [student.account, student]),
  );
  return {
    starts: calendarYear(year).starts,
    // For a student who has this subject in two batches, the lesson's name includes the batch.
    lesson: account => ({
      id: `${subject}-${batch}`,
      name: students.get(account)!.inTwoBatches ? `${name} (${nameOfBatch(batch)})` : name,
    }),
    read: account => students.get(account)?.days ?? undefined,
    write: (account, days) =>
      store.upsert('batch_attendance', { enrolment: students.get(account)!.enrolment, subject, year }, { days }),
  };
}
