/** Coaching institutes: groups and threads are read from the device, which the server keeps up to date. */
import { type ChatMessage, moreMessages } from '../../../contract/services/chat.ts';
import type { Statement, Value } from '../../device/database.ts';
import { kept } from '../../device/kept.ts';
import { account } from '../../frame/session.ts';
import { quietly } from '../../kit/ask.ts';
import { replaceRows, rows, sql } from '../../kit/cache.ts';
import { clockText } from '../../kit/dates.ts';
import { wait } from '../../kit/draw.ts';
import type { Part, Source } from './source.ts';
import { chat, type Group, groupOf, readSeen, state } from './state.ts';

const own = account.member;
const erasedKey = `gperased${account.id}`;
const firstPart = 50;
const nextPart = 30;

const columns = 'msgid byid by msg gid gdid mdt role attch sync deviceid toid toname ovid'.split(' ');
const columnsOf = (message: ChatMessage): Value[] => [
  message.id,
  message.senderId,
  message.sender,
  message.text,
  String(message.group),
  message.groupKey || null,
  message.time,
  message.role,
  message.files,
  'D',
  message.deviceId,
  message.toId,
  message.toName,
  own,
];
type Row = Record<'msgid' | 'gid', number> &
  Record<'byid' | 'by' | 'msg' | 'mdt' | 'role', string> &
  Record<'gdid' | 'attch' | 'deviceid' | 'toid' | 'toname', string | null>;
const messageOf = (row: Row): ChatMessage => ({
  id: row.msgid,
  key: '',
  group: Number(row.gid),
  groupKey: row.gdid ?? '',
  senderId: row.byid,
  sender: row.by,
  text: row.msg,
  time: row.mdt,
  role: row.role,
  files: row.attch,
  toId: row.toid,
  toName: row.toname,
  deviceId: row.deviceid,
  localId: null,
});

/** The server's copy takes the place of what is there; one that was written here does not. */
const saving = (messages: readonly ChatMessage[]): Statement[] => [
  {
    sql: 'DELETE FROM Cht_Msg WHERE ovid=? AND gid=? AND msgid=?',
    each: messages.filter(({ groupKey }) => groupKey).map(({ group, id }) => [own, String(group), id]),
  },
  {
    sql: `INSERT INTO Cht_Msg(${columns}) SELECT ${columns.map((_, at) => `?${at + 1}`)}
          WHERE NOT EXISTS(SELECT 1 FROM Cht_Msg WHERE ovid=?14 AND gid=?5 AND msgid=?1)`,
    each: messages.map(columnsOf),
  },
];

async function part(group: Group, before: number, limit: number): Promise<Part> {
  const found = await rows<Row>(
    'SELECT * FROM Cht_Msg WHERE ovid=? AND gid=? AND msgid<? ORDER BY msgid DESC LIMIT ?',
    own,
    String(group.id),
    before,
    limit,
  );
  return { messages: found.toReversed().map(messageOf), more: found.length === limit };
}

async function unreadOf(gid: string) {
  const [unread] = await rows<{ count: number }>(
    'SELECT count(*) count FROM Cht_Msg WHERE ovid=? AND gid=? AND msgid>? AND byid<>?',
    own,
    gid,
    readSeen()[gid] ?? 0,
    own,
  );
  return unread?.count ?? 0;
}
/** Last text and unread count of a card. */
async function describe(group: Group) {
  const gid = String(group.id);
  const [last] = (await part(group, Number.MAX_SAFE_INTEGER, 1)).messages;
  return { text: last?.text ?? '', unread: await unreadOf(gid) };
}

/** Groups of the account whose threads this device has never had. */
const waitingGroups = () =>
  rows<{ gid: string; gdid: string }>(
    `SELECT a.gid,b.gdid FROM Cht_Sync a JOIN Cht_Grp b ON b.gid=a.gid AND b.uid=a.ovid
     WHERE a.ovid=? AND a.syncFlg='N' ORDER BY a.id`,
    own,
  );

