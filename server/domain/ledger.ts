/**
 * The earnings and expenses of a branch. A booking is never changed. It can be cancelled, and is still listed then, or
 * deleted for good.
 */
import { firstMoneyDay, moneyDayProblem } from '../../contract/money.ts';
import type { PageRequest } from '../../contract/pages.ts';
import { payMode } from '../../contract/payment-modes.ts';
import type { Refusal } from '../../contract/service.ts';
import { anyMode } from '../../contract/services/ledger.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { noLastDay, today } from './clock.ts';
import { pageOf } from './pages.ts';
import { refuse } from './refusals.ts';

export type BookingType = 'earning' | 'expense';
/** The letters of the types in the table. */
export const typeLetters = { earning: 'C', expense: 'D' } as const;

export interface LedgerQuery {
  type: BookingType;
  status: 'active' | 'cancelled';
  /** A way of paying, or `anyMode`. */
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
  /** The receipt that a student got for the money. Null for all other bookings. */
  receipt: number | null;
  /** 1 when the booking is cancelled. */
  cancelled: number;
  /**
   * 1 when the booking can't be cancelled in the ledger: fees of a school are cancelled by their receipt, and money
   * that a bank has taken can't be cancelled at all.
   */
  fixed: number;
}
const isQueriedSql = 'l.branch = :branch and l.type = :type and l.day between :from and :to';
type TypeAndDays = Pick<LedgerQuery, 'type' | 'from' | 'to'>;
const sqlValues = ({ branch }: Caller, { type, from, to }: TypeAndDays) => ({
  branch,
  type: typeLetters[type],
  from,
  to,
});

/** Whether receipt `r` belongs to a coaching institute, where all money is for batches. */
export const isForBatchesSql = 'exists (select 1 from batch_money where receipt = r.id)';
/** Whether a bank has taken the money of a receipt. `receipt` is the table's alias in the statement. */
export const isPaidOnlineSql = (receipt: string) => `exists (select 1 from payment where receipt = ${receipt}.id)`;
/** A booking is `fixed` if its receipt is for a fee of a school, or for money that a bank has taken. */
const bookingsSql = `select l.*, exists (
    select 1 from receipt r where r.id = l.receipt and (not ${isForBatchesSql} or ${isPaidOnlineSql('r')})
  ) fixed from ledger l`;

/** Whether a booking brought money in. A voucher pays a fee and is listed, but brings none. */
export const isMoneySql = `mode <> '${payMode.voucher}'`;
/** The sum and number of bookings for each way of paying. Active and cancelled bookings are counted separately. */
export const ledgerSums = (caller: Caller, query: TypeAndDays) =>
  store.all<{ mode: string; amount: number; cancelled: number; count: number }>(
    `select mode, sum(amount) amount, cancelled, count(*) count from ledger l
     where ${isQueriedSql} group by mode, cancelled`,
    sqlValues(caller, query),
  );

/** One page of the bookings that a query asks for. With `anyMode`, bookings of all modes are listed. */
export const ledgerPage = (caller: Caller, query: LedgerQuery & PageRequest) =>
  pageOf<Booking>(
    `${bookingsSql} where ${isQueriedSql} and l.cancelled = :cancelled
      and (:mode = '${anyMode}' or l.mode = :mode)`,
    { ...sqlValues(caller, query), cancelled: Number(query.status === 'cancelled'), mode: query.mode },
    // Ordered by the day of the money, not by the time of booking.
    { table: 'ledger l', orderBy: 'l.day, l.id' },
    query,
  );

export const bookingOf = ({ branch }: Caller, id: string) =>
  store.one<Booking>(`${bookingsSql} where l.id = ? and l.branch = ?`, id, branch);

/** Refuses a day for which no money can be booked. */
export function refusalOfDay({ head }: Pick<Caller, 'head'>, day: string): Refusal | undefined {
  const sessions = store.all<{ starts: string }>('select starts from academic_session where branch = ?', head);
  const reason = moneyDayProblem(day, firstMoneyDay(sessions, today()), today());
  return reason ? refuse(reason) : undefined;
}

export const book = (
  { branch }: Pick<Caller, 'branch'>,
  booking: Pick<Booking, 'day' | 'mode' | 'amount' | 'note'> & { type: BookingType; receipt?: number },
) =>
  store.add('ledger', {
    branch,
    type: typeLetters[booking.type],
    day: booking.day,
    mode: booking.mode,
    amount: booking.amount,
    note: booking.note,
    receipt: booking.receipt,
  });

/**
 * Deletes the bookings of the days in `range`, or all bookings if it is left out. The balances of students don't depend
 * on the ledger and stay.
 */
export const deleteBookings = ({ branch }: Caller, range = { from: '', to: noLastDay }) =>
  store.run('delete from ledger where branch = ? and day between ? and ?', branch, range.from, range.to);
export const cancelBooking = ({ id }: Booking) => store.change('ledger', id, { cancelled: 1 });
