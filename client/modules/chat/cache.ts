/**
 * In coaching institutes the chat reads groups and threads from the device's database, where it stores what it fetches.
 */
import { conversionOf } from '../../../contract/kinds.ts';
import { type ChatMessage, fullPageLetters, groupKind, minimumPageSize } from '../../../contract/services/chat.ts';
import { chatGroups, messages, threads } from '../../../contract/tables.ts';
import type { Statement, Value } from '../../device/database.ts';
import { storage } from '../../device/storage.ts';
import { account } from '../../frame/session.ts';
import { quietly } from '../../kit/ask.ts';
import { replaceRows, rows, sql } from '../../kit/cache.ts';
import { wait } from '../../kit/draw.ts';
import type { Source, ThreadPage } from './source.ts';
import { chat, type Group, groupOf, readNewestSeen, state } from './state.ts';

const member = account.member;
/** The storage key for the id of each group's last `Erasure`, a deletion of messages. */
const erasuresKey = `gperased${account.id}`;
/** The value of the column `state` for messages that the server has. */
const delivered = 'D';
/** Higher than the id of any message. The page before this id has the newest messages. */
const afterNewest = Number.MAX_SAFE_INTEGER;
const firstPageSize = 50;
const nextPageSize = 30;

const { name: messageTable, columns } = messages;
const { account: accountColumn, group: groupColumn, id: idColumn } = columns;
/** Takes two values: the open account's member id, and the id of the group as text. */
const isInThreadSql = `${accountColumn}=? AND ${groupColumn}=?`;
const toValues = (message: ChatMessage): Record<keyof typeof columns, Value> => ({
  id: message.id,
  senderId: message.senderId,
  sender: message.sender,
  text: message.text,
  group: String(message.group),
  groupKey: message.groupKey || null,
  time: message.time,
  role: message.role,
  files: message.files,
  state: delivered,
  deviceId: message.deviceId,
  toId: message.toId,
  toName: message.toName,
  account: member,
});
type Row = Record<'id', number> &
  Record<'senderId' | 'sender' | 'text' | 'group' | 'time' | 'role', string> &
  Record<'groupKey' | 'files' | 'deviceId' | 'toId' | 'toName', string | null>;
const toMessage = (row: Row): ChatMessage => ({
  id: row.id,
  senderId: row.senderId,
  sender: row.sender,
  text: row.text,
  time: row.time,
  role: row.role,
  files: row.files,
  toId: row.toId,
  toName: row.toName,
  deviceId: row.deviceId,
  // Keys are not stored. Screens need them only to delete single messages, which only schools do.
  key: '',
  group: Number(row.group),
  groupKey: row.groupKey ?? '',
  localId: null,
});

const fields = Object.keys(columns) as (keyof typeof columns)[];
/** The placeholder of a field's value in `addMissingSql`, such as "?3". */
const parameterOf = (field: keyof typeof columns) => `?${fields.indexOf(field) + 1}`;
const isStoredSql = `EXISTS(SELECT 1 FROM ${messageTable} WHERE ${accountColumn}=${parameterOf('account')}
  AND ${groupColumn}=${parameterOf('group')} AND ${idColumn}=${parameterOf('id')})`;
/** As in "INSERT INTO Cht_Msg([msgid],[byid]) SELECT ?1,?2 WHERE NOT EXISTS(...)", with all columns. */
const addMissingSql = `INSERT INTO ${messageTable}(${fields.map(field => columns[field])})
  SELECT ${fields.map(parameterOf)} WHERE NOT ${isStoredSql}`;
/**
 * The statements that store messages. The server's copy of a message, which has a `groupKey`, replaces the stored one.
 * A copy that was made on this device when the message was sent is only added if none is stored.
 */
const saveStatements = (chatMessages: readonly ChatMessage[]): Statement[] => [
  {
    sql: `DELETE FROM ${messageTable} WHERE ${isInThreadSql} AND ${idColumn}=?`,
    each: chatMessages.filter(({ groupKey }) => groupKey).map(({ group, id }) => [member, String(group), id]),
  },
  {
    sql: addMissingSql,
    each: chatMessages.map(message => {
      const values = toValues(message);
      return fields.map(field => values[field]);
    }),
  },
];

