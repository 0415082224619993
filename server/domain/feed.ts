/** The feed: news for people, each item stored for its audience alone and announced to their phones. */
import { type Attachment, readStoredList, toFeedList, toStoredList } from '../../contract/attachments.ts';
import type { OrgType } from '../../contract/records.ts';
import { type FeedItem, mostFeedItems, newsTitle } from '../../contract/services/feed.ts';
import { type Audience, topicOf, topicsOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { alertPhones } from './alerts.ts';
import { now, wireTime } from './clock.ts';
import { mailItem } from './mailings.ts';
import { batchGroupsOf, hasLeftAllBatches } from './places.ts';
import { notify } from './push.ts';

export interface NewFeedItem {
  /** Whether the item is for people of a school or of a coaching institute. */
  type: OrgType;
  /** The kind of news, such as "Calendar". */
  kind: string;
  /** The id of what the item is about, such as a notice. The next item of the same kind and id replaces this one. */
  record?: string | number | undefined;
  text: string;
  /** The notification on a phone whose app is closed: the kind, unless another text is set here. False sends none. */
  alert?: string | false;
  /** On a locked phone this item is replaced only by newer news about the same record, not by any newer news. */
  stays?: boolean | undefined;
  /** The account that wrote the item. It gets no alert itself. */
  author?: number | undefined;
  /** The branch that also sends the item by mail. Without a branch no mail is sent. */
  mailedBy?: number | undefined;
  files?: readonly Attachment[] | undefined;
  audience: readonly Audience[];
  time?: number;
}

/** Phones listen to the topics of their people: "SC12S" reaches the students of a school's class with the id 12. */
const topicsOfAudience = (type: OrgType, audience: readonly Audience[]) => [
  ...new Set(audience.map(group => topicOf(type, group))),
];
/** Says that people with this push topic can read the item. */
interface Reader {
  item: number;
  topic: string;
}
/** There can be several hundred readers, so one statement adds all of them. It gets each as a text, "12 SC34S". */
const addReaders = (readers: readonly Reader[]) =>
  store.run(
    `insert into feed_audience(item, topic)
     select cast(substr(value, 1, blank - 1) as integer), substr(value, blank + 1)
     from (select value, instr(value, ' ') blank from json_each(?)) reader`,
    JSON.stringify(readers.map(({ item, topic }) => `${item} ${topic}`)),
  );
/** Gives an item to another audience. Phones that have loaded the item keep it. */
export function changeAudience(item: number, type: OrgType, audience: readonly Audience[]) {
  store.run('delete from feed_audience where item = ?', item);
  addReaders(topicsOfAudience(type, audience).map(topic => ({ item, topic })));
  store.change('mailing', { item }, { audience: JSON.stringify(audience) });
}

/** Stores an item for its audience, announces it to their phones and returns its id. */
export function addFeedItem({
  type,
  kind,
  record,
  text,
  alert = kind,
  stays,
  author,
  mailedBy,
  files = [],
  audience,
  time = now(),
}: NewFeedItem): number {
  const topics = topicsOfAudience(type, audience);
  const title = newsTitle(kind, record);
  const id = store.transaction(() => {
    if (record !== undefined) store.run('delete from feed_item where title = ?', title);
    const item = store.add('feed_item', { time, title, text, files: toStoredList(files) });
    addReaders(topics.map(topic => ({ item, topic })));
    if (mailedBy) mailItem(item, mailedBy, audience);
    return item;
  });
  // The push message "summary" makes open apps load the item now. Phones on which the app is closed get a notification.
  notify(topics, 'summary');
  const about = stays && record !== undefined ? String(record) : undefined;
  if (alert !== false) alertPhones('summary', alert, audience, { cause: author, about });
  return id;
}

/**
 * Stores an item for each text, and makes open apps load it. Accounts with the same text share one item. Returns the
 * items with their accounts.
 */
function storeTexts(type: OrgType, title: string, textByAccount: ReadonlyMap<number, string>) {
  const accountsByText = new Map<string, number[]>();
  for (const [account, text] of textByAccount) accountsByText.set(text, [...(accountsByText.get(text) ?? []), account]);
  const items = store
    .all<{ id: number; text: string }>(
      `insert into feed_item(time, title, text, files)
       select cast(? as integer), cast(? as text), value, '' from json_each(?) returning id, text`,
      now(),
      title,
      JSON.stringify([...accountsByText.keys()]),
    )
    .map(({ id, text }) => ({ id, accounts: accountsByText.get(text)! }));
  const topicOfAccount = (account: number) => topicOf(type, { account });
  addReaders(
    items.flatMap(({ id, accounts }) => accounts.map(account => ({ item: id, topic: topicOfAccount(account) }))),
  );
  notify([...textByAccount.keys()].map(topicOfAccount), 'summary');
  return items;
}
/** Sends each account a text of its own, as for the reports of all students in a school. The texts go by mail too. */
export function addPersonalItems(
  { type, branch }: Pick<Caller, 'type' | 'branch'>,
  { kind, record }: Pick<NewFeedItem, 'kind' | 'record'>,
  textByAccount: ReadonlyMap<number, string>,
) {
  const title = newsTitle(kind, record);
  if (record !== undefined) store.run('delete from feed_item where title = ?', title);
  const items = storeTexts(type, title, textByAccount);
  const audienceOf = (accounts: readonly number[]) => accounts.map(account => ({ account }));
  for (const { id, accounts } of items) mailItem(id, branch, audienceOf(accounts));
  alertPhones('summary', kind, audienceOf([...textByAccount.keys()]));
}
/**
 * Replaces the texts that these accounts got from `addPersonalItems`, without a notification or mail. All other accounts
 * keep theirs.
 */
export function changePersonalItems(
  { type }: Pick<Caller, 'type'>,
  { kind, record }: Pick<NewFeedItem, 'kind' | 'record'>,
  textByAccount: ReadonlyMap<number, string>,
) {
  const title = newsTitle(kind, record);
  store.run(
    `delete from feed_audience where topic in (select value from json_each(?))
       and item in (select id from feed_item where title = ?)`,
    JSON.stringify([...textByAccount.keys()].map(account => topicOf(type, { account }))),
    title,
  );
  storeTexts(type, title, textByAccount);
}

/** Pages can put a prefix before their topics. The topics of stored items have none. */
const noPrefix = '';
/** The push topics of an account, which also decide what it can read in the feed. */
function topicsOfCaller(caller: Caller) {
  if (hasLeftAllBatches(caller.account)) return [topicOf(caller.type, { account: caller.account })];
  return [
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
      noPrefix,
    ),
    ...batchGroupsOf(caller.account).map(group => topicOf(caller.type, group)),
  ];
}

