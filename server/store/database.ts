/** What the store asks of a database engine. Statements are written once, for all of them. */

export type Value = string | number | bigint | null | undefined | Uint8Array;
export type Values = Value[] | [Record<string, Value>];

/** A column that refers to a table. */
export interface Reference {
  name: string;
  column: string;
}

export interface Database {
  all(sql: string, values: Values): unknown[];
  one(sql: string, values: Values): unknown;
  /** Answers the id of the inserted row. */
  insert(sql: string, values: Values): number;
  /** Answers how many rows changed. */
  run(sql: string, values: Values): number;
  /** Runs the statements of a step of the schema. */
  runSchemaStep(step: string): void;
  /**
   * Saves all of the work or nothing, as if nobody else were there: for that the work may run more than once. Transactions
   * with the same turn are saved one after the other.
   */
  transaction(work: () => void, turn?: number): void;
  referencesTo(table: string): Reference[];
  /** Tells all servers that share the database, this one too. */
  broadcast(news: string): void;
  /** From now on `listener` hears what is told, and `missed` is called when some of it may not have arrived. */
  listen(listener: (news: string) => void, missed: () => void): void;
  close(): void;
}

/** Whether this user may not open the data, as after a command that somebody else has run. */
export const isForbidden = (error: unknown) =>
  ['SQLITE_CANTOPEN', 'SQLITE_READONLY'].includes((error as { code?: string } | undefined)?.code ?? '');
/** Whether the file is no database any more. */
export const isDamaged = (error: unknown) =>
  /^SQLITE_(CORRUPT|NOTADB)/.test((error as { code?: string } | undefined)?.code ?? '');
/** Whether something failed because the disk has no room left. */
export const isDiskFull = (error: unknown) =>
  ['SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE', 'ENOSPC', 'EDQUOT', '53100'].includes(
    (error as { code?: string } | undefined)?.code ?? '',
  );
