import assert from 'node:assert/strict';
import { once } from 'node:events';
import { after, before, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { settings } from '../settings.ts';
import { PostgresDatabase } from './postgres.ts';
import { newDatabase } from './testing.ts';

const skip = !settings.database;
/** Two servers on the same database. */
let one: PostgresDatabase;
let other: PostgresDatabase;
before(() => {
  if (skip) return;
  const address = newDatabase()!;
  [one, other] = [new PostgresDatabase(address), new PostgresDatabase(address)];
  one.runSchemaStep('create table purse(id integer primary key, amount integer not null)');
  one.run('insert into purse(id, amount) values (1, 0)', []);
});
after(() => {
  one?.close();
  other?.close();
});
const amount = () => (one.one('select amount from purse', []) as { amount: number }).amount;

test('a connection that the database has ended is opened again, and the listener hears that it may have missed news', {
  skip,
}, async () => {
  const events = new EventTarget();
  const next = (event: string) => once(events, event, { signal: AbortSignal.timeout(10_000) });
  const dispatch = (event: string) => events.dispatchEvent(new Event(event));
  const isListening = next('missed');
  one.listen(dispatch, () => dispatch('missed'));
  await isListening;
  const firstNews = next('first');
  const missed = next('missed');
  other.broadcast('first');
  await firstNews;
  other.all(
    'select pg_terminate_backend(pid) from pg_stat_activity where datname = current_database() and pid <> pg_backend_pid()',
    [],
  );
  await wait(100);
  assert.equal(amount(), 0);
  await missed;
  const secondNews = next('second');
  other.broadcast('second');
  await secondNews;
});

test('institutes that save at the same time do not make each other start again', { skip }, () => {
  one.runSchemaStep('create table school(id integer primary key, amount integer not null)');
  one.run('insert into school(id, amount) select i, 0 from generate_series(1, 2) i', []);
  let runs = 0;
  const add = (database: PostgresDatabase, school: number, meanwhile = () => {}) =>
    database.transaction(() => {
      runs++;
      const [{ sum }] = database.all('select sum(amount) + 1 sum from school', []) as [{ sum: number }];
      meanwhile();
      database.run('update school set amount = ? where id = ?', [sum, school]);
    }, school);
  add(one, 1, () => add(other, 2));
  assert.equal(runs, 2);
});

test('a transaction whose rows another server has changed runs again, with the new rows', { skip }, () => {
  let runs = 0;
  one.transaction(() => {
    const before = amount();
    if (!runs++) other.run('update purse set amount = 5', []);
    one.run('update purse set amount = ?', [before + 1]);
  });
  assert.deepEqual([runs, amount()], [2, 6]);
});
