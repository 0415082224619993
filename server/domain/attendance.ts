/**
 * Attendance of today. Whatever sheet a save comes from, it writes one letter for each person and leaves all other days
 * as they are; who became absent or late by it, or is no longer, hears of that once.
 */
import { dateText } from '../../contract/dates.ts';
import { lastTwelveMonths, letterOn, withEarlier, withLetter } from '../../contract/days.ts';
import { holds } from '../../contract/rights.ts';
import type { Refusal } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { AcademicSession, Named } from './classes.ts';
import { now, timeOf, today } from './clock.ts';
import { fullNameSql, wholeName } from './names.ts';
import { refreshHomes, tellPeople } from './news.ts';
import { refuse } from './refusals.ts';
import { isColleagueSql } from './roles.ts';

interface Lesson {
  id: string;
  name: string;
}
/** Where the days of people are kept, and the first of them. */
interface Register {
  starts: string;
  read(account: number): string | undefined;
  write(account: number, days: string): void;
  /** What was taken of somebody, when it isn't the whole day. */
  lesson?(account: number): Lesson;
}
export const sessionRegister = ({ id, starts }: AcademicSession): Register => ({
  starts,
  read: account =>
    store.one<{ days: string }>('select days from attendance where account = ? and academic_session = ?', account, id)
      ?.days,
  write: (account, days) =>
    store.run(
      `insert into attendance(account, academic_session, days) values (?, ?, ?)
       on conflict(account, academic_session) do update set days = excluded.days`,
      account,
      id,
      days,
    ),
});
/** Lessons are counted by the calendar. */
export const yearOfLessons = (year = today().slice(0, 4)) => ({ starts: `${year}-01-01`, ends: `${year}-12-31` });
/** Students read the last twelve months of them: in January also what was taken in December. */
export function monthsOfLessons() {
  const [year, month] = today().split('-').map(Number) as [number, number];
  const day = (months: number, date: number) =>
    new Date(Date.UTC(year, month - 1 + months, date)).toISOString().slice(0, 10);
  return { starts: day(-11, 1), ends: day(1, 0) };
}
/** What was taken of a student in these months, in each subject of a batch. Who was in several reads in which it was. */
export function lessonsOf({ account }: Pick<Caller, 'account'>) {
  const year = Number(today().slice(0, 4));
  const lessons = store
    .all<{ subject: string; batch: string; days: string | null; before: string | null }>(
      `select s.name subject, ${batchName} batch, max(case when l.year = :year then l.days end) days,
         max(case when l.year = :last then l.days end) before
       from enrolment e join batch_attendance l on l.enrolment = e.id and l.year in (:year, :last)
         join subject s on s.id = l.subject join class c on c.id = e.class left join section b on b.id = e.section
       where e.account = :account group by e.id, s.id, s.name, c.name, b.name order by lower(s.name), s.id, e.id`,
      { account, year, last: year - 1 },
    )
    .map(({ days, before, ...lesson }) => ({ ...lesson, days: lastTwelveMonths(today(), days, before) }))
    .filter(({ days }) => isTaken(days));
  return lessons.map(({ subject, batch, days }) => {
    const isAlone = lessons.filter(other => other.subject === subject).length === 1;
    return { subject: isAlone ? subject : `${subject} (${batch})`, days };
  });
}
/** As lists call a batch: two courses can both have one of the same name. */
const batchName = "c.name || coalesce(' - ' || b.name, '')";
const isTaken = (days: string) => /[^X]/.test(days);

/**
 * The same of all students of a batch in one subject, for its teachers. Who has left another batch of the course brings
 * the days of that one along, but for today: that would read as taken here.
 */
export function lessonsOfBatch(batch: number | null, { id: subject }: Named) {
  const thisYear = Number(today().slice(0, 4));
  const rows = store.all<{ account: number; own: number; year: number; days: string }>(
    `select o.account, case when e.id = o.id then 1 else 0 end own, l.year, l.days
     from enrolment o join enrolment e on e.account = o.account and e.class = o.class and (e.id = o.id or e.ended = 1)
       join batch_attendance l on l.enrolment = e.id and l.subject = :subject and l.year in (:thisYear, :lastYear)
     where o.section = :batch and o.ended = 0 order by own desc, e.since desc, e.id desc`,
    { batch, subject, thisYear, lastYear: thisYear - 1 },
  );
  const found = new Map<string, string>();
  const daysIn = (year: number, account: number) => found.get(`${account}-${year}`) ?? null;
  for (const { account, own, year, days } of rows) {
    const { starts } = yearOfLessons(String(year));
    const all = own ? days : withEarlier(daysIn(year, account), days, starts, today());
    found.set(`${account}-${year}`, all);
  }
  return (account: number) => {
    const days = lastTwelveMonths(today(), daysIn(thisYear, account), daysIn(thisYear - 1, account));
    return isTaken(days) ? days : undefined;
  };
}

