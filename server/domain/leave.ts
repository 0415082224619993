/** Leave that students apply for: the sheets of their classes show it. */
import { dateText, daysText } from '../../contract/dates.ts';
import type { Refusal } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now, today } from './clock.ts';
import { tellOffice } from './news.ts';
import { classNameOf } from './profile.ts';
import { refuse } from './refusals.ts';

export interface Leave {
  starts: string;
  ends: string;
  reason: string;
}
const columns = 'select starts, ends, reason from leave where account = ?';

export const leavesOf = (account: number) => store.all<Leave>(`${columns} order by starts desc`, account);
export const leaveToday = (account: number) =>
  store.one<Leave>(`${columns} and starts <= ? and ends >= ?`, account, today(), today());

const taken = { errorCode: 183 };
/** Where no session runs, as in coaching institutes and in a school that has not made its next one. */
const halfYear = 183;
/** In the last month of a session people plan the first weeks of the next one. */
const month = 31;
const daysFromToday = (days: number) => new Date(Date.parse(today()) + days * 86_400_000).toISOString().slice(0, 10);
const around = () => ({ starts: daysFromToday(-halfYear), ends: daysFromToday(halfYear) });
/**
 * A leave can't be taken back, so a mistyped year must not come through: it lies within the session that runs, within one
 * that is about to begin, or within one that the student was promoted into.
 */
function outside({ account, head }: Caller, { starts, ends }: Leave): Refusal | undefined {
  const sessions = store.all<{ starts: string; ends: string }>(
    `select starts, ends from academic_session y where branch = ? and ends >= ? and (starts <= ? or exists (
       select 1 from enrolment where account = ? and academic_session = y.id and ended = 0)) order by starts`,
    head,
    today(),
    daysFromToday(month),
    account,
  );
  const [own = around()] = sessions;
  if ([own, ...sessions].some(session => session.starts <= starts && ends <= session.ends)) return undefined;
  const [from, to] = [own.starts, own.ends].map(day => dateText(day));
  return refuse(`Leave lies ${sessions.length ? 'within the session, ' : ''}from ${from} to ${to}`);
}

/** Answers why it could not be. */
export function apply(caller: Caller, leave: Leave): Refusal | undefined {
  const { account, branch, name } = caller;
  const { starts, ends, reason } = leave;
  const refusal = outside(caller, leave);
  if (refusal) return refusal;
  if (store.one(`${columns} and starts <= ? and ends >= ?`, account, ends, starts)) return taken;
  store.put('leave', { account, starts, ends, reason, time: now() });
  const place = classNameOf(caller);
  const who = place ? `${name} (${place})` : name;
  tellOffice('Leave', branch, { text: `${who}, ${daysText(starts, ends)}\n${reason}` });
  return undefined;
}
