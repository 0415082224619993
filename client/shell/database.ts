/**
 * The shell alone holds the local database. Frames put jobs on `sqlQueue` and get their answers on their own
 * `callQueue`; our own modules call `runSql` and await it. Both run in the order in which they were asked for.
 */
import { createDatabase, type DatabaseError, type Outcomes, type Statement, type Value } from '../device/database.ts';
import { installed } from '../device/installed.ts';
import { store } from '../kit/draw.ts';
import { showError } from './chrome.ts';
import { openBrowser } from './outside.ts';
import { view } from './screens.ts';

/** True while another window has the database: this one waits under a cover. */
export const ownership = store({ elsewhere: false });
const database = createDatabase(WEB ? 'database.js?memory' : 'database.js', () => {
  ownership.elsewhere = true;
});
export function openDatabase() {
  ownership.elsewhere = false;
  database.open();
}

/** A write that fails leaves the app for the page that mends the database. */
async function openErrorPage(error: DatabaseError, module: string) {
  // The browser has cleared the app's folders away, the database with them. There is no error page to open either: this
  // one came from the service worker's memory.
  if (!(await installed())) return location.replace('/?install');
  const parameters = { err: error.message, query: error.statement, module };
  const query = Object.entries(parameters).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  location.replace(`overr?${query.join('&')}`);
}
function handleFailure(error: DatabaseError, wrote: boolean, module: string) {
  console.error(`SQL ERROR: ${error.message}`);
  // Log Out has taken the tables away, and a page that is being closed wrote once more.
  if (view.leaving) return;
  // The web edition's database lies in memory: there is nothing to mend.
  if (wrote && !WEB) void openErrorPage(error, module);
  else showError('Saved data could not be read.');
}

/** The statements that made the tables of the open pages, by their text. */
const creatingStatements = new Map<string, Statement>();
const createsTable = ({ sql }: Statement) => /^\s*create (table|index) if not exists/i.test(sql);
/** Log Out or Clean Up in another window takes the tables of pages that are open here: then they are made again. */
async function runWithTables(statements: readonly Statement[]) {
  try {
    const outcomes = await database.run(statements);
    for (const statement of statements) {
      if (createsTable(statement)) creatingStatements.set(statement.sql, statement);
    }
    return outcomes;
  } catch (error) {
    if (view.leaving || !/no such table/.test((error as DatabaseError).message)) throw error;
    await database.run([...creatingStatements.values()]);
    return database.run(statements);
  }
}
/** Whether the person knows that nothing outlives this window. In the web edition that is always so, and no news. */
let isToldUnstored = WEB;
async function run(statements: readonly Statement[]) {
  const outcomes = await runWithTables(statements);
  if (outcomes.unstored && !isToldUnstored)
    showError('This device could not store anything. It may have no space left.');
  isToldUnstored ||= !!outcomes.unstored;
  return outcomes;
}

const writes = ({ sql }: Statement) => !/^\s*(select|pragma)\b/i.test(sql);

export async function runSql(statements: readonly Statement[], module = ''): Promise<Outcomes> {
  drain();
  try {
    return await run(statements);
  } catch (thrown) {
    handleFailure(thrown as DatabaseError, statements.some(writes), module);
    throw thrown;
  }
}
/** For the shell's own tables, which nobody waits for. */
export const runOwn = (statements: readonly Statement[]) => runSql(statements).then(undefined, () => {});

/** A job as frames write it. */
export interface SqlJob {
  module: string;
  code: 'select' | 'update' | 'batch' | 'url';
  query: string;
  obj?: readonly unknown[];
  success?: string | null;
  param?: unknown[];
}
export interface CallRecord {
  success: string;
  param: unknown[];
}

/** A list whose reader is woken by `push`. */
export function mailbox<T>(wake: () => void): T[] {
  const list: T[] = [];
  list.push = (...items) => {
    const length = Array.prototype.push.apply(list, items);
    wake();
    return length;
  };
  return list;
}

export const sqlQueue = mailbox<SqlJob>(() => queueMicrotask(drain));
function drain() {
  for (let job = sqlQueue.shift(); job; job = sqlQueue.shift()) void serve(job);
}

function asValue(value: unknown): Value {
  if (value == null) return null;
  if (typeof value === 'boolean') return Number(value);
  return typeof value === 'number' ? value : String(value);
}

/** The statement of a job, with the values for its places; nothing when its code is none that we know. */
function statementOf({ code, query, obj = [] }: SqlJob): Statement | undefined {
  const sql = String(query);
  if (code === 'select' || code === 'update') return { sql, values: Array.from(obj, asValue) };
  if (code !== 'batch') return undefined;
  // The rows of a batch end at the first that is missing.
  const end = obj.findIndex(row => row == null);
  const rows = end < 0 ? obj : obj.slice(0, end);
  return { sql, each: rows.map(row => Array.from(row as unknown[], asValue)) };
}

async function serve(job: SqlJob) {
  const { module, code, query, success, param = [] } = job;
  if (code === 'url') return openBrowser(query);
  // The answer belongs to the page that asked, not to one that its frame shows later.
  const frame = document.getElementById(module) as HTMLIFrameElement | null;
  const page = frame?.contentWindow as (Window & { callQueue?: CallRecord[]; hideAppCover?: () => void }) | null;
  const answers = page?.callQueue;
  const statement = statementOf(job);
  if (!statement) return;
  try {
    const [outcome] = await run([statement]);
    if (!success || !outcome || !answers) return;
    const { rows, count, insertId } = outcome;
    const result = { select: Object.assign(rows, { item: (at: number) => rows[at] }), update: insertId, batch: count };
    param.push(result[code]);
    answers.push({ success, param });
  } catch (thrown) {
    page?.hideAppCover?.();
    handleFailure(thrown as DatabaseError, code !== 'select', module);
  }
}
