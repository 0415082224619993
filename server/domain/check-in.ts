/**
 * The check-in of colleagues at their branch. The times at which they come and leave decide which letter they get in
 * the attendance of the day.
 */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { letterToday, markToday, sessionRegister } from './attendance.ts';
import type { AcademicSession } from './classes.ts';
import { now, timeOf, today } from './clock.ts';
import { refreshHomes } from './news.ts';

/** Where and when the staff of a branch can check in. Times are "HH:MM", the range is in metres. */
export interface CheckInRules {
  latitude: number;
  longitude: number;
  range: number;
  /** When the working day begins. Only `latest` decides who is late. */
  starts: string;
  /** A colleague who comes after this time is late. */
  latest: string;
  /** A colleague who leaves before this time misses the second half of the day. */
  ends: string;
}
export const checkInRulesOf = ({ branch }: Caller) =>
  store.one<CheckInRules>(
    'select latitude, longitude, range, starts, latest, ends from check_in_place where branch = ?',
    branch,
  );
export const setCheckInRules = (
  { branch }: Caller,
  { latitude, longitude, range, starts, latest, ends }: CheckInRules,
) => store.upsert('check_in_place', { branch }, { latitude, longitude, range, starts, latest, ends });

/** When a colleague came and left on one day. `left` is null until the check-out. */
export interface Times {
  account: number;
  came: string;
  left: string | null;
}
const timesSql = 'select c.account, c.came, c.left from check_in c';
export const timesToday = ({ branch }: Caller) =>
  store.all<Times>(`${timesSql} join account a on a.id = c.account where a.branch = ? and c.day = ?`, branch, today());
export const ownTimes = ({ account }: Caller) =>
  store.one<Times>(`${timesSql} where c.account = ? and c.day = ?`, account, today());

/** The letters for a colleague's day. `contract/days.ts` explains them. */
const letters = { onlyCame: 'Q', firstHalf: 'f', firstHalfLate: 'F', wholeDay: 'p', wholeDayLate: 'P', absent: 'A' };
const notTaken = 'X';
/** The letters for the first half of a day, each with the one that follows when the colleague stays to the end. */
const wholeDayAfter = new Map([
  [letters.firstHalf, letters.wholeDay],
  [letters.firstHalfLate, letters.wholeDayLate],
]);
/** The letter that follows from the recorded times. */
function letterOf({ came, left }: Pick<Times, 'came' | 'left'>, { latest, ends }: CheckInRules) {
  const isLate = came > latest;
  // Only a check-in on time has a letter of its own. After a late one the first half is marked at once.
  if (!left) return isLate ? letters.firstHalfLate : letters.onlyCame;
  if (left < ends) return isLate ? letters.firstHalfLate : letters.firstHalf;
  return isLate ? letters.wholeDayLate : letters.wholeDay;
}

export type Direction = 'in' | 'out';
/**
 * The new letter of the day after a check-in or check-out, or undefined when the letter stays. Any letter that doesn't
 * follow from the check-in was marked by the office. It stays, with two exceptions: a check-in ends an absence, and a
 * check-out at the end of the day adds the second half.
 */
function letterAfter(letterBefore: string, times: Times, rules: CheckInRules, direction: Direction) {
  const letter = letterOf(times, rules);
  const letterOfCheckIn = letterOf({ ...times, left: null }, rules);
  const isMarkedByOffice = letterBefore !== notTaken && letterBefore !== letterOfCheckIn;
  if (!isMarkedByOffice) return letter;
  if (direction === 'in') return letterBefore === letters.absent ? letter : undefined;
  // The office can have marked a late start although the check-in was on time. The whole day then has a late start too.
  const stayedToTheEnd = letter === letters.wholeDay || letter === letters.wholeDayLate;
  return stayedToTheEnd ? wholeDayAfter.get(letterBefore) : undefined;
}

/**
 * Records when a colleague comes or leaves. Only the first check-in and the first check-out of a day count: for a later
 * one, the function changes nothing and returns false.
 */
function recordTime({ account }: Caller, direction: Direction) {
  const time = timeOf(now());
  if (direction === 'in') return store.addIfMissing('check_in', { account, day: today(), came: time }) > 0;
  const changedRows = store.run(
    'update check_in set "left" = ? where account = ? and day = ? and "left" is null',
    time,
    account,
    today(),
  );
  return changedRows > 0;
}
/** Checks a colleague in or out, and returns the recorded time. Undefined for a check-out without a check-in. */
export function checkInOrOut(caller: Caller, session: AcademicSession, rules: CheckInRules, direction: Direction) {
  const isRecorded = recordTime(caller, direction);
  const times = ownTimes(caller);
  if (!times) return undefined;
  if (isRecorded) {
    const register = sessionRegister(session);
    const { account, name, phone } = caller;
    const letterBefore = letterToday(register, register.read(account)) || notTaken;
    const letter = letterAfter(letterBefore, times, rules, direction);
    // The home shows the attendance up to today.
    if (letter && markToday(register, { id: account, name: name || phone }, letter)) refreshHomes([account]);
  }
  return direction === 'in' ? times.came : times.left;
}
