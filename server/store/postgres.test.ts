import assert from 'node:assert/strict';
import { once } from 'node:events';
import { after, before, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { settings } from '../settings.ts';
import { PostgresDatabase } from './postgres.ts';
import { newDatabase } from './testing.ts';

const skip = !settings.database;
/** Two servers on the same database. */
let server: PostgresDatabase;
let otherServer: PostgresDatabase;
before(() => {
  if (skip) return;
  const address = newDatabase()!;
  [server, otherServer] = [new PostgresDatabase(address), new PostgresDatabase(address)];
  server.runSchemaStep('create table purse(id integer primary key, amount integer not null)');
  server.run('insert into purse(id, amount) values (1, 0)', []);
});
after(() => {
  server?.close();
  otherServer?.close();
});
const amount = () => (server.one('select amount from purse', []) as { amount: number }).amount;

test('a connection that the database has ended is opened again, and the listener hears that it may have missed news', {
  skip,
}, async () => {
  const events = new EventTarget();
  const next = (event: string) => once(events, event, { signal: AbortSignal.timeout(10_000) });
  const dispatch = (event: string) => events.dispatchEvent(new Event(event));
  // The listener also hears "missed" when its first connection is ready.
  const connected = next('missed');
  server.listen(dispatch, () => dispatch('missed'));
  await connected;
  const firstNews = next('first');
  const missed = next('missed');
  otherServer.broadcast('first');
  await firstNews;
  otherServer.all(
    `select pg_terminate_backend(pid) from pg_stat_activity
     where datname = current_database() and pid <> pg_backend_pid()`,
    [],
  );
  // The server needs a moment to notice that its connections have ended.
  await wait(100);
  // Reading works again at once, because each statement first opens a lost connection.
  assert.equal(amount(), 0);
  await missed;
  const secondNews = next('second');
  otherServer.broadcast('second');
  await secondNews;
});

test('institutes that save at the same time do not make each other start again', { skip }, () => {
  server.runSchemaStep('create table institute(id integer primary key, amount integer not null)');
  server.run('insert into institute(id, amount) select i, 0 from generate_series(1, 2) i', []);
  let runs = 0;
  /** Saves for one institute. `meanwhile` runs between reading and saving. */
  const add = (database: PostgresDatabase, institute: number, meanwhile = () => {}) =>
    database.transaction(() => {
      runs++;
      const [{ sum }] = database.all('select sum(amount) + 1 sum from institute', []) as [{ sum: number }];
      meanwhile();
      database.run('update institute set amount = ? where id = ?', [sum, institute]);
    }, institute);
  add(server, 1, () => add(otherServer, 2));
  // Each transaction ran once, although it had read the row that the other one changed.
  assert.equal(runs, 2);
});

test('a table that was moved here never gets lower ids than before when ids are left out', { skip }, () => {
  server.runSchemaStep('create table moved(id integer primary key, amount integer not null)');
  server.run('alter table moved alter id restart with 500', []);
  server.skipIds(10);
  assert.ok(server.insert('insert into moved(amount) values (0)', []) >= 500);
  server.skipIds(1000);
  assert.equal(server.insert('insert into moved(amount) values (0)', []), 1001);
});

test('a server goes on working after it has waited for a lock in vain', { skip }, () => {
  server.run('set lock_timeout = 50', []);
  const waitInVain = () => assert.throws(() => server.transaction(() => {}, 1), /lock timeout/);
  otherServer.transaction(waitInVain, 1);
  server.run('set lock_timeout = 0', []);
  server.transaction(() => {}, 1);
});

test('a transaction whose rows another server has changed runs again, with the new rows', { skip }, () => {
  let runs = 0;
  server.transaction(() => {
    const amountBefore = amount();
    runs++;
    if (runs === 1) otherServer.run('update purse set amount = 5', []);
    server.run('update purse set amount = ?', [amountBefore + 1]);
  });
  assert.equal(runs, 2);
  // The second run has added 1 to the other server's 5.
  assert.equal(amount(), 6);
});
