/** The kinds of news by which a feed can be read: those of which the account has any. */
import { html } from 'lit-html';
import { newsKind } from '../../../../contract/services/feed.ts';
import { isAdmin, isStudent } from '../../../frame/session.ts';

const fees = ['Unbilled Transaction', 'Service Withdrawn', 'New Product Registered', 'New Service Registration'];
/** Each with the words with which the titles of its items begin. */
const kinds: Record<string, string[]> = {
  ...(isStudent && {
    Fee: ['Fee ', 'Outstanding Fees', ...fees],
    Homework: ['Homework'],
    Examination: ['Examination'],
    'PTM Report': ['PTM Report'],
  }),
  ...Object.fromEntries(['Notice', 'Attendance', 'Calendar', 'Drive', 'Document'].map(kind => [kind, [kind]])),
  ...(!isStudent &&
    Object.fromEntries(['Leave', 'Payroll', 'Ledger', 'Enquiry', 'Access', 'Appointment'].map(kind => [kind, [kind]]))),
  ...(isAdmin && { 'Suggestion Box': ['Suggestion Box'] }),
  'Failed Login': ['Failed Login'],
  Ticket: ['Ticket'],
};
export const wordsOf = (kind: string) => kinds[kind] ?? [];

export function kindsIn(titles: readonly string[]) {
  const known = [...new Set(titles.map(newsKind))];
  return Object.keys(kinds).filter(kind => known.some(title => wordsOf(kind).some(word => title.startsWith(word))));
}

export const kindChoice = (found: readonly string[], chosen: string, choose: (kind: string) => unknown) =>
  found.length > 1
    ? html`<div class="filters" role="radiogroup" aria-label="Kind">${['', ...found].map(
        kind => html`<button class="chip" role="radio" aria-checked=${kind === chosen} @click=${() => choose(kind)}>
          ${kind || 'All'}</button>`,
      )}</div>`
    : '';
