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
  // The browser cleared the app's folders away, SQLite with them; this page came from the service worker's memory.
  if (!(await installed())) return location.replace('/?install');
  const parameters = { err: error.message, query: error.statement, module };
  const query = Object.entries(parameters).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  location.replace(`overr?${query.join('&')}`);
}
function handleFailure(error: DatabaseError, wrote: boolean, module: string) {
  console.error(`SQL ERROR: ${error.message}`);
  // A page wrote on while Log Out took its tables away.
  if (view.leaving) return;
  // What lies in memory needs no mending.
  if (wrote && !WEB) void openErrorPage(error, module);
  else showError('Saved data could not be read.');
}

/** How the tables of the open pages were made. */
const made = new Map<string, Statement>();
const makes = ({ sql }: Statement) => /^\s*create (table|index) if not exists/i.test(sql);
/** Tables can go while their pages stay open: Log Out or Clean Up in another window takes them. Then they are made again. */
async function runWhole(statements: readonly Statement[]) {
  try {
    const outcomes = await database.run(statements);
    for (const statement of statements) {
      if (makes(statement)) made.set(statement.sql, statement);
    }
    return outcomes;
  } catch (error) {
    if (view.leaving || !/no such table/.test((error as DatabaseError).message)) throw error;
    await database.run([...made.values()]);
    return database.run(statements);
  }
}
/** Where it always lasts as long as the window, that is no news. */
let told = WEB;
async function run(statements: readonly Statement[]) {
  const outcomes = await runWhole(statements);
  if (outcomes.unstored && !told) showError('This device could not store anything. It may have no space left.');
  told ||= !!outcomes.unstored;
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

const asValue = (value: unknown): Value =>
  value == null ? null : typeof value === 'number' ? value : typeof value === 'boolean' ? Number(value) : String(value);

async function serve({ module, code, query, obj = [], success, param = [] }: SqlJob) {
  if (code === 'url') return openBrowser(query);
  // The answer belongs to the page that asked, not to one that its frame shows later.
  const frame = document.getElementById(module) as HTMLIFrameElement | null;
  const page = frame?.contentWindow as (Window & { callQueue?: CallRecord[]; hideAppCover?: () => void }) | null;
  const answers = page?.callQueue;
  const statement: Statement = { sql: String(query) };
  if (code === 'batch') {
    const end = obj.findIndex(row => row == null);
    statement.each = (end < 0 ? obj : obj.slice(0, end)).map(row => Array.from(row as unknown[], asValue));
  } else if (code === 'select' || code === 'update') statement.values = Array.from(obj, asValue);
  else return;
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
