/** Leave that students apply for. The attendance sheets of their classes show it. */
import { activityCodes } from '../../contract/codes.ts';
import { dateText, daysText } from '../../contract/dates.ts';
import type { Refusal } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { dayLength, daysAgo, now, plusDays, today } from './clock.ts';
import { tellOffice } from './news.ts';
import { classNameOf } from './profile.ts';
import { refuse } from './refusals.ts';

export interface Leave {
  starts: string;
  ends: string;
  reason: string;
}
export const leavesOf = (account: number) =>
  store.all<Leave>('select starts, ends, reason from leave where account = ? order by starts desc', account);
/** Finds leave that has at least one day in common with a period. */
const leaveWithin = (account: number, firstDay: string, lastDay: string) =>
  store.one<Leave>(
    'select starts, ends, reason from leave where account = :account and starts <= :lastDay and ends >= :firstDay',
    { account, firstDay, lastDay },
  );
export const leaveToday = (account: number) => leaveWithin(account, today(), today());

const overlapRefusal = { errorCode: activityCodes.leaveTaken };
const halfYear = 183;
const tenMonths = 300;
const daysBetween = ({ starts, ends }: Leave) => (Date.parse(ends) - Date.parse(starts)) / dayLength;
/**
 * Refuses leave whose year was probably mistyped, because a student can't withdraw it. Leave within the running session
 * is always accepted. Other leave must begin between half a year ago and ten months from now, and last half a year at
 * most. Most wrong years break one of these rules: if somebody means next month but types last year, the leave begins
 * eleven months ago.
 */
function refusalOfMistypedYear({ head }: Caller, leave: Leave): Refusal | undefined {
  const { starts, ends } = leave;
  const isInSession = !!store.one(
    `select 1 from academic_session
     where branch = :head and :today between starts and ends and starts <= :leaveStarts and ends >= :leaveEnds`,
    { head, today: today(), leaveStarts: starts, leaveEnds: ends },
  );
  if (isInSession) return undefined;
  const earliestStart = daysAgo(halfYear);
  const latestStart = plusDays(today(), tenMonths);
  if (starts < earliestStart || starts > latestStart)
    return refuse(`Please check the year: leave can begin from ${dateText(earliestStart)} to ${dateText(latestStart)}`);
  if (daysBetween(leave) > halfYear)
    return refuse('Please check the year of the last day: leave can last half a year at most');
  return undefined;
}

/** Saves an application for leave and tells the office, or returns a refusal. */
export function applyForLeave(caller: Caller, leave: Leave): Refusal | undefined {
  const { account, branch, name } = caller;
  const { starts, ends, reason } = leave;
  const refusal = refusalOfMistypedYear(caller, leave);
  if (refusal) return refusal;
  if (leaveWithin(account, starts, ends)) return overlapRefusal;
  store.addWithoutId('leave', { account, starts, ends, reason, time: now() });
  const className = classNameOf(caller);
  const who = className ? `${name} (${className})` : name;
  tellOffice('Leave', branch, { text: `${who}, ${daysText(starts, ends)}\n${reason}` });
  return undefined;
}
