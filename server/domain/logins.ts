/** Which students use the app: who opened an account within some days has signed in. */
import { type periods, wholeSession } from '../../contract/services/logins.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { type AcademicSession, neighboursOf } from './classes.ts';
import { daysAgo } from './clock.ts';
import { nameOrNumberSql } from './names.ts';
import { type Place, staysUntilSql } from './places.ts';

/** The last day that is too long ago. The whole session counts with the holidays before it. */
export function lastSilentDay(caller: Caller, period: keyof typeof periods, session: AcademicSession | undefined) {
  const isWhole = period === wholeSession && session;
  return (isWhole && neighboursOf(caller, session).ended) || daysAgo(Number(period));
}

export interface Silent {
  account: number;
  name: string;
  /** When they last signed in. */
  last: string | null;
}
/** The students of a place who have not signed in since a day. */
export const silentIn = (
  { branch }: Caller,
  { class: classId, section }: Place,
  since: string,
  session: AcademicSession | undefined,
) =>
  store.all<Silent>(
    `select a.id account, ${nameOrNumberSql} name, v.day last
     from enrolment e join account a on a.id = e.account join person p on p.id = a.person
       left join visit v on v.account = a.id
     where e.class = ? and e.section is ? and e.ended = 0 and a.active = 1 and a.branch = ?
       and coalesce(v.day, '') <= ? and ${staysUntilSql('?')} order by name, a.id`,
    classId,
    section,
    branch,
    since,
    session?.id ?? null,
  );
