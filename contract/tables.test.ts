import assert from 'node:assert/strict';
import { test } from 'node:test';
import Database from 'better-sqlite3';
import * as tables from './tables.ts';

/** The tables as earlier versions of the app created them, and as separately installed pages still do. */
const earlierTables = `
  Users(id integer primary key autoincrement, userid char(50), phone1 char(50), fname char(50), lname char(50), photo char(50));
  Accounts(id integer primary key autoincrement, phone1 char(50), ovid char(50), fname char(50), lname char(50),
    oid char(50), otype char(50), role char(50), bid char(50), hbid char(50), cid char(50), sid char(50));
  Active(userid char(50), phone1 char(50), fname char(50), lname char(50));
  FileSchema(id integer primary key autoincrement, serverid char(30), filename char(50), filesize char(15), fileurl text,
    resolution char(10), duration char(10), accessdate char(50), temp char(1));
  colordb(TID char(50) primary key, DTA text);
  notification(id integer primary key autoincrement, ovid char(30), notid integer, dt char(30), title char(30),
    fmsg char(30), fid char(500), bid char(30), secid char(30), role char(1));
  Calendar(id integer primary key autoincrement, holid char(30), ovid char(30), name char(60), sdt char(50), edt char(50),
    type char(1), bid char(20), secid char(20), urole char(1));
  Drive(id integer primary key autoincrement, drvid char(30), edrvid char(30), ovid char(30), parntid char(30),
    name char(60), bid char(20), secid char(20), urole char(1), fcnt char(10), lvl char(1));
  Attendance(id integer primary key autoincrement, ovid char(30), att char(366), sdt char(20), edt char(20), astat char(20),
    bal char(10), xbal char(50), bid char(20), secid char(20), urole char(1));
  Unbilled(id integer primary key autoincrement, ovid char(30), name char(100), dt char(20), amt char(20), ttype char(20),
    bid char(20), secid char(20), urole char(1), bal char(10));
  Elearn(id integer primary key autoincrement, pid char(30), cid char(30), cdid char(30), name char(800), type char(4),
    ovid char(30), bid char(20), secid char(20), urole char(1), mapid char(20), mapdid char(20), sid char(20),
    sdid char(20), clasAthr);
  ElearnRecent(id integer primary key autoincrement, tid char(30), tdid char(30), name char(100), ovid char(30),
    bid char(20), secid char(20), urole char(1), sub char(50));
  Exm_Out(accountid char(30), question char(30), sheet text, answer text, files text, review char(1), given integer,
    primary key(accountid, question));
  Exm_Kept(accountid char(30), name text, value text, primary key(accountid, name));
  Groups(id integer primary key autoincrement, uid char(30), gid char(30), gdid char(30), gname char(100), byid char(30),
    byname char(100), "desc" char(500), dt char(50), app char(1), appid char(30), act char(1), oid char(30), otype char(1));
  Post(id integer primary key autoincrement, uid char(30), pid char(30), pdid char(30), byid char(30), bydid char(30),
    byname char(100), gname char(100), gid char(30), gdid char(30), "desc" char(1000), dt char(50), att char(1000),
    shrflg char(1));
  liked_post(id integer primary key autoincrement, pid char(30), uid char(30));
  NotDate(id integer primary key autoincrement, dt char(30), minid char(30), maxid char(30), uid char(30));
  Cht_Grp(id integer primary key autoincrement, gname char(30), gid char(30), uid char(30), gdid char(50), oid char(30),
    otype char(5), apptype char(5));
  Cht_Act_Grp(id integer primary key, gid char(30), tme char(30));
  Cht_Msg(id integer primary key autoincrement, msgid integer(30), byid char(30), by char(50), msg char(500), gid char(30),
    gdid char(30), mdt char(30), role char(1), attch char(1100), sync char(1), deviceid char(50), toid char(50),
    toname char(50), ovid char(30));
  Cht_Sync(id integer primary key autoincrement, gid char(30), syncFlg char(1), ovid char(30));
  Cht_Grp_Tme(id integer primary key, gid char(30), tme char(30));
  Cht_Out(id integer primary key autoincrement, localid char(50) unique, accountid char(30), gid integer, gname char(50),
    msg text, attch text, toid char(30), toname char(50), tme integer, state char(1))`;

test('the app reads tables that earlier versions have created, and creates them with the same columns', () => {
  const old = new Database(':memory:');
  const fresh = new Database(':memory:');
  for (const table of earlierTables.split(';')) old.exec(`create table ${table}`);
  const allTables = Object.values(tables).filter(
    (exported): exported is tables.Table => typeof exported === 'object' && 'definitions' in exported,
  );
  assert.equal(allTables.length, earlierTables.split(';').length);
  for (const { name, create, selectList } of allTables) {
    fresh.exec(create);
    const columnsOf = (database: Database.Database) =>
      (database.pragma(`table_info(${name})`) as { name: string }[]).map(column => column.name).sort();
    const oldColumns = columnsOf(old);
    // Today's table of outgoing messages has no column `id`.
    const expected = name === 'Cht_Out' ? oldColumns.filter(column => column !== 'id') : oldColumns;
    assert.deepEqual(columnsOf(fresh), expected, name);
    old
      .prepare(`insert into ${name}(${oldColumns.map(column => `"${column}"`)}) values (${oldColumns.map(() => '?')})`)
      .run(oldColumns.map((column, index) => (column === 'id' ? 1 : `${column} ${index}`)));
    // Every column of the earlier table has a value now, so each must be found under today's name.
    const row = old.prepare(`select ${selectList} from ${name}`).get() as object;
    assert.ok(
      Object.values(row).every(value => value !== null),
      name,
    );
  }
});

test('the chat reads unsent messages that an earlier version of the app has stored', () => {
  const fieldsNeverRenamed = { localId: 'a', toId: null, toName: null, time: 1, refused: false };
  const message = { ...fieldsNeverRenamed, group: 7, groupName: '7 B', text: 'Hello', files: '' };
  const earlierMessage = { ...fieldsNeverRenamed, gid: 7, gname: '7 B', msg: 'Hello', attch: '' };
  for (const stored of [message, earlierMessage]) assert.deepEqual(tables.readOutgoing(stored), message);
});
