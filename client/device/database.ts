/** Sends SQL to the worker that owns the local database (`database.worker.ts`), and returns its outcomes. */

export type Value = string | number | null;
export interface Statement {
  sql: string;
  values?: readonly Value[];
  /** Runs the statement once for each of these lists of values. */
  each?: readonly (readonly Value[])[];
}
export interface Outcome {
  rows: Record<string, Value>[];
  /** How often a statement with `each` has run. Without `each` it is 1 after an insert, and 0 after anything else. */
  count: number;
  /** The id of the last row that the statement has inserted. */
  insertId?: number;
}
/** An outcome for each statement of a job. */
export interface Outcomes extends Array<Outcome> {
  /** True while the database is only in memory, so that everything is lost when the window closes. */
  unstored?: boolean;
}
/** Statements that take effect together or not at all. */
export interface Job {
  id: number;
  statements: readonly Statement[];
}
/** The worker's messages. `moved` says that another window has taken the database over. */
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

interface WaitingJob extends Job {
  done(outcomes: Outcomes): void;
  fail(error: DatabaseError): void;
}

/**
 * Connects with the database through a worker, whose script is at `scriptAddress`. `onMoved` is called when another
 * window takes the database over: jobs then wait until `open` is called again.
 */
export function createDatabase(scriptAddress: string, onMoved: () => void) {
  const waiting = new Map<number, WaitingJob>();
  let lastId = 0;
  let worker: Worker | undefined;

  function open() {
    worker?.terminate();
    worker = new Worker(scriptAddress);
    worker.onmessage = ({ data }: MessageEvent<Reply>) => {
      if ('moved' in data) {
        worker?.terminate();
        worker = undefined;
        return onMoved();
      }
      const job = waiting.get(data.id);
      waiting.delete(data.id);
      if ('error' in data) job?.fail(new DatabaseError(data.error, data.statement));
      else job?.done(Object.assign(data.outcomes, { unstored: data.unstored }));
    };
    // These jobs have no answer yet. None of them runs twice: a worker gives the database up only after it has answered
    // all jobs that it has run.
    for (const { id, statements } of waiting.values()) worker.postMessage({ id, statements });
  }

  return {
    open,
    run: (statements: readonly Statement[]) =>
      new Promise<Outcomes>((done, fail) => {
        const job = { id: ++lastId, statements };
        waiting.set(job.id, { ...job, done, fail });
        worker?.postMessage(job);
      }),
  };
}

/** Statements that replace all rows of a table, or those that match `where`. Run them in one job. */
export function replaceRows(
  table: string,
  columns: readonly string[],
  rows: readonly (readonly Value[])[],
  where?: { sql: string; values: readonly Value[] },
): Statement[] {
  const placeholders = columns.map(() => '?').join(',');
  return [
    { sql: `DELETE FROM ${table}${where ? ` WHERE ${where.sql}` : ''}`, values: where?.values },
    { sql: `INSERT INTO ${table}(${columns.join(', ')}) VALUES(${placeholders})`, each: rows },
  ];
}
