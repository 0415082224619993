/** What the store needs from a database engine. The app's statements are the same for SQLite and PostgreSQL. */

export type Value = string | number | bigint | null | undefined | Uint8Array;
/** The values of a statement: one for each "?", or a single record for names as ":branch". */
export type Values = Value[] | [Record<string, Value>];

/** A column with a foreign key. */
export interface Reference {
  table: string;
  column: string;
}

export interface Database {
  all(sql: string, values: Values): unknown[];
  one(sql: string, values: Values): unknown;
  /** Runs an insert statement and returns the id of the new row. */
  insert(sql: string, values: Values): number;
  /** Runs any other statement and returns how many rows it changed. */
  run(sql: string, values: Values): number;
  /** Runs the statements of one of the steps in `schema.ts`. */
  runSchemaStep(step: string): void;
  /**
   * Saves all of the work or nothing. The work may run more than once, until no other transaction has interfered with
   * it. Transactions with the same `lock` are saved one after the other.
   */
  transaction(work: () => void, lock?: number): void;
  /** Lets all tables continue with higher ids than this one. */
  skipIds(last: number): void;
  /** The columns of all tables that have a foreign key to this table. */
  referencesTo(table: string): Reference[];
  /** Sends news to all servers that share the database, this one too. */
  broadcast(news: string): void;
  /** Calls `onNews` with everything that is broadcast, and `onMissed` when some of it may not have arrived. */
  listen(onNews: (news: string) => void, onMissed: () => void): void;
  close(): void;
}

const codeOf = (error: unknown) => (error as { code?: string } | undefined)?.code ?? '';
/** Whether the operating system's user may not open the database, as when another user has started the server first. */
export const isForbidden = (error: unknown) => ['SQLITE_CANTOPEN', 'SQLITE_READONLY'].includes(codeOf(error));
/** Whether the database file is damaged. */
export const isDamaged = (error: unknown) => /^SQLITE_(CORRUPT|NOTADB)/.test(codeOf(error));
/** Whether an error of SQLite, the operating system or PostgreSQL means that the disk is full. */
export const isDiskFull = (error: unknown) =>
  ['SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE', 'ENOSPC', 'EDQUOT', '53100'].includes(codeOf(error));
