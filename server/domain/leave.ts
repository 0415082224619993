/** Leave that students apply for: the sheets of their classes show it. */
import { store } from '../store/store.ts';
import { now, today } from './clock.ts';

export interface Leave {
  starts: string;
  ends: string;
  reason: string;
}
const columns = 'select starts, ends, reason from leave where account = ?';

export const leavesOf = (account: number) => store.all<Leave>(`${columns} order by starts desc`, account);
export const leaveToday = (account: number) =>
  store.one<Leave>(`${columns} and starts <= ? and ends >= ?`, account, today(), today());

/** False when one of the days is taken already. */
export function apply(account: number, { starts, ends, reason }: Leave) {
  if (store.one(`${columns} and starts <= ? and ends >= ?`, account, ends, starts)) return false;
  store.run(
    'insert into leave(account, starts, ends, reason, time) values (?, ?, ?, ?, ?)',
    ...[account, starts, ends, reason, now()],
  );
  return true;
}
