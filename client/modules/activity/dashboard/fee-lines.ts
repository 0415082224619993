/** The table in the tile "Fee". Its lines add up to the outstanding fee in the tile's title. */
import { html } from 'lit-html';
import { rupees, signedPaise } from '../../../../contract/money.ts';
import type { UnbilledFee } from '../../../../contract/services/feed.ts';
import { amount } from '../../../kit/amounts.ts';
import { dateText } from '../../../kit/dates.ts';

/** An unbilled fee, or the previous balance. */
export type FeeLine = UnbilledFee;
/** What a line adds to the outstanding fee, in paise. A credit makes the fee smaller. */
const paiseOf = ({ amount, type }: FeeLine) => (type === 'credit' ? -signedPaise(amount) : signedPaise(amount));

/** Adds a first line "Previous Balance" if the other lines alone don't add up to the outstanding fee. */
export function withPreviousBalance(lines: readonly FeeLine[], owed: string): readonly FeeLine[] {
  const sumOfLines = lines.reduce((sum, line) => sum + paiseOf(line), 0);
  const balance = signedPaise(owed) - sumOfLines;
  if (!balance) return lines;
  const type = balance < 0 ? 'credit' : 'debit';
  return [{ name: 'Previous Balance', day: '', amount: rupees(Math.abs(balance)), type }, ...lines];
}
export function feeLineTable(lines: readonly FeeLine[], owed: string) {
  const allLines = withPreviousBalance(lines, owed);
  if (!allLines.length) return html`<p class="none">No unbilled transactions</p>`;
  return html`<table>
    <thead><tr>${['Component Name', 'Amount', 'Type'].map(head => html`<th scope="col">${head}</th>`)}</tr></thead>
    <tbody>${allLines.map(
      line => html`<tr><td>${line.name}<br><small>${dateText(line.day)}</small></td><td>${amount(line.amount)}</td>
        <td>${line.type === 'credit' ? 'Credit' : 'Debit'}</td></tr>`,
    )}</tbody></table>`;
}
