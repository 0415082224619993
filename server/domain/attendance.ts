/**
 * Attendance of today. Whatever sheet a save comes from, it writes one letter for each person and leaves all other days
 * as they are; who became absent or late by it, or is no longer, hears of that once.
 */
import { dateText } from '../../contract/dates.ts';
import { letterOn, withLetter } from '../../contract/days.ts';
import { roles } from '../../contract/records.ts';
import { holds } from '../../contract/rights.ts';
import type { Refusal } from '../../contract/service.ts';
import type { Half } from '../../contract/services/attendance.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { AcademicSession, Named } from './classes.ts';
import { today } from './clock.ts';
import { fullNameSql, wholeName } from './names.ts';
import { refreshHomes, tellPeople } from './news.ts';
import { refuse } from './refusals.ts';
import { isColleagueSql } from './roles.ts';

interface Lesson {
  id: string;
  name: string;
}
/** Where the days of people are kept, as texts of `days.ts`. */
export interface Register {
  /** The first of the days. */
  starts: string;
  read(account: number): string | undefined;
  write(account: number, days: string): void;
  /** What was taken of somebody, when it isn't the whole day. */
  lesson?(account: number): Lesson;
}
/** Of everybody in a school, and of the staff of a coaching institute. */
export const sessionRegister = ({ id, starts }: AcademicSession): Register => ({
  starts,
  read: account =>
    store.one<{ days: string }>('select days from attendance where account = ? and academic_session = ?', account, id)
      ?.days,
  write: (account, days) => store.upsert('attendance', { account, academic_session: id }, { days }),
});
export const letterToday = ({ starts }: Register, days: string | undefined) => letterOn(days, today(), starts);
export const writeToday = ({ starts, write }: Register, account: number, days: string | undefined, letter: string) =>
  write(account, withLetter(days, letter, today(), starts));

/** Why nothing can be taken today, and who can do something about that. */
export function whyClosed(caller: Caller, { name, starts, ends }: AcademicSession): Refusal | undefined {
  if (today() < starts) return refuse(`The session ${name} begins on ${dateText(starts)}.`);
  if (today() <= ends) return undefined;
  const ended = `The session ${name} has ended.`;
  if (holds(caller, 'promotion')) return refuse(`${ended} Please promote its students: Erp, More, Promote Students.`);
  return refuse(`${ended} ${administratorOf(caller)} can promote its students, and say who teaches them now.`);
}
const administratorOf = ({ branch }: Caller) =>
  store.one<{ name: string }>(
    `select ${fullNameSql} name from account a join person p on p.id = a.person
     where a.branch = ? and a.role = '${roles.administrator}' and a.active = 1 order by a.id limit 1`,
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
export function takeAttendance(register: Register, people: readonly Named[], letters: ReadonlyMap<string, string>) {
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
      const presence = presenceOf(letter);
      if (presence !== presenceOf(before)) tellPresence(id, name, presence, register.lesson?.(id));
    }
    // A home that is open says "Present today" as well, which is no news.
    refreshHomes(changed);
  });
  return known.length > 0 || !letters.size;
}
/** Colleagues who are late have letters of their own, and know it. */
const presenceOf = (letter: string) => ({ A: 'absent', L: 'late' })[letter] ?? 'present';
/** A phone that was off hears of it the next morning, and a mistake that was put right is told no longer. */
function tellPresence(account: number, name: string, presence: string, lesson?: Lesson) {
  const where = lesson ? ` in ${lesson.name}` : '';
  tellPeople('Attendance', [account], {
    text: `${name} was ${presence}${where} on ${dateText(today())}.`,
    locked: `${presence[0]!.toUpperCase()}${presence.slice(1)}${where} on ${dateText(today(), 'dd Mmm')}`,
    record: [account, today(), ...(lesson ? [lesson.id] : [])].join('-'),
  });
}
/** A colleague who didn't check in hears who stood in for that. */
export const tellMarked = ({ name }: Caller, account: number, half: Half) =>
  tellPeople('Attendance', [account], {
    text: `${name} marked the ${half} half of your ${dateText(today())}, without a check-in.`,
  });
