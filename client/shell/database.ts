/**
 * Runs the SQL of all pages on the local database, in the order in which they ask. The app's own modules await
 * `runSql`. Separately installed pages put jobs on `sqlQueue`, and get the answers on their own `callQueue`.
 */
import { createDatabase, type DatabaseError, type Outcomes, type Statement, type Value } from '../device/database.ts';
import { readInstalled } from '../device/installed.ts';
import { store } from '../kit/draw.ts';
import { showToast } from './chrome.ts';
import { openBrowser } from './outside.ts';
import { view } from './screens.ts';

/** Whether another window has taken the database over. */
export const databaseState = store({ isInOtherWindow: false });
const database = createDatabase(WEB ? 'database.js?memory' : 'database.js', () => {
  databaseState.isInOtherWindow = true;
});
export function openDatabase() {
  databaseState.isInOtherWindow = false;
  database.open();
}

/** Opens the page that offers to repair the database. */
async function openErrorPage(error: DatabaseError, module: string) {
  // When the browser has deleted the app's files, the error page is gone too, and the app has to be installed again.
  if (!(await readInstalled())) return location.replace('/?install');
  const parameters = { err: error.message, query: error.statement, module };
  const query = Object.entries(parameters).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  location.replace(`overr?${query.join('&')}`);
}
function handleFailure(error: DatabaseError, isWrite: boolean, module: string) {
  console.error(`SQL ERROR: ${error.message}`);
  // During a Log Out a closing page may still write to tables that are deleted already. Nobody needs these rows.
  if (view.isLoggingOut) return;
  // The web edition keeps its database in memory, where nothing can be repaired.
  if (isWrite && !WEB) void openErrorPage(error, module);
  else showToast('Saved data could not be read.');
}

/** Every `create table` and `create index` statement that has run, by its SQL. */
const creatingStatements = new Map<string, Statement>();
const isCreating = ({ sql }: Statement) => /^\s*create (table|index) if not exists/i.test(sql);
/** A Log Out or Clean Up in another window deletes the tables of this window's pages. Then they are created again. */
async function runWithTables(statements: readonly Statement[]) {
  try {
    const outcomes = await database.run(statements);
    for (const statement of statements) {
      if (isCreating(statement)) creatingStatements.set(statement.sql, statement);
    }
    return outcomes;
  } catch (error) {
    if (view.isLoggingOut || !/no such table/.test((error as DatabaseError).message)) throw error;
    await database.run([...creatingStatements.values()]);
    return database.run(statements);
  }
}
/** Whether to warn when nothing can be stored. People are warned once; the web edition never stores its database. */
let warnsWhenUnstored = !WEB;
async function run(statements: readonly Statement[]) {
  const outcomes = await runWithTables(statements);
  if (outcomes.unstored && warnsWhenUnstored) {
    warnsWhenUnstored = false;
    showToast('This device could not store anything. It may have no space left.');
  }
  return outcomes;
}

const isWriting = ({ sql }: Statement) => !/^\s*(select|pragma)\b/i.test(sql);

export async function runSql(statements: readonly Statement[], module = ''): Promise<Outcomes> {
  // Jobs that were queued before this call run before it.
  runQueuedJobs();
  try {
    return await run(statements);
  } catch (thrown) {
    handleFailure(thrown as DatabaseError, statements.some(isWriting), module);
    throw thrown;
  }
}
/** Runs statements for which nobody waits. `runSql` has already told of a failure. */
export const runInBackground = (statements: readonly Statement[]) => runSql(statements).then(undefined, () => {});

/** A job on `sqlQueue`. Separately installed pages write these fields, so their names stay. */
export interface SqlJob {
  /** The id of the frame whose page has put the job on the queue. */
  module: string;
  /** "batch" runs the statement once for each list of values in `obj`. "url" opens the address in `query`. */
  code: 'select' | 'update' | 'batch' | 'url';
  query: string;
  /** The values of the statement. */
  obj?: readonly unknown[];
  /** The page's function that gets the arguments in `param`, and the result as the last one. */
  success?: string | null;
  param?: unknown[];
}
/** Asks a page to call one of its functions: `success` is the function's name, `param` its arguments. */
export interface CallRecord {
  success: string;
  param: unknown[];
}

/** An array that calls `wake` after every `push`. */
function mailbox<T>(wake: () => void): T[] {
  const list: T[] = [];
  list.push = (...items) => {
    const length = Array.prototype.push.apply(list, items);
    wake();
    return length;
  };
  return list;
}

export const sqlQueue = mailbox<SqlJob>(() => queueMicrotask(runQueuedJobs));
function runQueuedJobs() {
  for (let job = sqlQueue.shift(); job; job = sqlQueue.shift()) void runJob(job);
}

function toSqlValue(value: unknown): Value {
  if (value == null) return null;
  if (typeof value === 'boolean') return Number(value);
  return typeof value === 'number' ? value : String(value);
}

/** The statement of a job with its values. Undefined when the job's code is unknown. */
function statementOf({ code, query, obj = [] }: SqlJob): Statement | undefined {
  const sql = String(query);
  if (code === 'select' || code === 'update') return { sql, values: Array.from(obj, toSqlValue) };
  if (code !== 'batch') return undefined;
  // A missing row ends the batch.
  const end = obj.findIndex(row => row == null);
  const rows = end < 0 ? obj : obj.slice(0, end);
  return { sql, each: rows.map(row => Array.from(row as unknown[], toSqlValue)) };
}

async function runJob(job: SqlJob) {
  const { module, code, query, success, param = [] } = job;
  if (code === 'url') return openBrowser(query);
  // The page's queue is looked up before the job runs: afterwards the frame may show another page.
  const frame = document.getElementById(module) as HTMLIFrameElement | null;
  const page = frame?.contentWindow as (Window & { callQueue?: CallRecord[]; hideAppCover?: () => void }) | null;
  const answers = page?.callQueue;
  const statement = statementOf(job);
  if (!statement) return;
  try {
    const [outcome] = await run([statement]);
    if (!success || !outcome || !answers) return;
    const { rows, count, insertId } = outcome;
    // Separately installed pages read the rows as `rows.item(0)`.
    const rowsWithItem = Object.assign(rows, { item: (index: number) => rows[index] });
    const result = { select: rowsWithItem, update: insertId, batch: count };
    param.push(result[code]);
    answers.push({ success, param });
  } catch (thrown) {
    // Separately installed pages may cover themselves until the answer comes, and here none will come.
    page?.hideAppCover?.();
    handleFailure(thrown as DatabaseError, code !== 'select', module);
  }
}
