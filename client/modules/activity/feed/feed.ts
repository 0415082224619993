/**
 * The feed of the open account: notices, homework, fees and all else that its institute tells it. It is always drawn
 * from the device's copy, ten items at a time; what the server has beyond that is fetched and kept, newest on top.
 */
import { html, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { canBeToldAnew, type FeedItem, feedService } from '../../../../contract/services/feed.ts';
import { feedItems } from '../../../../contract/tables.ts';
import { connection, serviceOf } from '../../../frame/server.ts';
import { isSchool, isStudent } from '../../../frame/session.ts';
import { shell } from '../../../frame/shell.ts';
import { quietly } from '../../../kit/ask.ts';
import { sql } from '../../../kit/cache.ts';
import { redraw, store } from '../../../kit/draw.ts';
import { onView } from '../../../kit/focus.ts';
import type { IconName } from '../../../kit/icons.ts';
import { noRowsYet, notLoaded } from '../../../kit/no-rows.ts';
import { createPages } from '../../../kit/pages.ts';
import { refresher } from '../../../kit/refresh.ts';
import { deleteOwn, insertOwn, ownRows } from '../cache.ts';
import { type FeedRow, feedCard, homeworkCard } from './cards.ts';
import { kindChoice, kindsIn, wordsOf } from './kinds.ts';

const server = serviceOf(feedService);
const { columns } = feedItems;

/** The condition for what is on view: everything, or the items of one kind. */
function chosenItems() {
  const words = wordsOf(state.kind);
  const isOfKindSql = words.map(() => `${columns.title} LIKE ?`).join(' OR ');
  return { sql: isOfKindSql && `AND (${isOfKindSql})`, values: words.map(word => `${word}%`) };
}
const pages = createPages({
  isOnDevice: true,
  count: async () => ({
    count: (await ownRows<{ count: number }>(feedItems, chosenItems(), 'count(1) AS count'))[0]?.count ?? 0,
  }),
  page: async ({ first }) => {
    const { sql, values } = chosenItems();
    const part = `${sql} ORDER BY ${columns.id} DESC LIMIT 10 OFFSET ?`;
    return { rows: await ownRows<FeedRow>(feedItems, { sql: part, values: [...values, first - 1] }) };
  },
});
const state = store({
  homework: [] as FeedRow[],
  kind: '',
  kinds: [] as string[],
  /** The server has answered, so that an empty feed is known to be empty. */
  asked: false,
  /** The last question had no answer: the feed asks again by itself, but the person is told. */
  failed: false,
});

async function showPage(first = 1) {
  await pages.refresh(first);
  const titles = await ownRows<{ title: string }>(feedItems, {}, `DISTINCT ${columns.title} AS title`);
  state.kinds = kindsIn(titles.map(({ title }) => title));
  if (isStudent) {
    state.homework = await ownRows<FeedRow>(feedItems, {
      sql: `AND ${columns.title} LIKE 'Homework%' ORDER BY ${columns.id} DESC`,
    });
  }
}

/** Of what was told anew, as a notice or an absence that was put right, only the newest item stays. */
async function keepItems(items: readonly FeedItem[]) {
  const newestFirst = [...items].sort((a, b) => b.id - a.id);
  const kept = newestFirst.filter(
    (item, at) => !canBeToldAnew(item.title) || newestFirst.findIndex(({ title }) => title === item.title) === at,
  );
  await sql([
    ...kept.map(({ id }) => deleteOwn(feedItems, { sql: `AND ${columns.id}=?`, values: [id] })),
    ...kept
      .filter(({ title }) => canBeToldAnew(title))
      .map(({ title }) => deleteOwn(feedItems, { sql: `AND ${columns.title}=?`, values: [title] })),
    ...insertOwn(
      feedItems,
      kept.reverse().map(({ id, time, title, text, files }) => ({ id, time, title, text, files })),
    ),
  ]);
}

/**
 * The id after which the server is asked for items: 0 for its newest ones, none for what follows the newest item on the
 * device. A student of a school begins with 0 at each start of the page: class and section may have changed.
 */
let askAfter = isSchool && isStudent ? 0 : undefined;

async function fetchNew() {
  // The first items come also while nobody looks, so that there is something to read without a network.
  if (state.asked) await onView();
  const [highest] = await ownRows<{ id: number | null }>(feedItems, {}, `max(${columns.id}) AS id`);
  const known = highest?.id ?? 0;
  const mark = askAfter ?? known;
  const reply = await quietly(isStudent ? server.studentFeed : server.staffFeed, { mark });
  state.failed = !reply;
  if (!reply) return undefined;
  const items = reply.items;
  const newest = items[0]?.id ?? 0;
  const oldest = items.at(-1)?.id ?? 0;
  // Between the newest items and those on the device there can be more: they are asked for next, a part at a time.
  if (askAfter === 0) askAfter = known && oldest > known ? known : undefined;
  else if (askAfter) askAfter = newest || undefined;
  // Whoever reads an older page stays there until there is something new.
  if (items.length) {
    await keepItems(items);
    await showPage(newest > known ? 1 : pages.page?.first);
  }
  state.asked = true;
  return items.length > 0;
}
const lookForNew = refresher(fetchNew, { always: true });

/** The question about notifications is loaded later: the home is drawn without it. */
const later = store({ offer: (): TemplateResult | '' => '' });
async function loadOffer() {
  if (shell.alerts?.canAsk) later.offer = (await import('./offer.ts')).offer;
}

/** Shows what the device has, then what is new. */
export async function refreshFeed() {
  if (!pages.page?.rows.length) await Promise.all([showPage(), loadOffer()]);
  await lookForNew();
}

// "5 minutes ago" grows older while somebody looks.
setInterval(redraw, 60_000);

export function showKind(kind: string) {
  state.kind = kind;
  void showPage();
}

const none = (iconName: IconName) =>
  state.failed && !state.asked && connection.online ? notLoaded(lookForNew) : noRowsYet(iconName, state.asked);

export const feedView = (): TemplateResult =>
  pages.page?.rows.length || state.kind
    ? html`${later.offer()}${kindChoice(state.kinds, state.kind, showKind)}${pages.view(feedCard, { look: 'feed', label: 'Activity' })}`
    : none('bell');

export const homeworkView = (): TemplateResult =>
  state.homework.length
    ? html`<ul class="feed" aria-label="Homework">${repeat(state.homework, row => row.id, homeworkCard)}</ul>`
    : none('pen');
