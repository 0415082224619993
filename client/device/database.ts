/** The local database, as the shell sees it: jobs in, outcomes back, in the same order. */

export type Value = string | number | null;
export interface Statement {
  sql: string;
  values?: readonly Value[];
  /** Runs the statement once for each of these lists. */
  each?: readonly (readonly Value[])[];
}
export interface Outcome {
  rows: Record<string, Value>[];
  /** How many times the statement ran, for `each`. */
  count: number;
  /** Only of a statement that inserts. */
  insertId?: number;
}
/** What a job's statements gave. */
export interface Outcomes extends Array<Outcome> {
  /** The device has no space left: what was written lasts as long as the window. */
  unstored?: boolean;
}
export interface Job {
  id: number;
  statements: readonly Statement[];
}
type Reply =
  | { id: number; outcomes: Outcome[]; unstored: boolean }
  | { id: number; error: string; statement: string }
  | { moved: true };

export class DatabaseError extends Error {
  readonly statement: string;
  constructor(message: string, statement: string) {
    super(message);
    this.statement = statement;
  }
}

interface Waiting extends Job {
  done(outcomes: Outcomes): void;
  fail(error: DatabaseError): void;
}

/** `onMoved` hears when another window took the database over; jobs then wait until `open` is called again. */
export function createDatabase(worker: string, onMoved: () => void) {
  const waiting = new Map<number, Waiting>();
  let ids = 0;
  let owner: Worker | undefined;

  function open() {
    owner?.terminate();
    owner = new Worker(worker);
    owner.onmessage = ({ data }: MessageEvent<Reply>) => {
      if ('moved' in data) {
        owner?.terminate();
        owner = undefined;
        return onMoved();
      }
      const job = waiting.get(data.id);
      waiting.delete(data.id);
      if ('error' in data) job?.fail(new DatabaseError(data.error, data.statement));
      else job?.done(Object.assign(data.outcomes, { unstored: data.unstored }));
    };
    // Jobs that came while the database was elsewhere.
    for (const { id, statements } of waiting.values()) owner.postMessage({ id, statements });
  }

  return {
    open,
    /** All statements take effect, or none. */
    run: (statements: readonly Statement[]) =>
      new Promise<Outcomes>((done, fail) => {
        const job = { id: ++ids, statements };
        waiting.set(job.id, { ...job, done, fail });
        owner?.postMessage(job);
      }),
  };
}
export type LocalDatabase = ReturnType<typeof createDatabase>;

/** Replaces what a table holds, or holds for one owner, in one transaction. */
export function replaceRows(
  table: string,
  columns: readonly string[],
  rows: readonly (readonly Value[])[],
  where?: { sql: string; values: readonly Value[] },
): Statement[] {
  const marks = columns.map(() => '?').join(',');
  return [
    { sql: `DELETE FROM ${table}${where ? ` WHERE ${where.sql}` : ''}`, values: where?.values },
    { sql: `INSERT INTO ${table}(${columns.join(', ')}) VALUES(${marks})`, each: rows },
  ];
}
