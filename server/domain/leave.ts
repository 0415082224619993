/** Leave that students apply for: the sheets of their classes show it. */
import { activityCodes } from '../../contract/codes.ts';
import { dateText, daysText } from '../../contract/dates.ts';
import type { Refusal } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { dayLength, daysAgo, now, today } from './clock.ts';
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

const taken = { errorCode: activityCodes.leaveTaken };
const halfYear = 183;
const tenMonths = 300;
const lengthOf = ({ starts, ends }: Leave) => (Date.parse(ends) - Date.parse(starts)) / dayLength;
/**
 * A leave can't be taken back, so a mistyped year must not come through. Any leave within the session that runs is taken,
 * and any other that begins near enough: who means a day of last month, or of next month, and types the wrong year names
 * one that is some eleven months away. With one wrong year of the two it would last a year.
 */
function mistyped({ head }: Caller, leave: Leave): Refusal | undefined {
  const { starts, ends } = leave;
  const isInSession = store.one(
    'select 1 from academic_session where branch = ? and ? between starts and ends and starts <= ? and ends >= ?',
    head,
    today(),
    starts,
    ends,
  );
  const first = daysAgo(halfYear);
  const last = daysAgo(-tenMonths);
  if (isInSession || (first <= starts && starts <= last && lengthOf(leave) <= halfYear)) return undefined;
  return refuse(`Please check the year: leave can begin from ${dateText(first)} to ${dateText(last)}`);
}

/** Answers why it could not be. */
export function apply(caller: Caller, leave: Leave): Refusal | undefined {
  const { account, branch, name } = caller;
  const { starts, ends, reason } = leave;
  const refusal = mistyped(caller, leave);
  if (refusal) return refusal;
  if (store.one(`${columns} and starts <= ? and ends >= ?`, account, ends, starts)) return taken;
  store.addWithoutId('leave', { account, starts, ends, reason, time: now() });
  const place = classNameOf(caller);
  const who = place ? `${name} (${place})` : name;
  tellOffice('Leave', branch, { text: `${who}, ${daysText(starts, ends)}\n${reason}` });
  return undefined;
}
