/** The one database of the deployment: a file in the data folder, or a server that `ORVELLIUM_DATABASE` names. */
import { log } from '../log.ts';
import { settings } from '../settings.ts';
import type { Database, Value, Values } from './database.ts';
import { PostgresDatabase } from './postgres.ts';
import { steps } from './schema.ts';
import { SqliteDatabase } from './sqlite.ts';

export { isDamaged, isDiskFull, isForbidden } from './database.ts';

/*
 * Transactions with the same turn are saved one after the other. The turn of an institute is its number, and what concerns
 * the whole deployment or one mobile number has another.
 */
export const deploymentLock = 0;
/** Below those of institutes. */
export const phoneLock = (phone: string) => -Number(phone.replace(/\D/g, '').slice(0, 15));

/** The database is of a version that knows other tables. */
export class OtherVersion extends Error {}

const insertSql = (table: string, row: object) => {
  const columns = Object.keys(row);
  return `insert into ${table}(${columns.map(name => `"${name}"`)}) values (${columns.map(() => '?')})`;
};

class Store {
  #database!: Database;
  /** Tasks that wait for the end of the running transaction. */
  #waiting: (() => void)[] | undefined;
  /** The rows that the running transaction has added so far, as "receipt 12". */
  addedRecords: string[] = [];
  isOpen = false;

  /** Opens the deployment's database, or without a folder one that goes with this process, and brings it up to date. */
  open(folder?: string) {
    this.#database = settings.database ? new PostgresDatabase(settings.database, !folder) : new SqliteDatabase(folder);
    this.#bringUpToDate();
    this.isOpen = true;
  }
  #bringUpToDate() {
    this.transaction(() => {
      this.#database.runSchemaStep('create table if not exists step(name text primary key) without rowid');
    }, deploymentLock);
    const done = this.all<{ name: string }>('select name from step');
    if (done.some(({ name }) => !Object.hasOwn(steps, name))) {
      this.close();
      throw new OtherVersion(
        'Another version of the app has made or changed this database. Start that version, or bring back a backup.',
      );
    }
    for (const [name, step] of Object.entries(steps)) {
      this.transaction(() => {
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
  all<Row>(sql: string, ...values: Values) {
    return this.#database.all(sql, values) as Row[];
  }
  one<Row>(sql: string, ...values: Values) {
    return this.#database.one(sql, values) as Row | undefined;
  }
  /** Answers the id of the inserted row. */
  insert(sql: string, ...values: Values) {
    const id = this.#database.insert(sql, values);
    if (this.#waiting) this.addedRecords.push(`${/\binto (\w+)/.exec(sql)?.[1]} ${id}`);
    return id;
  }
  /** To be told by a handler what it has added, where that was no plain insert or not the first one. */
  noteAdded<Key extends number | string>(table: string, key: Key) {
    if (this.#waiting) this.addedRecords.unshift(`${table} ${key}`);
    return key;
  }
  /** Answers how many rows changed. */
  run(sql: string, ...values: Values) {
    return this.#database.run(sql, values);
  }
  /** Adds a row, named by its columns, and answers its id. */
  add(table: string, row: Record<string, Value>) {
    return this.insert(insertSql(table, row), ...Object.values(row));
  }
  /** Adds a row of a table without ids, or where nobody asks for the id. */
  addWithoutId(table: string, row: Record<string, Value>) {
    return this.run(insertSql(table, row), ...Object.values(row));
  }
  /** Adds a row, unless one with the same key is there. Answers whether it was added, as 1 or 0. */
  addIfMissing(table: string, row: Record<string, Value>) {
    return this.run(`${insertSql(table, row)} on conflict do nothing`, ...Object.values(row));
  }
  /** Gives the row with this id, or those with these values, what `row` names. Answers how many there were. */
  change(table: string, which: number | string | Record<string, Value>, row: Record<string, Value>) {
    const key = typeof which === 'object' ? which : { id: which };
    const columns = Object.keys(row).map(name => `"${name}" = ?`);
    const conditions = Object.keys(key).map(name => `"${name}" = ?`);
    return this.run(
      `update ${table} set ${columns} where ${conditions.join(' and ')}`,
      ...Object.values(row),
      ...Object.values(key),
    );
  }
  /** Changes the row that `key` names, or adds it. A unique index has to have just the columns of `key`. */
  upsert(table: string, key: Record<string, Value>, row: Record<string, Value>) {
    const columns = Object.keys(row).map(name => `"${name}" = excluded."${name}"`);
    const sql = `${insertSql(table, { ...key, ...row })} on conflict(${Object.keys(key)}) do update set ${columns}`;
    return this.run(sql, ...Object.values(key), ...Object.values(row));
  }
  /**
   * Saves all of the work or nothing. The work runs again when another server was changing the same things, so what can't be
   * taken back belongs into `afterCommit`. Within one turn ids grow in the order of saving.
   */
  transaction<T>(work: () => T, turn?: number): T {
    const isPart = !!this.#waiting;
    let result!: T;
    try {
      this.#database.transaction(() => {
        if (!isPart) {
          this.#waiting = [];
          this.addedRecords = [];
        }
        result = work();
      }, turn);
    } catch (error) {
      if (!isPart) this.#waiting = undefined;
      throw error;
    }
    if (isPart) return result;
    const waiting = this.#waiting!;
    this.#waiting = undefined;
    for (const task of waiting) task();
    return result;
  }
  /** Does something once everything is saved. */
  afterCommit(task: () => void) {
    if (this.#waiting) this.#waiting.push(task);
    else task();
  }
  /** The columns that refer to a table. */
  referencesTo(table: string) {
    return this.#database.referencesTo(table);
  }
  /** Tells every server of the deployment, once everything is saved. */
  broadcast(news: string) {
    this.afterCommit(() => {
      try {
        this.#database.broadcast(news);
      } catch (error) {
        log('failed', { where: 'news', error });
      }
    });
  }
  /** `missed` is called when this server may have missed something. */
  listen(listener: (news: string) => void, missed: () => void) {
    this.#database.listen(listener, missed);
  }
}
export const store = new Store();

/** A value that must outlive restarts, made on its first use. */
export function persistentValue(name: string, make: () => string): string {
  const find = () => store.one<{ value: string }>('select value from setting where name = ?', name)?.value;
  // Another server may make the value at the same time: the first one counts.
  if (!find()) store.addIfMissing('setting', { name, value: make() });
  return find()!;
}