/** Each year has days of its own: last year's letter must not read as today's. */
export function lessonRegister(batch: number | null, { id: subject, name }: Named): Register {
  const year = today().slice(0, 4);
  const students = new Map(
    store
      .all<{ account: number; enrolment: number; days: string | null; hasOther: number }>(
        `select e.account, e.id enrolment, l.days, exists (
           select 1 from enrolment o join subject s on s.class = o.class
           where o.account = e.account and o.id <> e.id and o.ended = 0 and s.name = :name) hasOther
         from enrolment e left join batch_attendance l on l.enrolment = e.id and l.subject = :subject and l.year = :year
         where e.section = :batch and e.ended = 0`,
        { batch, subject, name, year },
      )
      .map(student => [student.account, student]),
  );
  return {
    starts: yearOfLessons(year).starts,
    // Who has such lessons in another batch too hears in which it was.
    lesson: account => ({
      id: `${subject}-${batch}`,
      name: students.get(account)!.hasOther ? `${name} (${nameOfBatch(batch)})` : name,
    }),
    read: account => students.get(account)?.days ?? undefined,
    write: (account, days) =>
      store.run(
        `insert into batch_attendance(enrolment, subject, year, days) values (?, ?, ?, ?)
         on conflict(enrolment, subject, year) do update set days = excluded.days`,
        students.get(account)!.enrolment,
        subject,
        year,
        days,
      ),
  };
}
const nameOfBatch = (batch: number | null) =>
  store.one<{ name: string }>(
    `select ${batchName} name from section b join class c on c.id = b.class where b.id = ?`,
    batch,
  )!.name;
const letterToday = ({ starts }: Register, days: string | undefined) => letterOn(days, today(), starts);
const writeToday = ({ starts, write }: Register, account: number, days: string | undefined, letter: string) =>
  write(account, withLetter(days, letter, today(), starts));

/** Why nothing can be taken today, and who can do something about that. */
export function closed(caller: Caller, { name, starts, ends }: AcademicSession): Refusal | undefined {
  if (today() < starts) return refuse(`The session ${name} begins on ${dateText(starts)}.`);
  if (today() <= ends) return undefined;
  const over = `The session ${name} has ended.`;
  if (holds(caller, 'promotion')) return refuse(`${over} Please promote its students: Erp, More, Promote Students.`);
  return refuse(`${over} ${administratorOf(caller)} can promote its students, and say who teaches them now.`);
}
const administratorOf = ({ branch }: Caller) =>
  store.one<{ name: string }>(
    `select ${fullNameSql} name from account a join person p on p.id = a.person
     where a.branch = ? and a.role = 'A' and a.active = 1 order by a.id limit 1`,
    branch,
  )?.name ?? 'The office';

/** The colleagues of a branch; its administrators take attendance and have none. */
export const colleaguesOf = ({ branch }: Caller) =>
  store
    .all<{ id: number; first: string | null; last: string | null; phone: string }>(
      `select a.id, p.first_name first, p.last_name last, p.phone from account a join person p on p.id = a.person
       where a.branch = ? and a.active = 1 and ${isColleagueSql('a')}
       order by p.first_name, p.last_name, a.id`,
      branch,
    )
    .map(({ id, first, last, phone }): Named => ({ id, name: wholeName(first, last) || phone }));

/**
 * Writes today's letters: of those who are on the sheet, whoever else a page that was opened long ago may name. False
 * when that leaves nobody of those who were sent.
 */
