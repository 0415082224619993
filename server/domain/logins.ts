/** Which students use the app, judged by the day on which they last opened their account. */
import { type periods, wholeSession } from '../../contract/services/logins.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { type AcademicSession, neighboursOf } from './classes.ts';
import { daysAgo } from './clock.ts';
import { nameOrNumberSql } from './names.ts';
import { notPromotedBySql, type Place } from './places.ts';

/**
 * Students whose last visit was on this day or earlier count as not signed in. If the period is the whole session, this
 * is the last day of the session before, so that visits in the holidays between the two sessions count.
 */
export function lastSilentDay(caller: Caller, period: keyof typeof periods, session: AcademicSession | undefined) {
  const previousEnd = period === wholeSession && session ? neighboursOf(caller, session).previousEnd : null;
  // Without an earlier session, `wholeSession` stands for 400 days.
  return previousEnd ?? daysAgo(Number(period));
}

export interface SilentStudent {
  account: number;
  name: string;
  /** The day on which the student last opened the account; null if that never happened. */
  lastVisit: string | null;
}
/**
 * The students of a class or section whose last visit was on `lastDay` or earlier. In a class of last year, these are
 * only students who still wait to be promoted: those who have a later class by this session are left out.
 */
export const silentStudentsIn = (
  { branch }: Caller,
  { class: classId, section }: Place,
  lastDay: string,
  session: AcademicSession | undefined,
) =>
  store.all<SilentStudent>(
    `select a.id account, ${nameOrNumberSql} name, v.day lastVisit
     from enrolment e join account a on a.id = e.account join person p on p.id = a.person
       left join visit v on v.account = a.id
     where e.class = ? and e.section is ? and e.ended = 0 and a.active = 1 and a.branch = ?
       and coalesce(v.day, '') <= ? and ${notPromotedBySql('?')} order by lower(${nameOrNumberSql}), a.id`,
    classId,
    section,
    branch,
    lastDay,
    session?.id ?? null,
  );
