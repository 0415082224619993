/** The one database of the server. Statements are prepared once and kept. */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { today } from '../domain/clock.ts';
import { counted, steps } from './schema.ts';

type Value = string | number | bigint | null | undefined | Uint8Array;
type Values = Value[] | [Record<string, Value>];

class Store {
  #database!: Database.Database;
  #prepared = new Map<string, Database.Statement>();

  /** Opens the data folder's database, or one in memory, and brings it up to date. */
  open(folder?: string) {
    if (folder) mkdirSync(folder, { recursive: true });
    const path = folder ? join(folder, 'orvellium.sqlite') : ':memory:';
    try {
      this.#connect(path);
    } catch (error) {
      if (!isDiskFull(error)) throw error;
      // Alone with its database the server needs no index beside it: people can read although the disk is full.
      this.#database.close();
      this.#connect(path, 'exclusive');
    }
  }
  #connect(path: string, locking = 'normal') {
    this.#database = new Database(path);
    this.#prepared.clear();
    this.#database.pragma(`locking_mode = ${locking}`);
    this.#database.pragma('journal_mode = wal');
    this.#database.pragma('synchronous = normal');
    this.#database.pragma('foreign_keys = on');
    this.#database.function('today', today);
    this.#bringUpToDate();
  }
  #bringUpToDate() {
    const version = this.#database.pragma('user_version', { simple: true }) as number;
    this.#database.exec('create table if not exists step(name text primary key) without rowid');
    const names = Object.keys(steps) as (keyof typeof steps)[];
    const done = new Set(this.all<{ name: string }>('select name from step').map(({ name }) => name));
    const before = counted[version];
    for (const [index, name] of names.entries())
      if (!done.has(name))
        this.transaction(() => {
          if (index >= before!) this.#database.exec(steps[name]);
          this.run('insert into step(name) values (?)', name);
        });
    if (version) this.#database.pragma('user_version = 0');
  }
  close() {
    this.#database.close();
  }
  #statement(sql: string) {
    let found = this.#prepared.get(sql);
    if (!found) {
      found = this.#database.prepare(sql);
      this.#prepared.set(sql, found);
    }
    return found;
  }
  all<Row>(sql: string, ...values: Values) {
    return this.#statement(sql).all(...values) as Row[];
  }
  one<Row>(sql: string, ...values: Values) {
    return this.#statement(sql).get(...values) as Row | undefined;
  }
  /** Answers the id of the inserted row. */
  insert(sql: string, ...values: Values) {
    return Number(this.#statement(sql).run(...values).lastInsertRowid);
  }
  /** Answers how many rows changed. */
  run(sql: string, ...values: Values) {
    return this.#statement(sql).run(...values).changes;
  }
  transaction<T>(work: () => T): T {
    return this.#database.transaction(work)();
  }
}
export const store = new Store();

/** Whether something failed because the disk has no room left. */
export const isDiskFull = (error: unknown) =>
  ['SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE', 'ENOSPC', 'EDQUOT'].includes(
    (error as { code?: string } | undefined)?.code ?? '',
  );

/** A value that must outlive restarts, made on its first use. */
export function kept(name: string, make: () => string): string {
  const found = store.one<{ value: string }>('select value from setting where name = ?', name);
  if (found) return found.value;
  const value = make();
  store.run('insert into setting(name, value) values (?, ?)', name, value);
  return value;
}
