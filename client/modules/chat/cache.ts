/** Coaching institutes: groups and threads are read from the device, which the server keeps up to date. */
import { wireKind } from '../../../contract/kinds.ts';
import { type ChatMessage, groupKind, moreMessages, openingSize } from '../../../contract/services/chat.ts';
import { chatGroups, messages, threads } from '../../../contract/tables.ts';
import type { Statement, Value } from '../../device/database.ts';
import { storage } from '../../device/storage.ts';
import { account } from '../../frame/session.ts';
import { quietly } from '../../kit/ask.ts';
import { replaceRows, rows, sql } from '../../kit/cache.ts';
import { clockText } from '../../kit/dates.ts';
import { wait } from '../../kit/draw.ts';
import type { Part, Source } from './source.ts';
import { chat, type Group, groupOf, readSeen, state } from './state.ts';

const member = account.member;
const erasedKey = `gperased${account.id}`;
const firstPart = 50;
const nextPart = 30;

const { name: table, columns } = messages;
const { account: owner, group: groupColumn, id: idColumn } = columns;
/** The thread of a group, in the open account. */
const inThread = `${owner}=? AND ${groupColumn}=?`;
const valuesOf = (message: ChatMessage): Record<keyof typeof columns, Value> => ({
  id: message.id,
  senderId: message.senderId,
  sender: message.sender,
  text: message.text,
  group: String(message.group),
  groupKey: message.groupKey || null,
  time: message.time,
  role: message.role,
  files: message.files,
  state: 'D',
  deviceId: message.deviceId,
  toId: message.toId,
  toName: message.toName,
  account: member,
});
type Row = Record<'id', number> &
  Record<'senderId' | 'sender' | 'text' | 'group' | 'time' | 'role', string> &
  Record<'groupKey' | 'files' | 'deviceId' | 'toId' | 'toName', string | null>;
const messageOf = ({
  id,
  senderId,
  sender,
  text,
  time,
  role,
  files,
  toId,
  toName,
  deviceId,
  ...row
}: Row): ChatMessage => ({
  id,
  senderId,
  sender,
  text,
  time,
  role,
  files,
  toId,
  toName,
  deviceId,
  key: '',
  group: Number(row.group),
  groupKey: row.groupKey ?? '',
  localId: null,
});

const fields = Object.keys(columns) as (keyof typeof columns)[];
const mark = (field: keyof typeof columns) => `?${fields.indexOf(field) + 1}`;
/** The server's copy takes the place of what is there; one that was written here does not. */
const saving = (sent: readonly ChatMessage[]): Statement[] => [
  {
    sql: `DELETE FROM ${table} WHERE ${inThread} AND ${idColumn}=?`,
    each: sent.filter(({ groupKey }) => groupKey).map(({ group, id }) => [member, String(group), id]),
  },
  {
    sql: `INSERT INTO ${table}(${Object.values(columns)}) SELECT ${fields.map((_, at) => `?${at + 1}`)} WHERE NOT EXISTS(
      SELECT 1 FROM ${table} WHERE ${owner}=${mark('account')} AND ${groupColumn}=${mark('group')} AND ${idColumn}=${mark('id')})`,
    each: sent.map(message => {
      const values = valuesOf(message);
      return fields.map(field => values[field]);
    }),
  },
];

/** As many messages as are wanted, or fewer when they are very long. */
async function part(group: Group, before: number, limit: number): Promise<Part> {
  const found = await rows<Row & { newer: number | null }>(
    `SELECT ${messages.all}, newer FROM (
       SELECT *, sum(length(${columns.text})) OVER (
         ORDER BY ${idColumn} DESC ROWS BETWEEN UNBOUNDED PRECEDING AND 1 PRECEDING) newer
       FROM (SELECT * FROM ${table} WHERE ${inThread} AND ${idColumn}<? ORDER BY ${idColumn} DESC LIMIT ?))
     WHERE coalesce(newer, 0)<? ORDER BY ${idColumn} DESC`,
    member,
    String(group.id),
    before,
    limit,
    openingSize / 2,
  );
  const letters = found.reduce((sum, { text }) => sum + text.length, 0);
  return { messages: found.toReversed().map(messageOf), more: found.length === limit || letters >= openingSize / 2 };
}

async function unreadOf(group: string) {
  const [unread] = await rows<{ count: number }>(
    `SELECT count(*) count FROM ${table} WHERE ${inThread} AND ${idColumn}>? AND ${columns.senderId}<>?`,
    member,
    group,
    readSeen()[group] ?? 0,
    member,
  );
  return unread?.count ?? 0;
}
/** Last text and unread count of a card. */
async function describe(group: Group) {
  const id = String(group.id);
  const [last] = (await part(group, Number.MAX_SAFE_INTEGER, 1)).messages;
  return { text: last?.text ?? '', unread: await unreadOf(id) };
}