const newestSql = `SELECT * FROM ${messageTable} WHERE ${isInThreadSql} AND ${idColumn}<?
  ORDER BY ${idColumn} DESC LIMIT ?`;
/** The same messages, each with the number of letters in all newer ones. */
const newestWithLettersSql = `SELECT *, coalesce(sum(length(${columns.text})) OVER (
  ORDER BY ${idColumn} DESC ROWS BETWEEN UNBOUNDED PRECEDING AND 1 PRECEDING), 0) newerLetters FROM (${newestSql})`;
/**
 * Reads the newest messages with ids below `before`: as many as `limit` says, or fewer when they are very long. A page
 * with `fullPageLetters` takes no further message: of three with 60,000 letters each, it has the newest two.
 */
async function readPage(group: Group, before: number, limit: number): Promise<ThreadPage> {
  const messageRows = await rows<Row>(
    `SELECT ${messages.selectList} FROM (${newestWithLettersSql}) WHERE newerLetters<? ORDER BY ${idColumn} DESC`,
    member,
    String(group.id),
    before,
    limit,
    fullPageLetters,
  );
  const letters = messageRows.reduce((sum, { text }) => sum + text.length, 0);
  return {
    messages: messageRows.toReversed().map(toMessage),
    hasOlder: messageRows.length === limit || letters >= fullPageLetters,
  };
}

async function countUnread(groupId: string) {
  const [unread] = await rows<{ count: number }>(
    `SELECT count(*) count FROM ${messageTable} WHERE ${isInThreadSql} AND ${idColumn}>? AND ${columns.senderId}<>?`,
    member,
    groupId,
    readNewestSeen()[groupId] ?? 0,
    member,
  );
  return unread?.count ?? 0;
}
/** The last text and the number of unread messages, as the group's card shows them. */
async function cardOf(group: Group) {
  const id = String(group.id);
  const [last] = (await readPage(group, afterNewest, 1)).messages;
  return { text: last?.text ?? '', unread: await countUnread(id) };
}

const { columns: threadColumns } = threads;
const { columns: chatGroupColumns } = chatGroups;
/** Translates between the kind of a group and the letter that the device's table has for it. */
const kindLetters = conversionOf(groupKind);
/** The account's groups whose threads still have to be fetched as a whole. */
const unfetchedGroups = () =>
  rows<{ id: string; key: string }>(
    `SELECT thread.${threadColumns.group} AS id, chat_group.${chatGroupColumns.key} AS "key"
     FROM ${threads.name} thread JOIN ${chatGroups.name} chat_group
       ON chat_group.${chatGroupColumns.id}=thread.${threadColumns.group}
       AND chat_group.${chatGroupColumns.account}=thread.${threadColumns.account}
     WHERE thread.${threadColumns.account}=? AND thread.${threadColumns.done}='N' ORDER BY thread.rowid`,
    member,
  );

/** Fetches a whole thread, from its newest message back to its first. Returns false when a call has failed. */
async function fetchThread(groupKey: string): Promise<boolean> {
  let reply = await quietly(chat.newestMessages, { group: groupKey });
  while (reply) {
    const fetched = reply.messages;
    if (fetched.length) await sql(saveStatements(fetched));
    const reachesBeginning = fetched.length < minimumPageSize;
    if (reachesBeginning) return true;
    const oldest = fetched.at(-1)!.key;
    reply = await quietly(chat.olderMessages, { group: groupKey, oldest });
  }
  return false;
}

/** The pause after a failed call. It doubles with each further failure. */
const firstPauseMs = 2000;
const longestPauseMs = 30_000;
/** Fetches the threads one after the other, until the device has all of them. */
async function fetchMissingThreads() {
  let pauseMs = firstPauseMs;
  let [nextGroup] = await unfetchedGroups();
  while (nextGroup) {
    if (await fetchThread(nextGroup.key)) {
      await sql([
        {
          sql: `UPDATE ${threads.name} SET ${threadColumns.done}='Y' WHERE ${threadColumns.account}=? AND ${threadColumns.group}=?`,
          values: [member, nextGroup.id],
        },
      ]);
      const group = groupOf(Number(nextGroup.id));
      if (group) Object.assign(group, await cardOf(group), { syncing: false });
      // Setting the list draws the groups' cards again.
      state.groups = [...state.groups];
      pauseMs = firstPauseMs;
    } else {
      await wait(pauseMs);
      pauseMs = Math.min(pauseMs * 2, longestPauseMs);
    }
    [nextGroup] = await unfetchedGroups();
  }
}
let isFetching = false;
/** Runs `fetchMissingThreads`, unless it is running already. */
async function startFetching() {
  if (isFetching) return;
  isFetching = true;
  try {
    await fetchMissingThreads();
  } finally {
    isFetching = false;
  }
}

