/** What a branch earned and spent on a day or in a month: the sums for each way of paying, and the bookings. */
import './ledger.css';
import { html } from 'lit-html';
import { type PayMode, payModes } from '../../../../contract/modes.ts';
import { paise, rupees } from '../../../../contract/money.ts';
import type { RowOf } from '../../../../contract/service.ts';
import { ledgerService } from '../../../../contract/services/ledger.ts';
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

/** The tabs, and how the server names them. */
export const types = { Earning: 'C', Expense: 'D' } as const;
export type Type = keyof typeof types;
export const typeNames = Object.keys(types) as Type[];
const states = { A: 'Total', C: 'Cancelled' } as const;
/** The boxes in their order, where they are named shorter than in the rows. */
const modes: Partial<Record<PayMode, string>> = {
  B: 'Cash',
  C: 'Cheque',
  O: 'Online',
  D: 'DD',
  ...(isSchool && { P: 'Paytm', N: 'NEFT/RTGS' }),
};

interface Query extends Period {
  type: Type;
  status: keyof typeof states;
  mode: PayMode | 'X';
}
const wire = ({ type, ...query }: Query) => ({ ...query, type: types[type] });
type Booking = RowOf<typeof ledgerService, 'bookings', 'rows'>;
type Sum = RowOf<typeof ledgerService, 'totals', 'totals'>;

const isIn = ({ cancelled }: Sum, status: Query['status']) => cancelled === (status === 'C');
/** What came in another way than by these modes, as by a voucher, is listed but is no money. */
const add = (sums: readonly Sum[]) =>
  amount(rupees(sums.reduce((total, sum) => total + ((sum.mode in modes && paise(sum.amount)) || 0), 0)));

const box = (label: string, sum: string, marked: boolean, choose: () => unknown) =>
  html`<li><button aria-pressed=${marked} @click=${choose}><b>${sum}</b>${label}</button></li>`;

async function open(first: Period & { type: Type }) {
  /** What the person asked for last. The screen is drawn from the query that was answered, which comes with its sums. */
  let asked: Query = { ...first, status: 'A', mode: 'X' };
  const pages = createPages({
    empty: true,
    async count() {
      const query = asked;
      const { totals } = await server.totals(wire(query));
      return { query, sums: totals };
    },
    total: ({ query: { status, mode }, sums }) =>
      sums
        .filter(sum => isIn(sum, status) && (mode === 'X' || sum.mode === mode))
        .reduce((count, sum) => count + sum.count, 0),
    page: where => server.bookings({ ...wire(asked), ...where }),
  });
  async function show(change: Partial<Query>) {
    // Another range or type begins with everything that counts.
    const query: Query = { ...asked, status: 'A', mode: 'X', ...change };
    asked = query;
    const shown = await pages.open();
    // "Older" goes on from what is on view, unless something else was asked for meanwhile.
    if (!shown && asked === query && pages.page) asked = pages.page.counted.query;
    return shown;
  }

  async function cancel(booking: Booking) {
    if (!(await askSure(`Cancel: ${booking.note}`, true))) return;
    if (await ask(server.cancelBooking({ id: booking.id }))) pages.change(booking, { cancelled: true });
  }
  const cancelButton = (booking: Booking) =>
    booking.cancelled || booking.fixed
      ? ''
      : html`<button class="quiet" aria-label="Cancel ${booking.note}" @click=${() => cancel(booking)}>Cancel</button>`;
  const columns = {
    Transaction: ({ note }: Booking) => note,
    Date: ({ day }: Booking) => dateText(day),
    Mode: ({ mode }: Booking) => payModes[mode as PayMode],
    Amount: (booking: Booking) => html`<b class="figure">${amount(booking.amount)}</b>`,
    '': cancelButton,
  };
  const bookingRow = (withDay: boolean) => (booking: Booking) => {
    const { note, mode, day } = booking;
    return html`<li class="row ${booking.cancelled ? 'struck' : ''}">
      ${withDay ? dateBlock(day) : ''}
      <span class="text"><b>${note}</b><small>${payModes[mode as PayMode]}</small></span>
      <span class="amount"><b>${amount(booking.amount)}</b>${cancelButton(booking)}</span></li>`;
  };

  if (!(await show({}))) return;
  go({
    title: 'Ledger',
    look: 'ledger',
    view() {
      const { query, sums } = pages.page!.counted;
      const { type, status, mode, from, to } = query;
      const range = { from, to };
      return html`
        ${tabBar(typeNames, type, type => show({ type }))}
        ${periodBar(range, show)}
        <ul class="figures" aria-label="Sums">${(['A', 'C'] as const).map(one =>
          box(states[one], add(sums.filter(sum => isIn(sum, one))), status === one, () => show({ status: one })),
        )}</ul>
        <ul class="figures modes" aria-label="Ways of paying">${Object.entries(modes).map(([code, label]) =>
          box(label, add(sums.filter(sum => sum.mode === code && isIn(sum, status))), mode === code, () =>
            show({ status, mode: code as PayMode }),
          ),
        )}</ul>
        <h2 class="section">Transactions</h2>
        ${pages.view(bookingRow(from !== to), { label: 'Transactions', table: WEB && { columns, struck: ({ cancelled }) => cancelled } })}`;
    },
  });
}
export const showToday = (type: Type) => open({ type, ...dayOf(schoolDay()) });
export const showMonth = () => open({ type: 'Earning', ...monthOf(schoolDay()) });
