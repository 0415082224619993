/**
 * The feed of the open account: notices, homework, fees and all other news of its institute. New items are fetched from
 * the server and stored on the device. The feed is drawn from these stored items, ten at a time, the newest on top.
 */
import { html, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { type FeedItem, feedService, isReplaceable, mostFeedItems } from '../../../../contract/services/feed.ts';
import { feedItems } from '../../../../contract/tables.ts';
import { onAccountsStored } from '../../../device/accounts.ts';
import { connection, serviceOf } from '../../../frame/server.ts';
import { isSchool, isStudent } from '../../../frame/session.ts';
import { shell } from '../../../frame/shell.ts';
import { quietly } from '../../../kit/ask.ts';
import { sql, storedSection } from '../../../kit/cache.ts';
import { redraw, store } from '../../../kit/draw.ts';
import { untilOnView } from '../../../kit/focus.ts';
import type { IconName } from '../../../kit/icons.ts';
import { noRowsYet, notLoaded } from '../../../kit/no-rows.ts';
import { createPages } from '../../../kit/pages.ts';
import { createRefresher } from '../../../kit/refresh.ts';
import { deleteOwn, insertOwn, ownRows } from '../cache.ts';
import { feedCard, homeworkCard } from './cards.ts';
import { kindChoice, kindsIn, titleBeginningsOf } from './kinds.ts';

const server = serviceOf(feedService);
const { columns } = feedItems;

/** SQL that limits a query to the chosen kind of news. It is empty while all kinds are shown. */
function kindCondition() {
  const beginnings = titleBeginningsOf(state.kind);
  const isOfKindSql = beginnings.map(() => `${columns.title} LIKE ?`).join(' OR ');
  return { sql: isOfKindSql && `AND (${isOfKindSql})`, values: beginnings.map(beginning => `${beginning}%`) };
}
const pages = createPages({
  isOnDevice: true,
  async count() {
    const [row] = await ownRows<{ count: number }>(feedItems, { ...kindCondition(), columnsSql: 'count(1) AS count' });
    return { count: row?.count ?? 0 };
  },
  page: async ({ first }) => {
    const { sql, values } = kindCondition();
    const pageSql = `${sql} ORDER BY ${columns.id} DESC LIMIT 10 OFFSET ?`;
    return { rows: await ownRows<FeedItem>(feedItems, { sql: pageSql, values: [...values, first - 1] }) };
  },
});
const state = store({
  homework: [] as FeedItem[],
  /** The chosen kind of news, or an empty text for all kinds. */
  kind: '',
  /** The kinds from which people can choose. */
  kinds: [] as string[],
  /** The number of items on the device, of all kinds. */
  storedCount: 0,
  /** Whether the server has answered since the page started. Before that an empty list doesn't mean an empty feed. */
  hasAnswered: false,
  /** Whether the last call got no answer. The feed calls again by itself, but says meanwhile that it could not load. */
  failed: false,
});

/** Reads from the device whatever the feed shows. Its page begins with the item at `position`, counted from 1. */
async function showStored(position = 1) {
  await pages.refresh(position);
  const titles = await ownRows<{ title: string; count: number }>(feedItems, {
    columnsSql: `${columns.title} AS title, count(1) AS count`,
    sql: `GROUP BY ${columns.title}`,
  });
  state.kinds = kindsIn(titles.map(({ title }) => title));
  state.storedCount = titles.reduce((sum, { count }) => sum + count, 0);
  if (isStudent) {
    state.homework = await ownRows<FeedItem>(feedItems, {
      sql: `AND ${columns.title} LIKE 'Homework%' ORDER BY ${columns.id} DESC`,
    });
  }
}

/** A changed notice or a corrected absence comes as a new item with the same title: it replaces the earlier one. */
async function storeItems(items: readonly FeedItem[]) {
  const newestFirst = [...items].sort((a, b) => b.id - a.id);
  const newestWithTitle = (title: string) => newestFirst.find(item => item.title === title);
  const isReplaced = (item: FeedItem) => isReplaceable(item.title) && newestWithTitle(item.title) !== item;
  const kept = newestFirst.filter(item => !isReplaced(item));
  await sql([
    // The newest items are sometimes fetched again, so the device may have them already.
    ...kept.map(({ id }) => deleteOwn(feedItems, { sql: `AND ${columns.id}=?`, values: [id] })),
    ...kept
      .filter(({ title }) => isReplaceable(title))
      .map(({ title }) => deleteOwn(feedItems, { sql: `AND ${columns.title}=?`, values: [title] })),
    // Pages that are installed separately sort by the order of storing, so the newest item is stored last.
    ...insertOwn(
      feedItems,
      kept.reverse().map(({ id, time, title, text, files }) => ({ id, time, title, text, files })),
    ),
  ]);
}

/** With this value of `after` the server sends its newest items. */
const forNewest = 0;
/**
 * A student of a school gets the newest items at each start of the page, because class and section may have changed.
 */
let needsNewest = isSchool && isStudent;
/**
 * The newest items can leave a gap: the device had the items up to 40, and gets those from 91 to 100. Then this is 40.
 * The next calls fill the gap from here on. Undefined when no items are missing.
 */
let gapStart: number | undefined;
/** Finds out from the items of a reply, the newest first, where the gap begins now. */
function updateGap(items: readonly FeedItem[], newestStored: number) {
  if (needsNewest) {
    const oldestFetched = items.at(-1)?.id ?? 0;
    const hasGap = newestStored > 0 && oldestFetched > newestStored;
    gapStart = hasGap ? newestStored : undefined;
    needsNewest = false;
  } else if (gapStart !== undefined) {
    // The reply has filled the gap up to its newest item. An empty reply says that nothing is missing any more.
    gapStart = items[0]?.id;
  }
}

/** Returns whether there may be more to fetch, or undefined if the call has failed. */
async function fetchNew() {
  // Later items are fetched only while somebody looks at the page. The first ones are fetched at once, so that they can
  // be read without a network. So are those of a gap, which the next start of the page would no longer notice.
  if (state.hasAnswered && gapStart === undefined) await untilOnView();
  const section = storedSection();
  const [highest] = await ownRows<{ id: number | null }>(feedItems, { columnsSql: `max(${columns.id}) AS id` });
  const newestStored = highest?.id ?? 0;
  const after = needsNewest ? forNewest : (gapStart ?? newestStored);
  const reply = await quietly(isStudent ? server.studentFeed : server.staffFeed, { after });
  state.failed = !reply;
  if (!reply) return undefined;
  // The student was moved during the call. Items stored now would be the only ones of the new section or batch, because
  // the next call asks for what is newer.
  if (storedSection() !== section) return true;
  const { items } = reply;
  updateGap(items, newestStored);
  if (items[0]) {
    await storeItems(items);
    // A person who reads an older page of the feed stays there until there is something new.
    await showStored(items[0].id > newestStored ? 1 : pages.page?.first);
  }
  state.hasAnswered = true;
  return items.length > 0;
}
const lookForNew = createRefresher(fetchNew, { alsoWhenHidden: true });

let shownSection = storedSection();
/** Shows the news of the new class once a student was moved. Those of the old one would stay until the next start. */
async function followMove() {
  if (storedSection() === shownSection) return;
  shownSection = storedSection();
  needsNewest = isSchool && isStudent;
  await showStored();
  await lookForNew();
}
onAccountsStored(followMove);

/** The question about notifications has a script of its own, so that the home is drawn sooner. */
const loadedLater = store({ notificationOffer: (): TemplateResult | '' => '' });
async function loadOffer() {
  if (shell.alerts?.canAsk) loadedLater.notificationOffer = (await import('./offer.ts')).notificationOffer;
}

/** Shows the items on the device, then looks for new ones. */
export async function refreshFeed() {
  // Once the feed is on view, only new items are missing.
  if (!pages.page?.rows.length) await Promise.all([showStored(), loadOffer()]);
  await lookForNew();
}

// Texts such as "5 minutes ago" have to change while somebody looks at them.
setInterval(redraw, 60_000);

export function showKind(kind: string) {
  state.kind = kind;
  void showStored();
}

const emptyList = (iconName: IconName, hint: string) =>
  state.failed && !state.hasAnswered && connection.online
    ? notLoaded(lookForNew)
    : noRowsYet(iconName, state.hasAnswered, { hint });

/** Below the last page: why the news end there although the institute has older ones. */
function endView() {
  const { first, rows, total } = pages.page ?? { first: 1, rows: [], total: 0 };
  const isLastPage = first + rows.length > total;
  return isLastPage && state.storedCount >= mostFeedItems
    ? html`<p class="none">Older news can be missing: after a sign-in, the app gets only the newest ${mostFeedItems}.</p>`
    : '';
}

export function feedView(): TemplateResult {
  if (!pages.page?.rows.length && !state.kind)
    return emptyList('bell', 'Notices and other news of your institute appear here.');
  const page = pages.view(feedCard, { cssClass: 'feed', label: 'Activity' });
  return html`${loadedLater.notificationOffer()}${kindChoice(state.kinds, state.kind, showKind)}${page}${endView()}`;
}

export const homeworkView = (): TemplateResult =>
  state.homework.length
    ? html`<ul class="feed" aria-label="Homework">${repeat(state.homework, row => row.id, homeworkCard)}</ul>`
    : emptyList('pen', 'The homework of your class appears here.');
