/**
 * Runs SQL on the device's local database. Jobs run one after the other, each in a transaction of its own. Only one
 * window at a time has the database: the newest takes it over, as soon as the window before has finished its jobs.
 */
import init, { type Database, type Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { Job, Outcome, Statement } from './database.ts';

declare const self: DedicatedWorkerGlobalScope;

/** In the web edition each window has a database in memory, because other people use the computer too. */
const isMemoryOnly = self.location.search === '?memory';
/** The name of the lock on the database, and of the channel on which a window asks for it. */
const databaseName = isMemoryOnly ? crypto.randomUUID() : 'orvellium.database';
const otherWindows = new BroadcastChannel(databaseName);
/** Releases the lock, so that another window can open the database. */
let release = () => {};
const lockGranted = new Promise<void>(granted => {
  void navigator.locks.request(databaseName, () => {
    granted();
    return new Promise<void>(done => {
      release = done;
    });
  });
});
// Asks the window that has the database to release it.
otherWindows.postMessage('mine');

let sqlite: Sqlite3Static;
let database: Database | undefined;
const opening = (async () => {
  sqlite = await init();
  if (isMemoryOnly) return moveToMemory();
  await lockGranted;
  const pool = await sqlite.installOpfsSAHPoolVfs({ name: 'orvellium' });
  // A new pool has six files, for the database and its journal. If the window was closed while they were created, some
  // are missing.
  await pool.reserveMinimumCapacity(6);
  database = new pool.OpfsSAHPoolDb('/orvellium1.db');
  // No other window uses the database, so SQLite can keep its cache from job to job.
  database.exec('pragma locking_mode = exclusive; pragma journal_mode = truncate');
  return pool;
})();
// A failure is handled by the first job, which awaits `opening` too.
opening.catch(() => {});

let hasMovedToMemory = false;
/**
 * Goes on with a copy of the database in memory when the device has no space left. The copy is lost when the window
 * closes, which callers learn from `unstored`. Without a database the copy is empty.
 */
function moveToMemory() {
  hasMovedToMemory = true;
  const memory = new sqlite.oo1.DB(':memory:');
  try {
    const bytes = database && sqlite.capi.sqlite3_js_db_export(database);
    if (bytes?.length) {
      const { SQLITE_DESERIALIZE_FREEONCLOSE: frees, SQLITE_DESERIALIZE_RESIZEABLE: grows } = sqlite.capi;
      const copy = sqlite.wasm.allocFromTypedArray(bytes);
      memory.checkRc(sqlite.capi.sqlite3_deserialize(memory, 'main', copy, bytes.length, bytes.length, frees | grows));
    }
    database?.close();
  } catch (error) {
    console.error(error);
  }
  database = memory;
}
/** Whether the device seems to have no space left, also when the database could not be opened at all. */
const isFull = (error: unknown) => /SQLITE_(FULL|IOERR|CANTOPEN)/.test(String(error)) || !database;

/** Does work on the database, or on its copy in memory when the device has no space left. */
async function withDatabase<T>(work: (database: Database) => T) {
  try {
    if (!hasMovedToMemory) await opening;
    return work(database!);
  } catch (error) {
    // When SQLite itself has not loaded, there can be no database in memory either.
    if (hasMovedToMemory || !sqlite || !isFull(error)) throw error;
    moveToMemory();
    return work(database!);
  }
}

/** Runs a statement once for each of these lists of values. */
function runForEach(database: Database, sql: string, lists: NonNullable<Statement['each']>): Outcome {
  const statement = database.prepare(sql);
  try {
    for (const values of lists) {
      if (values.length) statement.bind(values as never);
      statement.step();
      statement.reset();
    }
  } finally {
    statement.finalize();
  }
  return { rows: [], count: lists.length };
}
function run(database: Database, { sql, values = [], each }: Statement): Outcome {
  if (each) return runForEach(database, sql, each);
  const rows = database.exec({
    sql,
    bind: values.length ? (values as never) : undefined,
    rowMode: 'object',
    returnValue: 'resultRows',
  }) as Outcome['rows'];
  const isInsert = /^\s*(insert|replace)\b/i.test(sql);
  // Nobody needs the number of rows that an update or a deletion has changed.
  if (!isInsert) return { rows, count: 0 };
  return { rows, count: 1, insertId: Number(database.selectValue('select last_insert_rowid()')) };
}

let lastWork: Promise<unknown> = opening.catch(() => {});
/** Runs work when all earlier work has ended, also if that has failed. */
const enqueue = (work: () => void | Promise<void>) => {
  lastWork = lastWork.then(work, work);
};

/**
 * Another window has taken the database over. Later jobs get no answer: the page sends them again when it gets the
 * database back.
 */
let isTakenOver = false;
otherWindows.onmessage = () =>
  enqueue(async () => {
    isTakenOver = true;
    otherWindows.close();
    database?.close();
    await opening.then(
      pool => pool?.pauseVfs(),
      () => {},
    );
    release();
    self.postMessage({ moved: true });
  });
self.onmessage = ({ data: { id, statements } }: MessageEvent<Job>) =>
  enqueue(async () => {
    if (isTakenOver) return;
    /** The statement that an error is about. */
    let currentSql = statements[0]?.sql ?? '';
    const runAll = (database: Database) =>
      database.transaction(() =>
        statements.map(statement => {
          currentSql = statement.sql;
          return run(database, statement);
        }),
      );
    try {
      const outcomes = await withDatabase(runAll);
      self.postMessage({ id, outcomes, unstored: hasMovedToMemory });
    } catch (error) {
      self.postMessage({ id, error: error instanceof Error ? error.message : String(error), statement: currentSql });
    }
  });
