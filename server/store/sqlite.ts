/** The database as a file in the data folder, or in memory. Only one server can use such a database. */
import { chmodSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { minute, today } from '../domain/clock.ts';
import { type Database, isDiskFull, type Reference, type Values } from './database.ts';

/**
 * Without "autoincrement", SQLite gives the id of a deleted row to the next one. Phones and colleagues may still have the
 * deleted record on the screen, and would then change or delete the new one. PostgreSQL never uses an id again.
 */
const idColumn = 'id integer primary key,';
const uniqueIdColumn = 'id integer primary key autoincrement,';
/** The tables of an earlier version, which can still give an id a second time. */
export const tablesWithoutUniqueIds = (file: Sqlite.Database) =>
  file
    .prepare<[string], string>("select name from sqlite_schema where type = 'table' and instr(sql, ?)")
    .pluck()
    .all(idColumn);

export class SqliteDatabase implements Database {
  #file!: Sqlite.Database;
  #prepared = new Map<string, Sqlite.Statement>();
  #onNews = (_: string) => {};

  constructor(folder?: string) {
    if (folder) mkdirSync(folder, { recursive: true, mode: 0o700 });
    this.#open(folder ? join(folder, 'orvellium.sqlite') : ':memory:');
  }
  #open(path: string) {
    try {
      this.#openWith(path, 'normal');
    } catch (error) {
      if (!isDiskFull(error)) throw error;
      // In exclusive mode SQLite needs no index file beside the database, so people can still read with a full disk.
      this.#file.close();
      this.#openWith(path, 'exclusive');
      // In this mode no other command can open the database. So the mode has to end once there is room again: otherwise
      // no backup could be made until the server's next start.
      setTimeout(() => this.#openAgain(path), minute).unref();
    }
  }
  #openAgain(path: string) {
    if (!this.#file.open) return;
    this.#file.close();
    this.#prepared.clear();
    this.#open(path);
  }
  #openWith(path: string, locking: 'normal' | 'exclusive') {
    this.#file = new Sqlite(path);
    // SQLite creates its other files with the same permissions as the database file.
    if (path !== ':memory:') chmodSync(path, 0o600);
    this.#file.pragma(`locking_mode = ${locking}`);
    this.#file.pragma('journal_mode = wal');
    // A record has to survive a power cut once a person was told that it is saved.
    this.#file.pragma('synchronous = full');
    this.#file.pragma('foreign_keys = on');
    this.#file.function('today', today);
    // While the disk is full, nothing can be saved.
    if (locking === 'normal') this.#convertOlderTables();
  }
  /**
   * Gives the tables of older databases the `uniqueIdColumn`. Their rows stay as they are, so it is enough to change the
   * text from which SQLite reads what a table is like.
   */
  #convertOlderTables() {
    const file = this.#file;
    const tables = tablesWithoutUniqueIds(file);
    if (!tables.length) return;
    // Otherwise SQLite protects these texts.
    file.unsafeMode(true);
    file.pragma('writable_schema = on');
    file
      .transaction(() => {
        file
          .prepare("update sqlite_schema set sql = replace(sql, ?, ?) where type = 'table'")
          .run(idColumn, uniqueIdColumn);
        // SQLite keeps the highest id of each of these tables here.
        for (const table of tables)
          file.exec(`insert into sqlite_sequence(name, seq) select '${table}', coalesce(max(id), 0) from "${table}"`);
        // Other connections to this file read the texts again when this number has changed.
        file.pragma(`schema_version = ${Number(file.pragma('schema_version', { simple: true })) + 1}`);
      })
      .immediate();
    file.pragma('writable_schema = reset');
    file.unsafeMode(false);
  }
  /** Prepares a statement on its first use. */
  #statement(sql: string) {
    let statement = this.#prepared.get(sql);
    if (!statement) {
      statement = this.#file.prepare(sql);
      this.#prepared.set(sql, statement);
    }
    return statement;
  }
  all(sql: string, values: Values) {
    return this.#statement(sql).all(...values);
  }
  one(sql: string, values: Values) {
    return this.#statement(sql).get(...values);
  }
  insert(sql: string, values: Values) {
    return Number(this.#statement(sql).run(...values).lastInsertRowid);
  }
  run(sql: string, values: Values) {
    return this.#statement(sql).run(...values).changes;
  }
  runSchemaStep(step: string) {
    this.#file.exec(step.replaceAll(idColumn, uniqueIdColumn));
  }
  transaction(work: () => void, lock?: number) {
    const run = this.#file.transaction(work);
    // SQLite has only one lock, for the whole file, so the number in `lock` makes no difference. `immediate` takes the
    // lock before the work begins, so two processes that open the same new database wait for each other.
    if (lock === undefined) run();
    else run.immediate();
  }
  skipIds(last: number) {
    // SQLite adds a table to this list only with its first row.
    this.#file.exec(`
      insert into sqlite_sequence(name, seq) select name, 0 from sqlite_schema
        where type = 'table' and instr(sql, '${uniqueIdColumn}') and name not in (select name from sqlite_sequence);
      update sqlite_sequence set seq = max(seq, ${last})`);
  }
  referencesTo(table: string) {
    return this.all(
      `select master.name "table", reference."from" "column"
       from sqlite_master master, pragma_foreign_key_list(master.name) reference
       where master.type = 'table' and reference."table" = ?`,
      [table],
    ) as Reference[];
  }
  /** No other server uses this database, so only this one gets the news. */
  broadcast(news: string) {
    this.#onNews(news);
  }
  listen(onNews: (news: string) => void) {
    this.#onNews = onNews;
  }
  close() {
    this.#file.close();
  }
}
