/** The database as a file in the data folder, or in memory: for a server that is alone. */
import { chmodSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { today } from '../domain/clock.ts';
import { type Database, isDiskFull, type Reference, type Values } from './database.ts';

export class SqliteDatabase implements Database {
  #file!: Sqlite.Database;
  #prepared = new Map<string, Sqlite.Statement>();
  #listener = (_: string) => {};

  constructor(folder?: string) {
    if (folder) mkdirSync(folder, { recursive: true, mode: 0o700 });
    const path = folder ? join(folder, 'orvellium.sqlite') : ':memory:';
    try {
      this.#open(path);
    } catch (error) {
      if (!isDiskFull(error)) throw error;
      // Without sharing, SQLite needs no index file beside the database: people can read although the disk is full.
      this.#file.close();
      this.#open(path, 'exclusive');
    }
  }
  #open(path: string, locking = 'normal') {
    this.#file = new Sqlite(path);
    // SQLite gives the files that it makes beside the database the same rights.
    if (path !== ':memory:') chmodSync(path, 0o600);
    this.#file.pragma(`locking_mode = ${locking}`);
    this.#file.pragma('journal_mode = wal');
    // What was acknowledged outlives a power cut.
    this.#file.pragma('synchronous = full');
    this.#file.pragma('foreign_keys = on');
    this.#file.function('today', today);
  }
  /** Each statement is prepared once. */
  #statement(sql: string) {
    let found = this.#prepared.get(sql);
    if (!found) {
      found = this.#file.prepare(sql);
      this.#prepared.set(sql, found);
    }
    return found;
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
    this.#file.exec(step);
  }
  transaction(work: () => void, turn?: number) {
    const run = this.#file.transaction(work);
    // With a turn the file is locked from the start: two servers that start on one folder wait for each other.
    if (turn === undefined) run();
    else run.immediate();
  }
  referencesTo(table: string) {
    return this.all(
      `select t.name, f."from" "column" from sqlite_master t, pragma_foreign_key_list(t.name) f
       where t.type = 'table' and f."table" = ?`,
      [table],
    ) as Reference[];
  }
  broadcast(news: string) {
    this.#listener(news);
  }
  listen(listener: (news: string) => void) {
    this.#listener = listener;
  }
  close() {
    this.#file.close();
  }
}
