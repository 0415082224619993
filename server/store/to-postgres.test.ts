import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import Sqlite from 'better-sqlite3';
import { noAnchor } from '../../contract/pages.ts';
import { noticeService } from '../../contract/services/notices.ts';
import { fillDemo } from '../demo/demo.ts';
import { settings } from '../settings.ts';
import { actAs, demoPhones } from '../testing.ts';
import { steps } from './schema.ts';
import { store } from './store.ts';
import { newDatabase } from './testing.ts';
import { copyToPostgres } from './to-postgres.ts';

// Keeps the server's log out of the output of this test.
console.log = () => {};

test('institutes that move from the SQLite file to PostgreSQL find everything as it was, and new records get new ids', {
  skip: !settings.database,
}, async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvellium-'));
  const database = newDatabase();
  Object.assign(settings, { data: folder, demo: true, database: undefined });
  store.open(folder);
  await fillDemo();
  const { service } = actAs(demoPhones.asha);
  const notices = service(noticeService);
  const addNotice = async (text: string) => {
    await notices.addNotice({ title: '', text, audience: 'everybody', ids: [], names: [], files: '', website: false });
    return store.one<{ id: number }>('select max(id) id from notice')!.id;
  };
  await addNotice('Bring:\n\\N\t"C:\\new"\r\n\\.\n');
  const deleted = await addNotice('Deleted');
  store.run('delete from notice where id = ?', deleted);
  const readNotices = () => notices.notices({ direction: 'first', anchor: noAnchor });
  const noticesBefore = await readNotices();
  const tables = store.all<{ name: string }>(
    "select name from sqlite_schema where type = 'table' and name not like 'sqlite_%'",
  );
  const readRows = () => Object.fromEntries(tables.map(({ name }) => [name, store.all(`select * from ${name}`)]));
  const rowsBefore = readRows();
  store.close();

  settings.database = database;
  copyToPostgres(join(folder, 'orvellium.sqlite'), () => {});
  store.open(folder);
  assert.deepEqual(readRows(), rowsBefore);
  assert.deepEqual(await readNotices(), noticesBefore);
  assert.ok((await addNotice('New')) > deleted);
  store.close();
  rmSync(folder, { recursive: true });
});

test('a file of the version before has to be opened by this one first, because it lacks the highest ids', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvellium-'));
  const path = join(folder, 'orvellium.sqlite');
  const file = new Sqlite(path);
  file.exec('create table step(name text); create table notice(id integer primary key, text text)');
  for (const step of Object.keys(steps)) file.prepare('insert into step values (?)').run(step);
  file.close();
  assert.throws(() => copyToPostgres(path, () => {}), /^Error: Another version of the app has written/);
  rmSync(folder, { recursive: true });
});
