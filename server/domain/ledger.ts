/** The ledger of a branch. A booking is never changed: it is cancelled, and stays to be seen. */
import { firstMoneyDay, moneyDayProblem } from '../../contract/money.ts';
import type { PageRequest } from '../../contract/pages.ts';
import type { Refusal } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { today } from './clock.ts';
import { pageOf } from './pages.ts';
import { refuse } from './refusals.ts';

export interface LedgerQuery {
  type: string;
  status: string;
  mode: string;
  from: string;
  to: string;
}
export interface Booking {
  id: number;
  day: string;
  mode: string;
  amount: number;
  note: string;
  receipt: number | null;
  cancelled: number;
  /** A school cancels it with its receipt, and nobody cancels money that a bank has taken. */
  fixed: number;
}
const range = 'l.branch = ? and l.type = ? and l.day between ? and ?';
const valuesOf = ({ branch }: Caller, { type, from, to }: LedgerQuery) => [branch, type, from, to];

/** Of a receipt `r`: a coaching institute's. */
export const forBatches = 'exists (select 1 from batch_money where receipt = r.id)';
/** A bank has taken its money. */
export const byBank = (receipt: string) => `exists (select 1 from payment where receipt = ${receipt}.id)`;
const bookings = `select l.*, l.receipt is not null and not exists (
  select 1 from receipt r where r.id = l.receipt and ${forBatches} and not ${byBank('r')}) fixed from ledger l`;

/** A voucher settles a fee and stands in the list, but brings no money. */
export const isMoney = "mode <> 'V'";
export const ledgerSums = (caller: Caller, query: LedgerQuery) =>
  store.all<{ mode: string; amount: number; cancelled: number; count: number }>(
    `select mode, sum(amount) amount, cancelled, count(*) count from ledger l where ${range} group by mode, cancelled`,
    ...valuesOf(caller, query),
  );

export const ledgerPage = (caller: Caller, query: LedgerQuery, page: PageRequest) =>
  pageOf<Booking>(
    `${bookings} where ${range} and l.cancelled = ? and ? in ('X', l.mode)`,
    [...valuesOf(caller, query), Number(query.status === 'C'), query.mode],
    // What is booked later for an earlier day stands with that day.
    { of: 'ledger l', by: 'l.day, l.id' },
    page,
  );

export const bookingOf = ({ branch }: Caller, id: string) =>
  store.one<Booking>(`${bookings} where l.id = ? and l.branch = ?`, id, branch);

export function refusalOfDay({ head }: Pick<Caller, 'head'>, day: string): Refusal | undefined {
  const sessions = store.all<{ starts: string }>('select starts from academic_session where branch = ?', head);
  const reason = moneyDayProblem(day, firstMoneyDay(sessions, today()), today());
  return reason ? refuse(reason) : undefined;
}

export const book = (
  { branch }: Pick<Caller, 'branch'>,
  booking: Pick<Booking, 'day' | 'mode' | 'amount' | 'note'> & { type: string; receipt?: number },
) =>
  store.add('ledger', {
    branch,
    type: booking.type,
    day: booking.day,
    mode: booking.mode,
    amount: booking.amount,
    note: booking.note,
    receipt: booking.receipt,
  });

/** Clears the books of a time, or all of them. What students owe stays: it follows from their own charges and receipts. */
export const deleteBookings = ({ branch }: Caller, range = { from: '', to: '9' }) =>
  store.run('delete from ledger where branch = ? and day between ? and ?', branch, range.from, range.to);
export const cancelBooking = ({ id }: Booking) => store.run('update ledger set cancelled = 1 where id = ?', id);
