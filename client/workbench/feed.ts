/** What the feed tells of one kind: the ten newest. The kinds that are offered are those that the person hears of. */
import '../modules/activity/activity.css';
import { html } from 'lit-html';
import { feedService } from '../../contract/services/feed.ts';
import { serviceOf } from '../frame/server.ts';
import { isAdmin, isStudent } from '../frame/session.ts';
import { ask } from '../kit/ask.ts';
import { icon } from '../kit/icons.ts';
import { noRows } from '../kit/no-rows.ts';
import { go } from '../kit/screens.ts';
import { type FeedRow, feedCard } from '../modules/activity/feed/cards.ts';

const server = serviceOf(feedService);

const kinds = [
  ...(isStudent ? ['Fee', 'Homework', 'Examination', 'PTM Report'] : []),
  ...['Notice', 'Attendance', 'Calendar', 'Document'],
  ...(isStudent ? [] : ['Leave', 'Payroll', 'Ledger', 'Enquiry', 'Access', 'Appointment']),
  ...(isAdmin ? ['Suggestion Box'] : []),
  ...['Failed Login', 'Ticket'],
];

const showKind = (kind: string, items: readonly FeedRow[]) =>
  go({
    title: kind,
    look: 'home',
    view: () =>
      items.length ? html`<ul class="feed" aria-label=${kind}>${items.map(feedCard)}</ul>` : noRows('bell', true),
  });

export async function showFeed() {
  const reply = await ask(isStudent ? server.studentFeed({ mark: 0 }) : server.staffFeed({ mark: 0 }), { cover: true });
  if (!reply) return;
  const of = (kind: string) => reply.items.filter(({ title }) => title.includes(kind)).slice(0, 10);
  go({
    title: 'Feed by kind',
    view: () =>
      html`<ul class="list">${kinds.map(
        kind => html`<li><button class="row" @click=${() => showKind(kind, of(kind))}><span class="text"><b>${kind}</b></span>
        <span class="badge">${of(kind).length}</span>${icon('next')}</button></li>`,
      )}</ul>`,
  });
}
