/** The earnings or expenses of a branch for a day or a month: sums for each way of paying, and the bookings. */
import './ledger.css';
import { html } from 'lit-html';
import { paise, rupees } from '../../../../contract/money.ts';
import { type PayMode, payMode, payModeNames } from '../../../../contract/payment-modes.ts';
import type { RowOf } from '../../../../contract/service.ts';
import { anyMode, ledgerService } from '../../../../contract/services/ledger.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { amount } from '../../../kit/amounts.ts';
import { ask } from '../../../kit/ask.ts';
import { dateBlock } from '../../../kit/dateblock.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { createPages } from '../../../kit/pages.ts';
import { dayOf, monthOf, type Period, periodBar } from '../../../kit/period.ts';
import { askSure, go } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';

const server = serviceOf(ledgerService);

/** The tabs of the ledger and of the form for bookings. */
export const typeNames = { earning: 'Earning', expense: 'Expense' } as const;
export type BookingType = keyof typeof typeNames;
export const bookingTypes = Object.keys(typeNames) as BookingType[];
export const nameOfType = (type: BookingType) => typeNames[type];
/** The boxes with the sums of all active and of all cancelled bookings. A tap on a box lists its bookings. */
const statusNames = { active: 'Total', cancelled: 'Cancelled' } as const;
type Status = keyof typeof statusNames;
const statuses = Object.keys(statusNames) as Status[];
/** The ways of paying that have a box of their own. The names on the boxes are shorter than those of `payModeNames`. */
const modeNames: Partial<Record<PayMode, string>> = {
  [payMode.cash]: 'Cash',
  [payMode.cheque]: 'Cheque',
  [payMode.online]: 'Online',
  [payMode.demandDraft]: 'DD',
  ...(isSchool && { [payMode.paytm]: 'Paytm', [payMode.transfer]: 'NEFT/RTGS' }),
};

interface Query extends Period {
  type: BookingType;
  status: Status;
  mode: PayMode | typeof anyMode;
}
type Booking = RowOf<typeof ledgerService, 'bookings', 'rows'>;
type Sum = RowOf<typeof ledgerService, 'totals', 'totals'>;

const hasStatus = ({ cancelled }: Sum, status: Status) => cancelled === (status === 'cancelled');
/** Ways of paying without a box, such as vouchers, bring no money: their bookings are listed but not added up. */
const isMoney = ({ mode }: Sum) => mode in modeNames;
const totalText = (sums: readonly Sum[]) =>
  amount(rupees(sums.filter(isMoney).reduce((paid, sum) => paid + (paise(sum.amount) ?? 0), 0)));

const box = (label: string, sum: string, isChosen: boolean, choose: () => unknown) =>
  html`<li><button aria-pressed=${isChosen} @click=${choose}><b>${sum}</b>${label}</button></li>`;

async function openLedger(initial: Period & { type: BookingType }) {
  /**
   * The query that was sent last. The screen shows the last query that was answered, which is in `pages.page.counted`
   * with its sums.
   */
  let latestQuery: Query = { ...initial, status: 'active', mode: anyMode };
  const pages = createPages({
    opensEmpty: true,
    async count() {
      const query = latestQuery;
      const { totals } = await server.totals(query);
      return { query, sums: totals };
    },
    totalOf({ query: { status, mode }, sums }) {
      const sumsOfStatus = sums.filter(sum => hasStatus(sum, status));
      const listedSums = mode === anyMode ? sumsOfStatus : sumsOfStatus.filter(sum => sum.mode === mode);
      return listedSums.reduce((count, sum) => count + sum.count, 0);
    },
    page: wantedPage => server.bookings({ ...latestQuery, ...wantedPage }),
  });
  async function show(change: Partial<Query>) {
    // When the dates or the type change, the list starts again with all active bookings of any way of paying.
    const query: Query = { ...latestQuery, status: 'active', mode: anyMode, ...change };
    latestQuery = query;
    const shown = await pages.open();
    // After a failed query the previous list stays on view, and "Older" has to load more of that list.
    if (!shown && latestQuery === query && pages.page) latestQuery = pages.page.counted.query;
    return shown;
  }

  async function askToCancel(booking: Booking) {
    if (!(await askSure(`Cancel: ${booking.note}`, { danger: true }))) return;
    if (await ask(server.cancelBooking({ booking: booking.id }))) pages.change(booking, { cancelled: true });
  }
  // A booking is `fixed` if it can't be cancelled here: a school's fees are cancelled with their receipt, and an online
  // payment can't be cancelled at all.
  const cancelButton = (booking: Booking) =>
    booking.cancelled || booking.fixed
      ? ''
      : html`<button class="quiet" aria-label="Cancel ${booking.note}"
          @click=${() => askToCancel(booking)}>Cancel</button>`;
  const columns = {
    Transaction: ({ note }: Booking) => note,
    Date: ({ day }: Booking) => dateText(day),
    Mode: ({ mode }: Booking) => payModeNames[mode as PayMode],
    Amount: (booking: Booking) => html`<b class="figure">${amount(booking.amount)}</b>`,
    '': cancelButton,
  };
  function bookingRow(booking: Booking, withDay: boolean) {
    const { note, mode, day } = booking;
    return html`<li class="row ${booking.cancelled ? 'struck' : ''}">
      ${withDay ? dateBlock(day) : ''}
      <span class="text"><b>${note}</b><small>${payModeNames[mode as PayMode]}</small></span>
      <span class="amount"><b>${amount(booking.amount)}</b>${cancelButton(booking)}</span></li>`;
  }

  if (!(await show({}))) return;
  go({
    title: 'Ledger',
    cssClass: 'ledger',
    view() {
      const { query, sums } = pages.page!.counted;
      const { type, status, mode, from, to } = query;
      const statusBoxes = statuses.map(boxStatus => {
        const total = totalText(sums.filter(sum => hasStatus(sum, boxStatus)));
        return box(statusNames[boxStatus], total, status === boxStatus, () => show({ status: boxStatus }));
      });
      const modeBoxes = Object.entries(modeNames).map(([boxMode, label]) => {
        const total = totalText(sums.filter(sum => sum.mode === boxMode && hasStatus(sum, status)));
        return box(label, total, mode === boxMode, () => show({ status, mode: boxMode as PayMode }));
      });
      const isMonth = from !== to;
      const table = WEB && { columns, isCrossedOut: ({ cancelled }: Booking) => cancelled };
      return html`
        ${tabBar(bookingTypes, type, chosen => show({ type: chosen }), nameOfType)}
        ${periodBar({ from, to }, show)}
        <ul class="figures" aria-label="Sums">${statusBoxes}</ul>
        <ul class="figures modes" aria-label="Ways of paying">${modeBoxes}</ul>
        <h2 class="section">Transactions</h2>
        ${pages.view(booking => bookingRow(booking, isMonth), { label: 'Transactions', table })}`;
    },
  });
}
export const showToday = (type: BookingType) => openLedger({ type, ...dayOf(schoolDay()) });
export const showMonth = () => openLedger({ type: 'earning', ...monthOf(schoolDay()) });
