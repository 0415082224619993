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

const own = account.ovid;
const erasedKey = `gperased${account.accountid}`;
const firstPart = 50;
const nextPart = 30;

const columns = 'msgid byid by msg gid gdid mdt role attch sync deviceid toid toname ovid'.split(' ');
const columnsOf = (message: ChatMessage): Value[] => [
  message.msgId,
  message.byId,
  message.byName,
  message.msg,
  String(message.gid),
  message.xg || null,
  message.dt,
  message.role,
  message.attch,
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
  msgId: row.msgid,
  xm: '',
  gid: Number(row.gid),
  xg: row.gdid ?? '',
  byId: row.byid,
  byName: row.by,
  msg: row.msg,
  dt: row.mdt,
  role: row.role,
  attch: row.attch,
  toId: row.toid,
  toName: row.toname,
  deviceId: row.deviceid,
  localId: null,
});

/** The server's copy takes the place of what is there; one that was written here does not. */
const saving = (messages: readonly ChatMessage[]): Statement[] => [
  {
    sql: 'DELETE FROM Cht_Msg WHERE ovid=? AND gid=? AND msgid=?',
    each: messages.filter(({ xg }) => xg).map(({ gid, msgId }) => [own, String(gid), msgId]),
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
    String(group.groupId),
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
  const gid = String(group.groupId);
  const [last] = (await part(group, Number.MAX_SAFE_INTEGER, 1)).messages;
  return { msg: last?.msg ?? '', unread: await unreadOf(gid) };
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
    const oldest = messages.at(-1)!.xm;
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
        groupId: Number(row.gid),
        xg: row.gdid,
        name: row.gname,
        msg: '',
        orgId: row.oid,
        orgType: row.otype as Group['orgType'],
        appType: row.apptype as Group['appType'],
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
        groups.map(({ name, groupId, xg, orgId, orgType, appType }) => [
          ...[name, String(groupId), xg, own],
          ...[orgId, orgType, appType],
        ]),
        { sql: 'uid=?', values: [own] },
      ),
      {
        sql: `INSERT INTO Cht_Sync(gid,syncFlg,ovid) SELECT ?1,'N',?2
              WHERE NOT EXISTS(SELECT 1 FROM Cht_Sync WHERE gid=?1 AND ovid=?2)`,
        each: groups.map(({ groupId }) => [String(groupId), own]),
      },
    ]);
    const waiting = new Set((await waitingGroups()).map(({ gid }) => Number(gid)));
    for (const group of groups) group.syncing = waiting.has(group.groupId);
    for (const group of groups) Object.assign(group, await describe(group));
    void sync();
  },

  open: group => part(group, Number.MAX_SAFE_INTEGER, firstPart),
  older: (group, { msgId }) => part(group, msgId, nextPart),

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
