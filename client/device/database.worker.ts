/**
 * Owns the one local database. Jobs run in order, each in a transaction of its own. The newest window takes the
 * database over; the one before finishes its jobs and lets go.
 */
import init, { type Database, type Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { Job, Outcome, Statement } from './database.ts';

declare const self: DedicatedWorkerGlobalScope;

/** On a computer that others use too nothing is stored: each window has a database of its own. */
const isOwn = self.location.search === '?memory';
const name = isOwn ? crypto.randomUUID() : 'orvellium.database';
const windows = new BroadcastChannel(name);
let letGo = () => {};
const turn = new Promise<void>(mine => {
  void navigator.locks.request(name, () => {
    mine();
    return new Promise<void>(done => {
      letGo = done;
    });
  });
});
windows.postMessage('mine');

let sqlite: Sqlite3Static;
let database: Database | undefined;
const opening = (async () => {
  sqlite = await init();
  if (isOwn) return moveToMemory();
  await turn;
  const pool = await sqlite.installOpfsSAHPoolVfs({ name: 'orvellium' });
  // A window that was closed while the pool was made left it too small for the database and its journal.
  await pool.reserveMinimumCapacity(6);
  database = new pool.OpfsSAHPoolDb('/orvellium1.db');
  // Nobody else has it: what was read stays read from job to job.
  database.exec('pragma locking_mode = exclusive; pragma journal_mode = truncate');
  return pool;
})();
opening.catch(() => {});

/**
 * The device has no space left, so the work goes on in memory, with what could be read. It lasts as long as the window:
 * whoever stores what must not be lost learns it from the outcome.
 */
let inMemory = false;
function moveToMemory() {
  inMemory = true;
  const memory = new sqlite.oo1.DB(':memory:');
  try {
    const bytes = database && sqlite.capi.sqlite3_js_db_export(database);
    if (bytes?.length) {
      const { SQLITE_DESERIALIZE_FREEONCLOSE: frees, SQLITE_DESERIALIZE_RESIZEABLE: grows } = sqlite.capi;
      const place = sqlite.wasm.allocFromTypedArray(bytes);
      memory.checkRc(sqlite.capi.sqlite3_deserialize(memory, 'main', place, bytes.length, bytes.length, frees | grows));
    }
    database?.close();
  } catch (error) {
    console.error(error);
  }
  database = memory;
}
const isFull = (error: unknown) => /SQLITE_(FULL|IOERR|CANTOPEN)/.test(String(error)) || !database;

function run(database: Database, { sql, values = [], each }: Statement): Outcome {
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
    database?.close();
    await opening.then(
      pool => pool?.pauseVfs(),
      () => {},
    );
    letGo();
    self.postMessage({ moved: true });
  });
self.onmessage = ({ data: { id, statements } }: MessageEvent<Job>) =>
  next(async () => {
    if (moved) return;
    let at = statements[0]?.sql ?? '';
    const work = (on: Database) =>
      on.transaction(() =>
        statements.map(statement => {
          at = statement.sql;
          return run(on, statement);
        }),
      );
    try {
      let outcomes: Outcome[];
      try {
        if (!inMemory) await opening;
        outcomes = work(database!);
      } catch (error) {
        // Without SQLite itself there is no memory to go on in.
        if (inMemory || !sqlite || !isFull(error)) throw error;
        moveToMemory();
        outcomes = work(database!);
      }
      self.postMessage({ id, outcomes, unstored: inMemory });
    } catch (error) {
      self.postMessage({ id, error: error instanceof Error ? error.message : String(error), statement: at });
    }
  });
