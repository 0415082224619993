/**
 * Takes today's attendance. A save changes only today's letter of each person, also when it comes from a sheet that was
 * opened on another day. People are told once when they become absent, late or present.
 */
import { dateText } from '../../contract/dates.ts';
import { letterOn, withLetter } from '../../contract/days.ts';
import { roles } from '../../contract/records.ts';
import { holds } from '../../contract/rights.ts';
import type { Refusal } from '../../contract/service.ts';
import type { Half } from '../../contract/services/attendance.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Group } from './chat.ts';
import { refusalIfLeft } from './chat-members.ts';
import type { AcademicSession, Named } from './classes.ts';
import { today } from './clock.ts';
import { fullName, fullNameSql } from './names.ts';
import { refreshHomes, tellPeople } from './news.ts';
import { refuse } from './refusals.ts';
import { isColleagueSql } from './roles.ts';

interface Lesson {
  id: string;
  name: string;
}
/** Reads and writes attendance: for each account a text with a letter for each day, as `contract/days.ts` explains. */
export interface Register {
  /** The day of the first letter. */
  starts: string;
  read(account: number): string | undefined;
  write(account: number, days: string): void;
  /**
   * The lesson for which attendance is taken. For students who have the subject in two batches, its name also says which
   * batch: "Maths (Morning)". A register of whole days has no lessons.
   */
  lesson?(account: number): Lesson;
}
/** The register of whole days, for the students and the staff of a school. */
export const sessionRegister = ({ id, starts }: AcademicSession): Register => ({
  starts,
  read: account =>
    store.one<{ days: string }>('select days from attendance where account = ? and academic_session = ?', account, id)
      ?.days,
  write: (account, days) => store.upsert('attendance', { account, academic_session: id }, { days }),
});
/** Today's letter while no attendance is taken, or the day is not counted. */
const notTaken = ['', 'X', 'Z'];
export const letterToday = ({ starts }: Register, days: string | undefined) => letterOn(days, today(), starts);
/**
 * Saves somebody's letter of today, and tells the person about an absence, a late start or their correction. Returns
 * false when this letter was stored already.
 */
export function markToday(register: Register, { id, name }: Named, letter: string) {
  const days = register.read(id);
  const before = letterToday(register, days);
  if (before === letter) return false;
  register.write(id, withLetter(days, letter, today(), register.starts));
  const presence = presenceOf(letter);
  if (presence !== presenceOf(before)) tellPresence(id, name, presence, register.lesson?.(id));
  return true;
}

/**
 * Refuses attendance outside the session. After its end, the refusal says who can add the next session, or promote the
 * students to it. Once all students of the `group` are promoted, it says only that they have left.
 */
export function whyClosed(caller: Caller, { name, starts, ends }: AcademicSession, group?: Group): Refusal | undefined {
  if (today() < starts) return refuse(`The session ${name} begins on ${dateText(starts)}.`);
  if (today() <= ends) return undefined;
  const haveLeft = group && refusalIfLeft(caller, group);
  if (haveLeft) return haveLeft;
  const ended = `The session ${name} has ended.`;
  const next = store.one('select 1 from academic_session where branch = ? and starts > ?', caller.head, starts);
  if (!next && holds(caller, 'sessions')) return refuse(`${ended} Please add the next one: Erp, More, Session.`);
  if (!next) return refuse(`${ended} ${administratorOf(caller)} can add the next one.`);
  if (holds(caller, 'promotion')) return refuse(`${ended} Please promote its students: Erp, More, Promote Students.`);
  return refuse(`${ended} ${administratorOf(caller)} can promote its students, and say who teaches them now.`);
}
const administratorOf = ({ branch }: Caller) =>
  store.one<{ name: string }>(
    `select ${fullNameSql} name from account a join person p on p.id = a.person
     where a.branch = ? and a.role = '${roles.administrator}' and a.active = 1 order by a.id limit 1`,
    branch,
  )?.name ?? 'The office';

/** The colleagues of a branch whose attendance is taken. Administrators have none. */
export const colleaguesOf = ({ branch }: Caller) =>
  store
    .all<{ id: number; first: string | null; last: string | null; phone: string }>(
      `select a.id, p.first_name first, p.last_name last, p.phone from account a join person p on p.id = a.person
       where a.branch = ? and a.active = 1 and ${isColleagueSql('a')}
       order by lower(${fullNameSql}), a.id`,
      branch,
    )
    .map(({ id, first, last, phone }): Named => ({ id, name: fullName(first, last) || phone }));

/**
 * Saves today's letters by account. Accounts that are not among `people` are ignored: a page that was opened long ago
 * can still list them. Returns undefined when letters were sent, but all of them for ignored accounts.
 *
 * For the `untapped` accounts, the page sends a letter only because it knew of none. A colleague may have marked them in
 * the same moment, or they have checked in: that letter stays. `isOutdated` says that the page shows another one.
 */
export function takeAttendance(
  register: Register,
  people: readonly Named[],
  letters: ReadonlyMap<string, string>,
  untapped: readonly string[] = [],
) {
  const marked = people.filter(({ id }) => letters.has(String(id)));
  const isMarkedMeanwhile = ({ id }: Named) =>
    untapped.includes(String(id)) && !notTaken.includes(letterToday(register, register.read(id)));
  const isOtherLetter = ({ id }: Named) => letterToday(register, register.read(id)) !== letters.get(String(id));
  return store.transaction(() => {
    const keptPeople = marked.filter(isMarkedMeanwhile);
    const changed = marked
      .filter(person => !keptPeople.includes(person))
      .filter(person => markToday(register, person, letters.get(String(person.id))!));
    // Students who are present from the start get no news, but see "Present today" on their home screen.
    refreshHomes(changed.map(({ id }) => id));
    return marked.length || !letters.size ? { isOutdated: keptPeople.some(isOtherLetter) } : undefined;
  });
}
/**
 * "present" for all letters but "A" and "L", and also when there is no letter yet. Colleagues who are late have other
 * letters, and are not told.
 */
const presenceOf = (letter: string) => ({ A: 'absent', L: 'late' })[letter] ?? 'present';
/**
 * Tells somebody about today's attendance. The text has the date, because a phone that is off gets the news later. The
 * news of a day share one `record`, so a correction replaces the earlier news.
 */
function tellPresence(account: number, name: string, presence: string, lesson?: Lesson) {
  const where = lesson ? ` in ${lesson.name}` : '';
  const recordOfDay = `${account}-${today()}`;
  tellPeople('Attendance', [account], {
    text: `${name} was ${presence}${where} on ${dateText(today())}.`,
    lockScreenText: `${presence[0]!.toUpperCase()}${presence.slice(1)}${where} on ${dateText(today(), 'dd Mmm')}`,
    record: lesson ? `${recordOfDay}-${lesson.id}` : recordOfDay,
  });
}
/** Tells a colleague that the caller has marked half of the colleague's day, although there was no check-in. */
export const tellMarked = ({ name }: Caller, account: number, half: Half) =>
  tellPeople('Attendance', [account], {
    text: `${name} marked the ${half} half of your ${dateText(today())}, without a check-in.`,
  });