const { columns: thread } = threads;
const { columns: known } = chatGroups;
/** The device keeps the kind of a group by its letter. */
const letters = wireKind(groupKind);
/** Groups of the account whose threads this device has never had. */
const waitingGroups = () =>
  rows<{ id: string; key: string }>(
    `SELECT t.${thread.group} AS id, g.${known.key} AS "key" FROM ${threads.name} t JOIN ${chatGroups.name} g
       ON g.${known.id}=t.${thread.group} AND g.${known.account}=t.${thread.account}
     WHERE t.${thread.account}=? AND t.${thread.done}='N' ORDER BY t.rowid`,
    member,
  );

/** Fetches a whole thread, from its newest message back to its first. */
async function fetchThread(group: string): Promise<boolean> {
  let reply = await quietly(chat.newestMessages, { group });
  while (reply) {
    const part = reply.messages;
    if (part.length) await sql(saving(part));
    if (part.length < moreMessages) return true;
    const oldest = part.at(-1)!.key;
    reply = await quietly(chat.olderMessages, { group, oldest });
  }
  return false;
}

let syncing = false;
/** One after the other, until the device has them all. */
async function sync() {
  if (syncing) return;
  syncing = true;
  let pause = 2000;
  for (let [next] = await waitingGroups(); next; [next] = await waitingGroups()) {
    if (await fetchThread(next.key)) {
      await sql([
        {
          sql: `UPDATE ${threads.name} SET ${thread.done}='Y' WHERE ${thread.account}=? AND ${thread.group}=?`,
          values: [member, next.id],
        },
      ]);
      const group = groupOf(Number(next.id));
      if (group) Object.assign(group, await describe(group), { syncing: false });
      state.groups = [...state.groups];
      pause = 2000;
    } else {
      await wait(pause);
      pause = Math.min(pause * 2, 30_000);
    }
  }
  syncing = false;
}

export const fromCache: Source = {
  // Times are shown as they are written.
  timeOf: text => new Date(text.slice(0, 19).replace(' ', 'T')),
  textOf: time => clockText(time),
  empty: 'No message in this group',

  async known() {
    const found = await rows<Record<'name' | 'id' | 'key' | 'branch' | 'type' | 'kind', string>>(
      `SELECT ${chatGroups.all} FROM ${chatGroups.name} WHERE ${known.account}=? ORDER BY rowid`,
      member,
    );
    const waiting = new Set((await waitingGroups()).map(({ id }) => id));
    const groups = found.map(
      (row): Group => ({
        id: Number(row.id),
        key: row.key,
        name: row.name,
        text: '',
        branch: row.branch,
        type: row.type as Group['type'],
        kind: letters.fromWire(row.kind) as Group['kind'],
        unread: 0,
        syncing: waiting.has(row.id),
      }),
    );
    for (const group of groups) Object.assign(group, await describe(group));
    return groups;
  },

  async accept(groups) {
    await sql([
      ...replaceRows(
        chatGroups.name,
        [known.name, known.id, known.key, known.account, known.branch, known.type, known.kind],
        groups.map(({ name, id, key, branch, type, kind }) => [
          name,
          String(id),
          key,
          member,
          branch,
          type,
          letters.toWire(kind),
        ]),
        { sql: `${known.account}=?`, values: [member] },
      ),
      {
        sql: `INSERT INTO ${threads.name}(${thread.group}, ${thread.done}, ${thread.account}) SELECT ?1, 'N', ?2
          WHERE NOT EXISTS(SELECT 1 FROM ${threads.name} WHERE ${thread.group}=?1 AND ${thread.account}=?2)`,
        each: groups.map(({ id }) => [String(id), member]),
      },
    ]);
    const waiting = new Set((await waitingGroups()).map(({ id }) => Number(id)));
    for (const group of groups) group.syncing = waiting.has(group.id);
    for (const group of groups) Object.assign(group, await describe(group));
    void sync();
  },

  open: group => part(group, Number.MAX_SAFE_INTEGER, firstPart),
  older: (group, { id }) => part(group, id, nextPart),

  async fetched() {
    // What was written here has no opaque group: others' messages before it may still be to come.
    const found = await rows<{ id: string; newest: number }>(
      `SELECT ${groupColumn} AS id, max(${idColumn}) newest FROM ${table}
       WHERE ${owner}=? AND ${columns.groupKey} IS NOT NULL GROUP BY ${groupColumn}`,
      member,
    );
    return Object.fromEntries(found.map(({ id, newest }) => [id, newest]));
  },
  keep: async sent => {
    await sql(saving(sent));
  },
  erase: async (group, first, last) => {
    await sql([
      {
        sql: `DELETE FROM ${table} WHERE ${inThread} AND ${idColumn} BETWEEN ? AND ?`,
        values: [member, String(group), first, last],
      },
    ]);
  },
  unread: async group => unreadOf(String(group)),
  get erasures() {
    return storage.read<Record<string, number>>(erasedKey) ?? {};
  },
  set erasures(known) {
    storage.write(erasedKey, known);
  },
};