/** Fetches a whole thread, from its newest message back to its first. */
async function fetchThread(group: string): Promise<boolean> {
  let reply = await quietly(() => chat.newestMessages({ group }));
  while (reply) {
    const messages = reply.messages;
    if (messages.length) await sql(saving(messages));
    if (messages.length < moreMessages) return true;
    const oldest = messages.at(-1)!.key;
    reply = await quietly(() => chat.olderMessages({ group, oldest }));
  }
  return false;
}

let syncing = false;
/** One after the other, until the device has them all. */
async function sync() {
  if (syncing) return;
  syncing = true;
  let pause = 2000;
  for (let [next] = await waitingGroups(); next; [next] = await waitingGroups())
    if (await fetchThread(next.gdid)) {
      await sql([{ sql: "UPDATE Cht_Sync SET syncFlg='Y' WHERE ovid=? AND gid=?", values: [own, next.gid] }]);
      const group = groupOf(Number(next.gid));
      if (group) Object.assign(group, await describe(group), { syncing: false });
      state.groups = [...state.groups];
      pause = 2000;
    } else {
      await wait(pause);
      pause = Math.min(pause * 2, 30_000);
    }
  syncing = false;
}

export const fromCache: Source = {
  // Times are shown as they are written.
  timeOf: text => new Date(text.slice(0, 19).replace(' ', 'T')),
  textOf: time => clockText(time),
  empty: 'No message in this group',

  async known() {
    const found = await rows<Record<'gname' | 'gid' | 'gdid' | 'oid' | 'otype' | 'apptype', string>>(
      'SELECT * FROM Cht_Grp WHERE uid=? ORDER BY id',
      own,
    );
    const waiting = new Set((await waitingGroups()).map(({ gid }) => gid));
    const groups = found.map(
      (row): Group => ({
        id: Number(row.gid),
        key: row.gdid,
        name: row.gname,
        text: '',
        branch: row.oid,
        type: row.otype as Group['type'],
        kind: row.apptype as Group['kind'],
        unread: 0,
        syncing: waiting.has(row.gid),
      }),
    );
    for (const group of groups) Object.assign(group, await describe(group));
    return groups;
  },

  async accept(groups) {
    await sql([
      ...replaceRows(
        'Cht_Grp',
        ['gname', 'gid', 'gdid', 'uid', 'oid', 'otype', 'apptype'],
        groups.map(({ name, id, key, branch, type, kind }) => [
          ...[name, String(id), key, own],
          ...[branch, type, kind],
        ]),
        { sql: 'uid=?', values: [own] },
      ),
      {
        sql: `INSERT INTO Cht_Sync(gid,syncFlg,ovid) SELECT ?1,'N',?2
              WHERE NOT EXISTS(SELECT 1 FROM Cht_Sync WHERE gid=?1 AND ovid=?2)`,
        each: groups.map(({ id }) => [String(id), own]),
      },
    ]);
    const waiting = new Set((await waitingGroups()).map(({ gid }) => Number(gid)));
    for (const group of groups) group.syncing = waiting.has(group.id);
    for (const group of groups) Object.assign(group, await describe(group));
    void sync();
  },

  open: group => part(group, Number.MAX_SAFE_INTEGER, firstPart),
  older: (group, { id }) => part(group, id, nextPart),

  async fetched() {
    // What was written here has no opaque group: others' messages before it may still be to come.
    const found = await rows<{ gid: string; newest: number }>(
      'SELECT gid,max(msgid) newest FROM Cht_Msg WHERE ovid=? AND gdid IS NOT NULL GROUP BY gid',
      own,
    );
    return Object.fromEntries(found.map(({ gid, newest }) => [gid, newest]));
  },
  keep: async messages => void (await sql(saving(messages))),
  erase: async (gid, first, last) =>
    void (await sql([
      {
        sql: 'DELETE FROM Cht_Msg WHERE ovid=? AND gid=? AND msgid BETWEEN ? AND ?',
        values: [own, String(gid), first, last],
      },
    ])),
  unread: async gid => unreadOf(String(gid)),
  get erasures() {
    return kept.read<Record<string, number>>(erasedKey) ?? {};
  },
  set erasures(known) {
    kept.write(erasedKey, known);
  },
};