export const fromCache: Source = {
  // Shows the server's time as it is written, whatever the device's time zone is.
  timeOf: text => new Date(text.slice(0, 19).replace(' ', 'T')),
  noMessagesText: 'No message in this group',

  async knownGroups() {
    const groupRows = await rows<Record<'name' | 'id' | 'key' | 'branch' | 'type' | 'kind', string>>(
      `SELECT ${chatGroups.selectList} FROM ${chatGroups.name} WHERE ${chatGroupColumns.account}=? ORDER BY rowid`,
      member,
    );
    const unfetched = new Set((await unfetchedGroups()).map(({ id }) => id));
    const groups = groupRows.map(
      (row): Group => ({
        id: Number(row.id),
        key: row.key,
        name: row.name,
        text: '',
        branch: row.branch,
        type: row.type as Group['type'],
        kind: kindLetters.fromWire(row.kind) as Group['kind'],
        unread: 0,
        syncing: unfetched.has(row.id),
      }),
    );
    for (const group of groups) Object.assign(group, await cardOf(group));
    return groups;
  },

  async storeGroups(groups) {
    await sql([
      ...replaceRows(
        chatGroups.name,
        [
          chatGroupColumns.name,
          chatGroupColumns.id,
          chatGroupColumns.key,
          chatGroupColumns.account,
          chatGroupColumns.branch,
          chatGroupColumns.type,
          chatGroupColumns.kind,
        ],
        groups.map(({ name, id, key, branch, type, kind }) => [
          name,
          String(id),
          key,
          member,
          branch,
          type,
          kindLetters.toWire(kind),
        ]),
        { sql: `${chatGroupColumns.account}=?`, values: [member] },
      ),
      {
        sql: `INSERT INTO ${threads.name}(${threadColumns.group}, ${threadColumns.done}, ${threadColumns.account}) SELECT ?1, 'N', ?2
          WHERE NOT EXISTS(SELECT 1 FROM ${threads.name} WHERE ${threadColumns.group}=?1 AND ${threadColumns.account}=?2)`,
        each: groups.map(({ id }) => [String(id), member]),
      },
    ]);
    const unfetched = new Set((await unfetchedGroups()).map(({ id }) => Number(id)));
    for (const group of groups) group.syncing = unfetched.has(group.id);
    for (const group of groups) Object.assign(group, await cardOf(group));
    void startFetching();
  },

  open: group => readPage(group, afterNewest, firstPageSize),
  openOlder: (group, { id }) => readPage(group, id, nextPageSize),

  async newestFetched() {
    // Messages sent from this device have no `groupKey` until a poll brings the server's copies. They don't count,
    // because older messages of other people may still be missing.
    const newestRows = await rows<{ id: string; newest: number }>(
      `SELECT ${groupColumn} AS id, max(${idColumn}) newest FROM ${messageTable}
       WHERE ${accountColumn}=? AND ${columns.groupKey} IS NOT NULL GROUP BY ${groupColumn}`,
      member,
    );
    return Object.fromEntries(newestRows.map(({ id, newest }) => [id, newest]));
  },
  storeMessages: async chatMessages => {
    await sql(saveStatements(chatMessages));
  },
  erase: async (groupId, { first, last }) => {
    await sql([
      {
        sql: `DELETE FROM ${messageTable} WHERE ${isInThreadSql} AND ${idColumn} BETWEEN ? AND ?`,
        values: [member, String(groupId), first, last],
      },
    ]);
  },
  countUnread: async groupId => countUnread(String(groupId)),
  get erasures() {
    return storage.read<Record<string, number>>(erasuresKey) ?? {};
  },
  set erasures(erasures) {
    storage.write(erasuresKey, erasures);
  },
};
