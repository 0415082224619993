/** The feed: what people are told, kept for exactly those whom it concerns, and pushed to their devices. */
import { type Attachment, readStoredList, toFeedList, toStoredList } from '../../contract/attachments.ts';
import type { OrgType } from '../../contract/records.ts';
import { type FeedItem, newsTitle } from '../../contract/services/feed.ts';
import { type Audience, topicOf, topicsOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { alertPhones } from './alerts.ts';
import { now, wireTime } from './clock.ts';
import { mailItem } from './mailings.ts';
import { batchGroupsOf } from './places.ts';
import { notify } from './push.ts';

export interface NewFeedItem {
  type: OrgType;
  /** As "Calendar". */
  kind: string;
  /** What it tells of, when that can be told anew: the newer item takes the place of this one. */
  record?: string | number | undefined;
  text: string;
  /** What a locked phone shows of it, where its kind alone says too little; false for nothing. */
  alert?: string | false;
  /** On a locked phone newer news take its place only when they are of the same record. */
  stays?: boolean | undefined;
  /** The account that wrote it, whose own phone keeps quiet. */
  author?: number | undefined;
  /** The branch from which it goes by mail too. */
  mailedFrom?: number | undefined;
  files?: readonly Attachment[] | undefined;
  audience: readonly Audience[];
  time?: number;
}

/** Stores an item for its audience and tells their devices. */
export function addFeedItem({
  type,
  kind,
  record,
  text,
  alert = kind,
  stays,
  author,
  mailedFrom,
  files = [],
  audience,
  time = now(),
}: NewFeedItem): number {
  const topics = [...new Set(audience.map(group => topicOf(type, group)))];
  const title = newsTitle(kind, record);
  const id = store.transaction(() => {
    if (record !== undefined) store.run('delete from feed_item where title = ?', title);
    const item = store.add('feed_item', { time, title, text, files: toStoredList(files) });
    // Several hundred people can be told at once.
    store.run(
      'insert into feed_audience(topic, item) select value, cast(? as integer) from json_each(?)',
      item,
      JSON.stringify(topics),
    );
    if (mailedFrom) mailItem(item, mailedFrom, audience);
    return item;
  });
  notify(topics, 'summary');
  const about = stays && record !== undefined ? String(record) : undefined;
  if (alert !== false) alertPhones('summary', alert, audience, { cause: author, about });
  return id;
}

/** Tells many accounts at once, each a text of its own, by mail too: a school's reports, say. */
export function addOwnItems(
  { type, branch }: Pick<Caller, 'type' | 'branch'>,
  { kind, record }: Pick<NewFeedItem, 'kind' | 'record'>,
  texts: ReadonlyMap<number, string>,
) {
  const title = newsTitle(kind, record);
  if (record !== undefined) store.run('delete from feed_item where title = ?', title);
  // Who is told the same shares one item.
  const accountsByText = new Map<string, number[]>();
  for (const [account, text] of texts) accountsByText.set(text, [...(accountsByText.get(text) ?? []), account]);
  const items = store
    .all<{ id: number; text: string }>(
      `insert into feed_item(time, title, text, files)
       select cast(? as integer), cast(? as text), value, '' from json_each(?) returning id, text`,
      now(),
      title,
      JSON.stringify([...accountsByText.keys()]),
    )
    .map(({ id, text }) => ({ id, accounts: accountsByText.get(text)! }));
  const topicFor = (account: number) => topicOf(type, { account });
  const itemsWithTopics = items.flatMap(({ id, accounts }) => accounts.map(account => `${id} ${topicFor(account)}`));
  store.run(
    `insert into feed_audience(item, topic)
     select cast(substr(value, 1, instr(value, ' ') - 1) as integer), substr(value, instr(value, ' ') + 1) from json_each(?)`,
    JSON.stringify(itemsWithTopics),
  );
  const groupsOf = (accounts: readonly number[]) => accounts.map(account => ({ account }));
  for (const { id, accounts } of items) mailItem(id, branch, groupsOf(accounts));
  const accounts = [...texts.keys()];
  notify(accounts.map(topicFor), 'summary');
  alertPhones('summary', kind, groupsOf(accounts));
}

/** The topics that an account holds say what it may see. */
const topicsOfCaller = (caller: Caller) => [
  ...topicsOf(
    {
      type: caller.type,
      role: caller.role,
      organisation: String(caller.organisation),
      branch: String(caller.branch),
      class: caller.class ? String(caller.class) : null,
      section: caller.section ? String(caller.section) : null,
      member: String(caller.account),
    },
    '',
  ),
  ...batchGroupsOf(caller.account).map(group => topicOf(caller.type, group)),
];

const mostItems = 100;
interface ItemRow {
  id: number;
  time: number;
  title: string;
  text: string;
  files: string;
}

/**
 * The newest items, when a device has none yet and says 0. Else those that follow the item `after`, so that a device which
 * asks again and again misses nothing. Either way the newest comes first.
 */
export function feedAfter(caller: Caller, after: number): FeedItem[] {
  const order = after > 0 ? 'asc' : 'desc';
  const topics = topicsOfCaller(caller);
  if (!topics.length) return [];
  // Of each topic no more are read than the answer can hold: an institute's can have very many items.
  const itemsSql = topics.map(
    (_, at) => `select item from (
      select item from feed_audience where topic = ? and item > ? order by item ${order} limit ${mostItems}) t${at}`,
  );
  return store
    .all<ItemRow>(
      `select * from feed_item where id in (${itemsSql.join(' union ')}) order by id ${order} limit ${mostItems}`,
      ...topics.flatMap(topic => [topic, after]),
    )
    .sort((a, b) => b.id - a.id)
    .map(({ id, time, title, text, files }) => ({
      id,
      title,
      text,
      files: toFeedList(readStoredList(files)) || null,
      // Readers of the time drop its last sign.
      time: `${wireTime(time)}.`,
    }));
}
