/**
 * The deployment's one database: a file in the data folder, or the PostgreSQL server that `ORVELLIUM_DATABASE` names.
 */
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { now } from '../domain/clock.ts';
import { log } from '../log.ts';
import { settings } from '../settings.ts';
import type { Database, Value, Values } from './database.ts';
import { PostgresDatabase } from './postgres.ts';
import { steps } from './schema.ts';
import { SqliteDatabase } from './sqlite.ts';

export { isDamaged, isDiskFull, isForbidden } from './database.ts';

/*
 * Transactions that take the same lock are saved one after the other. The lock of an institute is its number, from 1
 * on. The whole deployment has a lock too, and so has each mobile number.
 */
export const deploymentLock = 0;
/**
 * Locks of mobile numbers are negative, so that none equals the lock of an institute. They have at most 15 digits,
 * because JavaScript rounds longer numbers.
 */
export const phoneLock = (phone: string) => -Number(phone.replace(/\D/g, '').slice(0, 15));

/** Each backup has an empty file with this name. So a server notices that its data folder is a restored backup. */
export const backupMark = 'from-backup';

/** Thrown when another version of the app has made or changed the database: this version doesn't know its tables. */
export class OtherVersion extends Error {}

const insertSql = (table: string, row: object) => {
  const columns = Object.keys(row);
  return `insert into ${table}(${columns.map(name => `"${name}"`).join()}) values (${columns.map(() => '?').join()})`;
};

