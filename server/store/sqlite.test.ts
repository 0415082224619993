import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import Sqlite from 'better-sqlite3';
import { SqliteDatabase } from './sqlite.ts';

test('a database of an earlier version keeps its rows, and gives no id a second time', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvellium-'));
  const older = new Sqlite(join(folder, 'orvellium.sqlite'));
  older.exec(`
    create table page(id integer primary key autoincrement, text text);
    create table post(id integer primary key, text text);
    create table comment(id integer primary key, post integer not null references post on delete cascade);
    insert into post(text) values ('First'), ('Second');
    insert into comment(post) values (1), (2);`);
  older.close();
  for (const expectedId of [3, 4]) {
    const database = new SqliteDatabase(folder);
    assert.deepEqual(database.one('select count(*) count from comment where post = 1', []), { count: 1 });
    database.run('delete from post where id = (select max(id) from post)', []);
    assert.equal(database.insert("insert into post(text) values ('New')", []), expectedId);
    database.close();
  }
  rmSync(folder, { recursive: true });
});
