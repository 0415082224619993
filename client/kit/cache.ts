/** What a page keeps on the device: tables of the one local database, which the shell runs. */
import { roles } from '../../contract/records.ts';
import type { Table } from '../../contract/tables.ts';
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

/** Makes the tables that are missing, and adds the columns that those of earlier versions lack. */
export async function prepareTables(tables: readonly Table[], more: readonly Statement[] = []) {
  const found = await sql([
    ...tables.map(({ create }) => ({ sql: create })),
    ...tables.map(({ name }) => ({ sql: 'SELECT name FROM pragma_table_info(?)', values: [name] })),
  ]);
  const missing = tables.flatMap(({ name, made }, at) => {
    const known = new Set(found[tables.length + at]?.rows.map(column => column.name));
    return Object.entries(made).flatMap(([column, definition]) =>
      known.has(column) || !known.size ? [] : [{ sql: `ALTER TABLE ${name} ADD COLUMN ${definition}` }],
    );
  });
  if (missing.length || more.length) await sql([...missing, ...more]);
}

export const section = account.section ?? '';
type OwnColumn = 'member' | 'branch' | 'section' | 'role';
/**
 * In tables that all accounts of a device share, the rows of the open one: by member and branch for staff, by member and
 * section for students.
 */
export const ownRowsOf = ({ columns: { member, branch, section: place, role } }: Table<OwnColumn>) => ({
  sql: `((${member}=? and ${branch}=? and ${role}<>?) OR (${member}=? and ${place}=? and ${role}=?))`,
  values: [account.member, account.branch, roles.student, account.member, section, roles.student],
});
