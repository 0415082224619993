/** The fee receipts of a student, for the student or for the office. A tap on a receipt shows its lines. */
import './fees.css';
import { html, nothing } from 'lit-html';
import { paise, rupees, signedPaise } from '../../../../contract/money.ts';
import { counterService, type LineType, receiptService } from '../../../../contract/services/fees.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool, nameAndClass } from '../../../frame/session.ts';
import { amount } from '../../../kit/amounts.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { listOf } from '../../../kit/list.ts';
import { figure, oneLine, recordTable } from '../../../kit/record-table.ts';
import { room } from '../../../kit/room.ts';
import { closeScreen, go, type Screen, screenAside, showConfirm } from '../../../kit/screens.ts';
import { may } from '../institute.ts';
import type { Student } from '../people/student.ts';
import { payerCard } from './payer.ts';

const ownReceipts = serviceOf(receiptService);
const counter = serviceOf(counterService);

interface Line {
  name: string;
  day: string;
  type: LineType;
  amount: string;
}
interface Receipt {
  id: string;
  /** What the student had to pay before this receipt, with the balance of earlier ones. */
  due: string;
  paid: string;
  day: string;
  /**
   * `newest` is for the first receipt of the list, which can be cancelled until another one follows. `always` is for
   * older ones that can be cancelled nevertheless, such as one that was followed only by online payments.
   */
  cancellable?: 'never' | 'newest' | 'always';
  /** An amount that is added to the balance. Today's server always sends "0". */
  more?: string;
  /** Why the receipt can't be cancelled. */
  keptBecause?: string | null;
  /** Undefined until the receipt has been opened for the first time. */
  lines?: Line[] | undefined;
}

/** 1 for the types of lines that raise a sum, -1 for those that lower it. */
const signOfType: Record<LineType, 1 | -1> = { debit: 1, credit: -1, owedBefore: 1, paidBefore: -1 };
/** The types of the lines that are listed, as people read them. Lines of other types carry the earlier balance. */
const listedTypes: Partial<Record<LineType, string>> = { credit: 'Credit', debit: 'Debit' };
const signedSum = (lines: readonly Line[]) =>
  lines.reduce((total, line) => total + (paise(line.amount) ?? 0) * signOfType[line.type], 0);
const balanceOf = ({ due, paid, more = '0' }: Receipt) => signedPaise(due) - signedPaise(paid) + signedPaise(more);
const rupeesText = (paise: number) => amount(rupees(paise));
const titleOf = ({ paid, day }: Receipt) => `Paid ${amount(paid)} on ${dateText(day, 'dd-Mmm')}`;

function linesView(receipt: Receipt) {
  const { lines = [], paid } = receipt;
  const listed = lines.filter(({ type }) => type in listedTypes);
  const previousBalance = signedSum(lines.filter(({ type }) => !(type in listedTypes)));
  const unbilled = signedSum(listed);
  const total = previousBalance + unbilled;
  return html`
    ${
      listed.length
        ? recordTable(listed, {
            'Component Name': ({ name }) => name,
            Date: ({ day }) => oneLine(dateText(day, 'dd-Mmm')),
            Amount: line => amount(line.amount),
            Type: ({ type }) => listedTypes[type],
          })
        : ''
    }
    <p>Prev Bal (${rupeesText(previousBalance)}) + Unbilled Amt (${rupeesText(unbilled)}) = ${rupeesText(total)}</p>
    <p>Paid Amount (${amount(paid)}) , Balance (${rupeesText(balanceOf(receipt))})</p>`;
}
const columns = {
  Date: ({ day }: Receipt) => dateText(day),
  Due: ({ due }: Receipt) => figure(amount(due)),
  Paid: ({ paid }: Receipt) => figure(amount(paid)),
  Balance: (receipt: Receipt) => figure(rupeesText(balanceOf(receipt))),
};
const totals = (total: string, paid: string) => {
  const figures = { 'Total Fees': total, 'Total Paid': paid, Balance: rupees(signedPaise(total) - signedPaise(paid)) };
  return html`<ul class="figures" aria-label="Fees">${Object.entries(figures).map(
    ([label, figure]) => html`<li><span><b>${amount(figure)}</b>${label}</span></li>`,
  )}</ul>`;
};

/** The calls that load a student's receipts for the office or, without `student`, those of the signed-in student. */
const callsFor = (student: Student | undefined) =>
  student
    ? {
        receipts: () => counter.receipts({ student: student.key }),
        lines: (receipt: string) => counter.receiptLines({ student: student.key, receipt }),
      }
    : {
        receipts: () => ownReceipts.receipts(),
        lines: (receipt: string) => ownReceipts.receiptLines({ receipt }),
      };
