/** What a page keeps on the device: tables of the one local database, which the shell runs. */
import type { Outcomes, Statement, Value } from '../device/database.ts';
import { account } from '../frame/session.ts';
import { shell } from '../frame/shell.ts';
import { settings } from './settings.ts';

export { replaceRows } from '../device/database.ts';

/**
 * Runs statements in one transaction, after everything that was asked for before. On a device without space they work
 * until the app is closed: what must outlive that looks for `unstored`.
 */
export const sql = (statements: readonly Statement[]): Promise<Outcomes> =>
  shell.runSql?.(statements, settings.frame) ?? Promise.resolve(statements.map(() => ({ rows: [], count: 0 })));

export async function rows<Row>(query: string, ...values: Value[]): Promise<Row[]> {
  const [outcome] = await sql([{ sql: query, values }]).catch(() => []);
  return (outcome?.rows ?? []) as Row[];
}

export const section = account.section ?? '';
/**
 * In tables that all accounts of a device share, the rows of the open one: by member and branch for staff, by member and
 * section for students.
 */
export const ownRowsOf = (role: 'role' | 'urole') => ({
  sql: `((ovid=? and bid=? and ${role}<>?) OR (ovid=? and secid=? and ${role}=?))`,
  values: [account.member, account.branch, 'S', account.member, section, 'S'],
});
