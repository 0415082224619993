/** The buttons over a feed that show news of one kind alone: one for each kind of which the account has any. */
import { html } from 'lit-html';
import { newsKind } from '../../../../contract/services/feed.ts';
import { isAdmin, isStudent } from '../../../frame/session.ts';

const otherFeeTitles = [
  'Unbilled Transaction',
  'Service Withdrawn',
  'New Product Registered',
  'New Service Registration',
];
/** Kinds whose own name is how the titles of their items begin: most are so. */
const namedAsTitles = (...names: string[]) => Object.fromEntries(names.map(name => [name, [name]]));
/** For each kind, how the titles of its items begin. */
const kinds: Record<string, string[]> = {
  ...(isStudent && {
    Fee: ['Fee ', 'Outstanding Fees', ...otherFeeTitles],
    ...namedAsTitles('Homework', 'Examination', 'PTM Report'),
  }),
  ...namedAsTitles('Notice', 'Attendance', 'Calendar', 'Drive', 'Document'),
  ...(!isStudent && namedAsTitles('Leave', 'Payroll', 'Ledger', 'Enquiry', 'Access', 'Appointment')),
  ...(isAdmin && namedAsTitles('Suggestion Box')),
  ...namedAsTitles('Failed Login', 'Ticket'),
};
export const titleBeginningsOf = (kind: string) => kinds[kind] ?? [];

/** The kinds to which items with these titles belong. */
export function kindsIn(titles: readonly string[]) {
  // Many titles name a record, as "Notice@12": without it only a few different ones are left to look at.
  const beginnings = [...new Set(titles.map(newsKind))];
  const hasItems = (kind: string) =>
    titleBeginningsOf(kind).some(words => beginnings.some(title => title.startsWith(words)));
  return Object.keys(kinds).filter(hasItems);
}

export const kindChoice = (found: readonly string[], chosen: string, choose: (kind: string) => unknown) =>
  found.length > 1
    ? html`<div class="filters" role="radiogroup" aria-label="Kind">${['', ...found].map(
        kind => html`<button class="chip" role="radio" aria-checked=${kind === chosen} @click=${() => choose(kind)}>
          ${kind || 'All'}</button>`,
      )}</div>`
    : '';