class Store {
  #database!: Database;
  /** What to do once the running transaction is saved. Undefined while no transaction runs. */
  #tasksAfterCommit: (() => void)[] | undefined;
  get #isInTransaction() {
    return !!this.#tasksAfterCommit;
  }
  /** The records that the running transaction has added so far, as "receipt 12". */
  addedRecords: string[] = [];
  isOpen = false;

  /**
   * Opens the deployment's database and brings its tables up to date. Without a folder the database is a temporary one,
   * which ends with this process.
   */
  open(folder?: string) {
    const isTemporary = !folder;
    this.#database = settings.database
      ? new PostgresDatabase(settings.database, isTemporary)
      : new SqliteDatabase(folder);
    this.#bringUpToDate();
    if (folder) this.#skipLostIds(join(folder, backupMark));
    this.isOpen = true;
  }
  /**
   * Phones still have the records that are missing in a restored backup, and ask only for higher ids. So new records
   * must not get the ids of the missing ones. They begin with the time in tenths of a second, which is more than any id
   * so far, also when an older backup is restored later.
   */
  #skipLostIds(mark: string) {
    // Without institutes this is a new PostgreSQL database, into which the restored SQLite file is about to be copied.
    if (!existsSync(mark) || !this.one('select 1 from organisation')) return;
    this.transaction(() => this.#database.skipIds(Math.floor(now() / 100)), deploymentLock);
    rmSync(mark, { force: true });
  }
  #bringUpToDate() {
    this.transaction(() => {
      this.#database.runSchemaStep('create table if not exists step(name text primary key) without rowid');
    }, deploymentLock);
    const finishedSteps = this.all<{ name: string }>('select name from step');
    if (finishedSteps.some(({ name }) => !Object.hasOwn(steps, name))) {
      this.close();
      throw new OtherVersion(
        'Another version of the app has made or changed this database. Start that version, or bring back a backup.',
      );
    }
    for (const [name, step] of Object.entries(steps)) {
      this.transaction(() => {
        // Another server that starts at the same time may have done this step since `finishedSteps` was read.
        if (this.one('select 1 from step where name = ?', name)) return;
        this.#database.runSchemaStep(step);
        this.addWithoutId('step', { name });
      }, deploymentLock);
    }
  }
  close() {
    this.isOpen = false;
    this.#database?.close();
  }
  /** Returns all rows of a query. Its values are given one by one for "?", or as one record for names as ":branch". */
  all<Row>(sql: string, ...values: Values) {
    return this.#database.all(sql, values) as Row[];
  }
  /** Returns the first row of a query, or undefined when there is none. */
  one<Row>(sql: string, ...values: Values) {
    return this.#database.one(sql, values) as Row | undefined;
  }
  /** Runs an insert statement and returns the id of the new row. */
  insert(sql: string, ...values: Values) {
    const id = this.#database.insert(sql, values);
    const table = /\binto (\w+)/.exec(sql)?.[1];
    if (this.#isInTransaction) this.addedRecords.push(`${table} ${id}`);
    return id;
  }
  /**
   * Puts a record at the head of `addedRecords` and returns its id. `domain/replies.ts` takes the first record there
   * for the one that the call was meant to add. So this is needed when a call inserts other rows before that record, or
   * makes it by an update.
   */
  noteAdded<Id extends number | string>(table: string, id: Id) {
    if (this.#isInTransaction) this.addedRecords.unshift(`${table} ${id}`);
    return id;
  }
  /** Runs any other statement and returns how many rows it changed. */
  run(sql: string, ...values: Values) {
    return this.#database.run(sql, values);
  }
  /** Adds a row, given as `{ column: value }`, and returns its id. */
  add(table: string, row: Record<string, Value>) {
    return this.insert(insertSql(table, row), ...Object.values(row));
  }
  /** Adds a row to a table without ids, or a row whose id nobody needs. */
  addWithoutId(table: string, row: Record<string, Value>) {
    return this.run(insertSql(table, row), ...Object.values(row));
  }
  /** Adds a row unless the table has one with the same key. Returns 1 if the row was added, otherwise 0. */
  addIfMissing(table: string, row: Record<string, Value>) {
    return this.run(`${insertSql(table, row)} on conflict do nothing`, ...Object.values(row));
  }
  /**
   * Changes the columns in `changes` of one row, named by its id, or of all rows that have the values in `which`.
   * Returns how many rows matched.
   */
  change(table: string, which: number | string | Record<string, Value>, changes: Record<string, Value>) {
    const key = typeof which === 'object' ? which : { id: which };
    const assignments = Object.keys(changes).map(name => `"${name}" = ?`);
    const conditions = Object.keys(key).map(name => `"${name}" = ?`);
    return this.run(
      `update ${table} set ${assignments.join()} where ${conditions.join(' and ')}`,
      ...Object.values(changes),
      ...Object.values(key),
    );
  }
  /**
   * Changes the row that has the values in `key`, or adds it. The table needs a unique index on exactly those columns.
   */
  upsert(table: string, key: Record<string, Value>, row: Record<string, Value>) {
    const assignments = Object.keys(row).map(name => `"${name}" = excluded."${name}"`);
    const insert = insertSql(table, { ...key, ...row });
    const change = `on conflict(${Object.keys(key).join()}) do update set ${assignments.join()}`;
    return this.run(`${insert} ${change}`, ...Object.values(key), ...Object.values(row));
  }
  /**
   * Saves all of the work or nothing. The work runs again when another server was changing the same rows, so an SMS, a
   * file or anything else that can't be rolled back belongs in `afterCommit`. Transactions with the same `lock` are
   * saved one after the other, so their ids grow in that order. A transaction within another one is saved together with it.
   */
  transaction<T>(work: () => T, lock?: number): T {
    if (this.#isInTransaction) return this.#runInDatabase(work, lock);
    let tasks: (() => void)[] = [];
    let result: T;
    try {
      result = this.#runInDatabase(() => {
        // When the work runs again, what the first try has noted here is dropped.
        tasks = [];
        this.#tasksAfterCommit = tasks;
        this.addedRecords = [];
        return work();
      }, lock);
    } finally {
      this.#tasksAfterCommit = undefined;
    }
    for (const task of tasks) task();
    return result;
  }
  #runInDatabase<T>(work: () => T, lock?: number) {
    let result!: T;
    this.#database.transaction(() => {
      result = work();
    }, lock);
    return result;
  }
  /** Runs the task once the running transaction is saved, or at once when there is none. */
  afterCommit(task: () => void) {
    if (this.#tasksAfterCommit) this.#tasksAfterCommit.push(task);
    else task();
  }
  /** The columns of all tables that have a foreign key to this table. */
  referencesTo(table: string) {
    return this.#database.referencesTo(table);
  }
  /** Sends news to every server of the deployment, this one too, once the running transaction is saved. */
  broadcast(news: string) {
    this.afterCommit(() => {
      try {
        this.#database.broadcast(news);
      } catch (error) {
        log('failed', { where: 'news', error });
      }
    });
  }
  /** Calls `onNews` with everything that is broadcast, and `onMissed` when this server may have missed some of it. */
  listen(onNews: (news: string) => void, onMissed: () => void) {
    this.#database.listen(onNews, onMissed);
  }
}
export const store = new Store();

/** A value that the server makes on first use and finds again after a restart, such as the keys with which it signs. */
export function persistentValue(name: string, make: () => string): string {
  const find = () => store.one<{ value: string }>('select value from setting where name = ?', name)?.value;
  // Another server may make the value at the same time. Both then use the one that was saved first.
  if (!find()) store.addIfMissing('setting', { name, value: make() });
  return find()!;
}
