/** What a student owes, line by line: together they are the figure on the tile. */
import { html } from 'lit-html';
import { rupees, signedPaise } from '../../../../contract/money.ts';
import type { UnbilledFee } from '../../../../contract/services/feed.ts';
import { amount } from '../../../kit/amounts.ts';
import { dateText } from '../../../kit/dates.ts';

export type FeeLine = UnbilledFee;
const paiseOf = ({ amount, type }: FeeLine) => signedPaise(amount) * (type === 'credit' ? -1 : 1);

/** What receipts have left open comes first: it is no fee of its own. */
export function withBalance(lines: readonly FeeLine[], owed: string): readonly FeeLine[] {
  const before = lines.reduce((rest, line) => rest - paiseOf(line), signedPaise(owed));
  const type = before < 0 ? 'credit' : 'debit';
  return before ? [{ name: 'Previous Balance', day: '', amount: rupees(Math.abs(before)), type }, ...lines] : lines;
}
export function feeLines(lines: readonly FeeLine[], owed: string) {
  const all = withBalance(lines, owed);
  if (!all.length) return html`<p class="none">No unbilled transactions</p>`;
  return html`<table>
    <thead><tr>${['Component Name', 'Amount', 'Type'].map(head => html`<th scope="col">${head}</th>`)}</tr></thead>
    <tbody>${all.map(
      line => html`<tr><td>${line.name}<br><small>${dateText(line.day)}</small></td><td>${amount(line.amount)}</td>
        <td>${line.type === 'credit' ? 'Credit' : 'Debit'}</td></tr>`,
    )}</tbody></table>`;
}