function createReceipts(student: Student | undefined) {
  const calls = callsFor(student);
  const state = store({
    receipts: [] as Receipt[],
    /** The id of the open receipt, or "". */
    openId: '',
    /** All fees of the signed-in student, and what was paid of them. The office doesn't see these sums. */
    total: '',
    paid: '',
  });
  return {
    state,
    receiptOnView: () => state.receipts.find(({ id }) => id === state.openId),
    isCancellable: (receipt: Receipt) =>
      receipt.cancellable === 'newest' ? receipt === state.receipts[0] : receipt.cancellable === 'always',
    /** Loads the list. Returns false when the call has failed. */
    async load() {
      const reply = await ask<{ receipts: Receipt[]; total?: string; paid?: string }>(calls.receipts(), {
        coversPage: true,
      });
      if (!reply) return false;
      // The lines of a receipt are loaded when it is opened, so they are kept when the list is loaded again.
      const receipts = reply.receipts.map(receipt => ({
        ...receipt,
        lines: state.receipts.find(({ id }) => id === receipt.id)?.lines,
      }));
      Object.assign(state, { receipts, total: reply.total ?? '', paid: reply.paid ?? '' });
      return true;
    },
    async loadLines({ id }: Receipt) {
      const reply = await ask<{ lines: Line[]; settled?: number }>(calls.lines(id));
      if (!reply) return;
      // Receipts up to the id `settled` can't be cancelled. This receipt may have been cancellable when it was listed.
      const isSettled = (reply.settled ?? 0) >= Number(id);
      const details: Partial<Receipt> = { lines: reply.lines, ...(isSettled && { cancellable: 'never' }) };
      state.receipts = state.receipts.map(receipt => (receipt.id === id ? { ...receipt, ...details } : receipt));
    },
  };
}

/** Shows the receipts of a student to the office. Without a student, it shows the signed-in student's own receipts. */
export async function showReceipts(student?: Student) {
  const receipts = createReceipts(student);
  const { state } = receipts;

  /** On a phone the receipt unfolds in the list, or folds again. In a wide window it opens beside the list. */
  function open(receipt: Receipt) {
    if (WEB && room.isWide) {
      state.openId = receipt.id;
      go(receiptScreen);
    } else {
      state.openId = state.openId === receipt.id ? '' : receipt.id;
    }
    if (state.openId && !receipt.lines) void receipts.loadLines(receipt);
  }
  async function cancel({ id, paid }: Receipt, { key, classId, name }: Student) {
    if (!(await showConfirm('Are you sure?', { about: `Cancel: ${amount(paid)} of ${name}`, danger: true }))) return;
    const call = counter.cancelReceipt({ student: key, classId, receipt: id, paid, name });
    const cancelled = await ask(call, { successText: 'Receipt Cancelled Successfully' });
    if (WEB && cancelled) await closeScreen(receiptScreen);
  }

  function cancelButtonOrReason(receipt: Receipt) {
    if (!student || !may('addFee')) return '';
    return receipts.isCancellable(receipt)
      ? html`<button class="main soft" @click=${() => cancel(receipt, student)}>Cancel Receipt</button>`
      : receipt.keptBecause && html`<p class="hint">${receipt.keptBecause}</p>`;
  }
  const details = (receipt: Receipt) =>
    receipt.lines
      ? html`${linesView(receipt)}${cancelButtonOrReason(receipt)}`
      : html`<p class="none" role="status">Please wait..</p>`;
  const receiptScreen: Screen = {
    title() {
      const receipt = receipts.receiptOnView();
      return receipt ? titleOf(receipt) : '';
    },
    cssClass: 'fees',
    view() {
      const receipt = receipts.receiptOnView();
      return html`<div class="lines">${receipt ? details(receipt) : ''}</div>`;
    },
  };
  function receiptRow(receipt: Receipt) {
    const isOpen = state.openId === receipt.id;
    // In a wide window, the list has these rows only while it stands beside an open receipt. Alone it is a table.
    const isBeside = WEB && !!screenAside();
    return html`<li class="receipt" aria-current=${isOpen && isBeside ? 'true' : nothing}>
      <button class="row" aria-expanded=${isBeside ? nothing : isOpen} @click=${() => open(receipt)}>
        <span class="text"><b>${titleOf(receipt)}</b>
          <small>Balance : ${rupeesText(balanceOf(receipt))}</small></span>${icon(isBeside ? 'next' : 'down')}</button>
      ${isOpen && !isBeside ? html`<div class="lines">${details(receipt)}</div>` : ''}</li>`;
  }

  if (!(await receipts.load())) return;
  go({
    title: isSchool && !student ? 'Fee Summary' : 'Fee Receipt',
    // For the office, a card above the receipts has the name.
    subtitle: student ? undefined : nameAndClass,
    cssClass: 'fees',
    staysBeside: true,
    // Once the newest receipt is cancelled, the one before it can be cancelled as well.
    refresh: receipts.load,
    view: () =>
      html`${student ? payerCard(student) : totals(state.total, state.paid)}${listOf(state.receipts, receiptRow, {
        label: 'Receipts',
        icon: 'money',
        table: WEB && { columns, open },
        whenEmpty: { text: 'No receipts yet' },
      })}`,
  });
}
