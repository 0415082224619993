import assert from 'node:assert/strict';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { after, test } from 'node:test';
import { toFileText } from '../../contract/attachments.ts';
import { orgTypes } from '../../contract/records.ts';
import { noticeService } from '../../contract/services/notices.ts';
import { fillDemo } from '../demo/demo.ts';
import { settings } from '../settings.ts';
import { steps } from '../store/schema.ts';
import { store } from '../store/store.ts';
import { newDatabase } from '../store/testing.ts';
import { actAs, demoPhones, resetClock } from '../testing.ts';
import { backUp } from './backup.ts';
import { callerOf } from './callers.ts';
import { minute, now, setClock } from './clock.ts';
import { keepFile, pathOf, prepareFileFolders, receiveFile, removeFile } from './files.ts';
import { sessionByKey } from './signin.ts';

const root = mkdtempSync(join(tmpdir(), 'orvellium-backup-'));
const copy = join(root, 'copy');
after(() => rmSync(root, { recursive: true }));
// Keeps the server's log out of the output of these tests.
console.log = () => {};
const usesPostgres = !!settings.database;
const rowCount = (table: string) => store.all(`select 1 from ${table}`).length;

test('a backup that is made while people add and delete files has every file that its database names', {
  // The test opens the copied database file, which only SQLite has.
  skip: usesPostgres,
}, async () => {
  Object.assign(settings, { data: join(root, 'data'), demo: true });
  store.open(settings.data);
  await fillDemo();
  await prepareFileFolders();
  const demoNotices = rowCount('notice');
  const demoFiles = rowCount('file');
  const { sender, service } = actAs(demoPhones.asha);
  const caller = callerOf(sessionByKey(sender.session), sender.login)!;
  const notice = { title: 'Notice', text: 'Text', audience: 'everybody', ids: [], names: [], website: false } as const;
  let areBackupsDone = false;
  let firstFile: string | undefined;
  const addNotices = async () => {
    for (let index = 0; !areBackupsDone; index++) {
      const file = await receiveFile(Readable.from([`file ${index}`]));
      const id = await keepFile(file, caller, { name: `${index}.txt`, type: 'text/plain', module: 'NOTICE' });
      const files = toFileText({ id, name: `${index}.txt`, size: 6, duration: '' });
      await service(noticeService).addNotice({ ...notice, files });
      firstFile ??= id;
      // After a while somebody deletes a file that a backup may have copied already.
      if (index === 33) removeFile(firstFile);
    }
  };
  const adding = addNotices();
  // Somebody who forgets to name the PostgreSQL database gets a copy of the old SQLite file, but doesn't lose the dump.
  const dump = join(copy, 'orvellium.dump');
  mkdirSync(copy);
  writeFileSync(dump, '');
  for (let backup = 0; backup < 3; backup++) await backUp(settings, copy);
  areBackupsDone = true;
  await adding;
  assert.ok(existsSync(dump));
  const noticeCount = rowCount('notice');
  store.close();
  // When the data disk isn't mounted, its folder is missing or empty. The backup then has to keep its files.
  mkdirSync(join(root, 'empty'));
  for (const folder of ['missing', 'empty'])
    await assert.rejects(backUp({ ...settings, data: join(root, folder) }, copy), /no files in/);

  settings.data = copy;
  store.open(settings.data);
  assert.deepEqual(store.one('pragma integrity_check'), { integrity_check: 'ok' });
  // The copy also has notices and files that people added while the backups were made.
  const files = store.all<{ id: string }>('select id from file');
  assert.ok(files.length > demoFiles && files.every(({ id }) => existsSync(pathOf(id))));
  const copiedCount = rowCount('notice');
  assert.ok(copiedCount > demoNotices && copiedCount <= noticeCount);
  // A server that runs on the backup answers calls.
  await actAs(demoPhones.asha).service(noticeService).count();
  store.close();
});

test('a backup has a dump of the PostgreSQL database that the settings name, and no older SQLite file', {
  skip: !usesPostgres,
}, async () => {
  const backup = join(root, 'dump');
  mkdirSync(backup);
  writeFileSync(join(backup, 'orvellium.sqlite'), 'from before the move to PostgreSQL');
  await backUp({ ...settings, data: root }, backup);
  assert.deepEqual(
    readdirSync(backup).filter(name => name.startsWith('orvellium')),
    ['orvellium.dump'],
  );
});

test('no record gets the id of one that is missing in a restored backup, because phones may still have it', async () => {
  const { data, database } = settings;
  Object.assign(settings, { data: root, database: newDatabase() });
  const [restored, restoredLater] = ['restored', 'restored later'].map(name => join(root, name)) as [string, string];
  const addSchool = (folder: string) => {
    store.open(folder);
    const id = store.add('organisation', { name: 'School', type: orgTypes.school });
    store.close();
    return id;
  };
  addSchool(settings.data);
  await backUp(settings, restored);
  cpSync(restored, restoredLater, { recursive: true });
  const missing = addSchool(settings.data);
  const next = addSchool(restored);
  // On PostgreSQL this database still has the missing school, so the next id would be higher by 1 in any case.
  assert.ok(next > missing + 1);
  // Later starts leave out no more ids.
  assert.equal(addSchool(restored), next + 1);
  // Phones also have the records that were added after a restore, when the same backup is restored once more.
  setClock(now() + minute);
  assert.ok(addSchool(restoredLater) > next + 2);
  resetClock();
  Object.assign(settings, { data, database });
});

test('a database of an earlier version gets the new columns, and one of a later version is refused', {
  skip: usesPostgres,
}, () => {
  const folder = join(root, 'versions');
  store.open(folder);
  store.add('organisation', { id: 1, name: 'Old School', type: orgTypes.school });
  store.close();
  steps.mottos = "alter table organisation add column motto text not null default 'Learn'";
  for (const _ of ['update', 'start again']) {
    store.open(folder);
    assert.deepEqual(store.one('select name, motto from organisation'), { name: 'Old School', motto: 'Learn' });
    store.close();
  }
  delete steps.mottos;
  assert.throws(() => store.open(folder), /Another version/);
});