export function take(register: Register, people: readonly Named[], letters: ReadonlyMap<string, string>) {
  const known = people.filter(({ id }) => letters.has(String(id)));
  const changed: number[] = [];
  store.transaction(() => {
    for (const { id, name } of known) {
      const days = register.read(id);
      const before = letterToday(register, days);
      const letter = letters.get(String(id))!;
      if (before === letter) continue;
      writeToday(register, id, days, letter);
      changed.push(id);
      const word = wordOf(letter);
      if (word !== wordOf(before)) tell(id, name, word, register.lesson?.(id));
    }
    // A home that is open says "Present today" as well, which is no news.
    refreshHomes(changed);
  });
  return known.length > 0 || !letters.size;
}
/** Colleagues who are late have letters of their own, and know it. */
const wordOf = (letter: string | undefined) => ({ A: 'absent', L: 'late' })[letter ?? ''] ?? 'present';
/** A phone that was off hears of it the next morning, and a mistake that was put right is told no longer. */
function tell(account: number, name: string, what: string, lesson?: Lesson) {
  const where = lesson ? ` in ${lesson.name}` : '';
  tellPeople('Attendance', [account], {
    text: `${name} was ${what}${where} on ${dateText(today())}.`,
    locked: `${what[0]!.toUpperCase()}${what.slice(1)}${where} on ${dateText(today(), 'dd Mmm')}`,
    record: [account, today(), ...(lesson ? [lesson.id] : [])].join('-'),
  });
}
/** A colleague who didn't check in hears who stood in for that. */
export const tellMarked = ({ name }: Caller, account: number, half: 'first' | 'second') =>
  tellPeople('Attendance', [account], {
    text: `${name} marked the ${half} half of your ${dateText(today())}, without a check-in.`,
  });

export interface CheckInPlace {
  latitude: number;
  longitude: number;
  range: number;
  starts: string;
  latest: string;
  ends: string;
}
export const checkInPlace = ({ branch }: Caller) =>
  store.one<CheckInPlace>(
    'select latitude, longitude, range, starts, latest, ends from check_in_place where branch = ?',
    branch,
  );
export const setCheckInPlace = ({ branch }: Caller, place: CheckInPlace) =>
  store.run(
    `insert into check_in_place(branch, latitude, longitude, range, starts, latest, ends)
     values (@branch, @latitude, @longitude, @range, @starts, @latest, @ends)
     on conflict(branch) do update set latitude = excluded.latitude, longitude = excluded.longitude,
       range = excluded.range, starts = excluded.starts, latest = excluded.latest, ends = excluded.ends`,
    { branch, ...place },
  );

export interface Times {
  account: number;
  came: string;
  left: string | null;
}
const times = 'select c.account, c.came, c.left from check_in c';
export const timesToday = ({ branch }: Caller) =>
  store.all<Times>(`${times} join account a on a.id = c.account where a.branch = ? and c.day = ?`, branch, today());
export const ownTimes = ({ account }: Caller) =>
  store.one<Times>(`${times} where c.account = ? and c.day = ?`, account, today());

/**
 * What the recorded times say of a day: late after the latest time to come, half a day without the last part of it. Who
 * came in time and is still there only has come.
 */
function letterOf({ came, left }: Pick<Times, 'came' | 'left'>, { latest, ends }: CheckInPlace) {
  const isLate = came > latest;
  if (!left) return isLate ? 'F' : 'Q';
  const letter = left < ends ? 'f' : 'p';
  return isLate ? letter.toUpperCase() : letter;
}

/**
 * A colleague comes or leaves: the first time counts. What was taken by hand meanwhile stays, but whoever comes is not
 * absent any more, and whoever stays to the end was there for both halves.
 */
export function checkIn(caller: Caller, session: AcademicSession, place: CheckInPlace, direction: 'came' | 'left') {
  const time = timeOf(now());
  const own = [caller.account, today()];
  const comes = direction === 'came';
  const changed = comes
    ? store.run('insert into check_in(account, day, came) values (?, ?, ?) on conflict do nothing', ...own, time)
    : store.run('update check_in set "left" = coalesce("left", ?) where account = ? and day = ?', time, ...own);
  const times = ownTimes(caller);
  if (!times) return undefined;
  const register = sessionRegister(session);
  const days = register.read(caller.account);
  const before = letterToday(register, days) || 'X';
  const letter = letterOf(times, place);
  const isOwn = before === 'X' || before === letterOf({ ...times, left: null }, place);
  // The office can have marked the first half, as late, before the second one was over.
  const whole = !comes && /p/i.test(letter) ? { f: 'p', F: 'P' }[before] : undefined;
  const next = isOwn || (comes && before === 'A') ? letter : whole;
  if (changed && next) writeToday(register, caller.account, days, next);
  return times[direction];
}