interface ItemRow {
  id: number;
  time: number;
  title: string;
  text: string;
  files: string;
}

/**
 * Returns the newest items if `after` is 0, as for a device that has none yet. Otherwise returns the first items that
 * follow the one with the id `after`, so a device gets all of them by asking repeatedly. The newest always comes first.
 */
export function feedAfter(caller: Caller, after: number): FeedItem[] {
  const order = after > 0 ? 'asc' : 'desc';
  const topics = topicsOfCaller(caller);
  if (!topics.length) return [];
  // The topic of a whole institute can have very many items, so no more are read of each topic than a reply can have.
  const itemsSql = topics.map(
    (_, index) => `select item from (
      select item from feed_audience where topic = ? and item > ? order by item ${order} limit ${mostFeedItems}) t${index}`,
  );
  return store
    .all<ItemRow>(
      `select * from feed_item where id in (${itemsSql.join(' union ')}) order by id ${order} limit ${mostFeedItems}`,
      ...topics.flatMap(topic => [topic, after]),
    )
    .sort((a, b) => b.id - a.id)
    .map(({ id, time, title, text, files }) => ({
      id,
      title,
      text,
      files: toFeedList(readStoredList(files)) || null,
      // Installed pages cut off the last character of this time, so a dot is added.
      time: `${wireTime(time)}.`,
    }));
}
