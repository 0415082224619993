/** Reads and writes the device's one local database, which the shell runs for all pages. */
import { roles } from '../../contract/records.ts';
import type { Table } from '../../contract/tables.ts';
import type { Outcomes, Statement, Value } from '../device/database.ts';
import { account, newestAccount } from '../frame/session.ts';
import { shell } from '../frame/shell.ts';
import { settings } from './settings.ts';

export { replaceRows } from '../device/database.ts';

/**
 * Runs statements in one transaction, after all earlier ones. On a full device, what they write lasts only until the
 * app is closed: then the outcomes are `unstored`. A page without a shell has no database, and gets no rows. The shell
 * uses the id of the page's frame to report which module a failed statement came from.
 */
export const sql = (statements: readonly Statement[]): Promise<Outcomes> =>
  shell.runSql?.(statements, settings.frame) ?? Promise.resolve(statements.map(() => ({ rows: [], count: 0 })));

/** Returns the rows of a query, or an empty list when it fails. */
export async function rows<Row>(query: string, ...values: Value[]): Promise<Row[]> {
  const [outcome] = await sql([{ sql: query, values }]).catch(() => []);
  return (outcome?.rows ?? []) as Row[];
}

/** Creates missing tables, and adds the columns that tables of earlier versions lack. Then it runs `nextStatements`. */
export async function prepareTables(tables: readonly Table[], nextStatements: readonly Statement[] = []) {
  // One outcome for each table that is created, then one with the names of each table's columns.
  const outcomes = await sql([
    ...tables.map(({ create }) => ({ sql: create })),
    ...tables.map(({ name }) => ({ sql: 'SELECT name FROM pragma_table_info(?)', values: [name] })),
  ]);
  const additions = tables.flatMap(({ name, definitions }, index) => {
    const existing = new Set(outcomes[tables.length + index]?.rows.map(column => column.name));
    // A page without a shell has no database, and so no table with columns.
    if (!existing.size) return [];
    const missingColumns = Object.entries(definitions).filter(([column]) => !existing.has(column));
    return missingColumns.map(([, definition]) => ({ sql: `ALTER TABLE ${name} ADD COLUMN ${definition}` }));
  });
  if (additions.length || nextStatements.length) await sql([...additions, ...nextStatements]);
}

/** The section or batch of the open account, as the local tables store it: without one, the text is empty. */
export const storedSection = () => newestAccount().section ?? '';
/** The columns that name the account to which a row belongs. */
export type OwnColumn = 'member' | 'branch' | 'section' | 'role';
/**
 * The SQL condition for the rows of the open account, in a table that all accounts of the device share. Rows of staff
 * are found by member and branch, rows of students by member and section.
 */
export const ownerConditionOf = ({ columns: { member, branch, section, role } }: Table<OwnColumn>) => ({
  sql: `((${member}=? and ${branch}=? and ${role}<>?) OR (${member}=? and ${section}=? and ${role}=?))`,
  values: [account.member, account.branch, roles.student, account.member, storedSection(), roles.student],
});
