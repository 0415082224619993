/** The buttons above the feed that limit it to one kind of news. Only kinds of which the feed has news get a button. */
import { html } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { newsKind } from '../../../../contract/services/feed.ts';
import { isAdmin, isStudent } from '../../../frame/session.ts';
import { drawn } from '../../../kit/draw.ts';

/** The titles of fee news that don't begin with "Fee". */
const otherFeeTitles = [
  'Outstanding Fees',
  'Unbilled Transaction',
  'Service Withdrawn',
  'New Product Registered',
  'New Service Registration',
];
/** Returns kinds whose titles begin with the name of the kind, as most do: `{ Notice: ['Notice'] }`. */
const namedAsTitles = (...names: string[]) => Object.fromEntries(names.map(name => [name, [name]]));
/** For each kind of news that this account can get, how the titles of its items begin. */
const kinds: Record<string, string[]> = {
  ...(isStudent && {
    Fee: ['Fee ', ...otherFeeTitles],
    ...namedAsTitles('Homework', 'Examination', 'PTM Report'),
  }),
  ...namedAsTitles('Notice', 'Attendance', 'Calendar', 'Drive', 'Document'),
  ...(!isStudent && namedAsTitles('Leave', 'Payroll', 'Ledger', 'Enquiry', 'Access', 'Appointment')),
  ...(isAdmin && namedAsTitles('Suggestion Box')),
  ...namedAsTitles('Failed Login', 'Ticket'),
};
export const titleBeginningsOf = (kind: string) => kinds[kind] ?? [];

/** The kinds of the items with these titles. */
export function kindsIn(titles: readonly string[]) {
  // Many titles differ only in their record, as "Notice@12" and "Notice@13". Without the record few are left to
  // compare.
  const shortTitles = [...new Set(titles.map(newsKind))];
  const hasItems = (kind: string) =>
    titleBeginningsOf(kind).some(beginning => shortTitles.some(title => title.startsWith(beginning)));
  return Object.keys(kinds).filter(hasItems);
}

/**
 * On a phone not all buttons fit into the line. After a look at another tab it begins at its start again: without the
 * chosen button, people would not know why the feed is so short.
 */
async function scrollToChosen(line?: Element) {
  await drawn();
  const chosen = line?.querySelector('[aria-checked="true"]');
  if (!line || !chosen) return;
  const { left, width } = chosen.getBoundingClientRect();
  line.scrollLeft += left - (line.clientWidth - width) / 2;
}
export const kindChoice = (available: readonly string[], chosen: string, choose: (kind: string) => unknown) =>
  available.length > 1
    ? html`<div class="filters" role="radiogroup" aria-label="Kind" ${ref(scrollToChosen)}>${['', ...available].map(
        kind => html`<button class="chip" role="radio" aria-checked=${kind === chosen} @click=${() => choose(kind)}>
          ${kind || 'All'}</button>`,
      )}</div>`
    : '';
