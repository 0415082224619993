/**
 * Owns the one local database. Jobs run in order, each in a transaction of its own. The newest window takes the
 * database over; the one before finishes its jobs and lets go.
 */
import init, { type Database } from '@sqlite.org/sqlite-wasm';
import type { Job, Outcome, Statement } from './database.ts';

declare const self: DedicatedWorkerGlobalScope;

const windows = new BroadcastChannel('orvellium.database');
let letGo = () => {};
const turn = new Promise<void>(mine => {
  void navigator.locks.request('orvellium.database', () => {
    mine();
    return new Promise<void>(done => {
      letGo = done;
    });
  });
});
windows.postMessage('mine');

let database: Database;
const opening = (async () => {
  const sqlite = await init();
  await turn;
  const pool = await sqlite.installOpfsSAHPoolVfs({ name: 'orvellium' });
  // A window that was closed while the pool was made left it too small for the database and its journal.
  await pool.reserveMinimumCapacity(6);
  database = new pool.OpfsSAHPoolDb('/orvellium1.db');
  database.exec('pragma journal_mode = truncate');
  return pool;
})();
opening.catch(() => {});

function run({ sql, values = [], each }: Statement): Outcome {
  if (each) {
    const statement = database.prepare(sql);
    try {
      for (const row of each) {
        if (row.length) statement.bind(row as never);
        statement.step();
        statement.reset();
      }
    } finally {
      statement.finalize();
    }
    return { rows: [], count: each.length };
  }
  const rows = database.exec({
    sql,
    bind: values.length ? (values as never) : undefined,
    rowMode: 'object',
    returnValue: 'resultRows',
  }) as Outcome['rows'];
  if (!/^\s*(insert|replace)\b/i.test(sql)) return { rows, count: 0 };
  return { rows, count: 1, insertId: Number(database.selectValue('select last_insert_rowid()')) };
}

/** One job after the other, also after one that failed. */
let last: Promise<unknown> = opening.catch(() => {});
const next = (work: () => void | Promise<void>) => {
  last = last.then(work, work);
};

/** Jobs that come after this are left unanswered: the window keeps them until it owns the database again. */
let moved = false;
windows.onmessage = () =>
  next(async () => {
    moved = true;
    windows.close();
    database.close();
    (await opening).pauseVfs();
    letGo();
    self.postMessage({ moved: true });
  });
self.onmessage = ({ data: { id, statements } }: MessageEvent<Job>) =>
  next(async () => {
    if (moved) return;
    let at = statements[0]?.sql ?? '';
    try {
      await opening;
      const outcomes = database.transaction(() =>
        statements.map(statement => {
          at = statement.sql;
          return run(statement);
        }),
      );
      self.postMessage({ id, outcomes });
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      const unstored = !database || /SQLITE_(FULL|IOERR|CANTOPEN)/.test(message);
      self.postMessage({ id, error: message, statement: at, unstored });
    }
  });
