/**
 * Reads and writes what the Activity page stores on the device, so that it can be read at once and without a
 * connection. The tables are described in `contract/tables.ts`.
 */
import { attendance, calendar, driveEntries, feedItems, fees, type Table } from '../../../contract/tables.ts';
import type { Statement, Value } from '../../device/database.ts';
import { account } from '../../frame/session.ts';
import { type OwnColumn, ownerConditionOf, prepareTables, rows, storedSection } from '../../kit/cache.ts';

// If a table can't be created, reading it finds no rows.
void prepareTables([feedItems, calendar, driveEntries, attendance, fees]).catch(() => {});

/** A table whose rows name their account, whatever other columns it has. */
type OwnTable = Table<OwnColumn>;
/** More SQL for the end of a statement, as "AND id=?" or "ORDER BY id", with its values. */
type MoreSql = { sql?: string; values?: readonly Value[] };
/** Without `columnsSql` all columns are read, under the names of `contract/tables.ts`. */
type Selection = MoreSql & { columnsSql?: string };

/** Reads the rows of the open account. */
export function ownRows<Row>(
  table: OwnTable,
  { sql = '', values = [], columnsSql = table.selectList }: Selection = {},
) {
  const ownerCondition = ownerConditionOf(table);
  return rows<Row>(
    `SELECT ${columnsSql} FROM ${table.name} WHERE ${ownerCondition.sql} ${sql}`,
    ...ownerCondition.values,
    ...values,
  );
}

/** Returns a statement that deletes rows of the open account. */
export const deleteOwn = (table: OwnTable, { sql = '', values = [] }: MoreSql = {}): Statement => {
  const ownerCondition = ownerConditionOf(table);
  return {
    sql: `DELETE FROM ${table.name} WHERE ${ownerCondition.sql} ${sql}`,
    values: [...ownerCondition.values, ...values],
  };
};
/** A new row without the columns that name its account: `insertOwn` adds them. */
type NewRow<Column extends string> = { readonly [Name in Exclude<Column, OwnColumn>]?: Value };
/**
 * Returns the statement that adds rows to the open account, or an empty list when there are no rows. All `newRows` need
 * the same fields in the same order.
 */
export function insertOwn<Column extends string>(
  { name, columns }: Table<Column | OwnColumn>,
  newRows: readonly NewRow<Column>[],
): Statement[] {
  const owner = { member: account.member, branch: account.branch, section: storedSection(), role: account.role };
  const completeRows = newRows.map(row => ({ ...row, ...owner }) as Record<Column | OwnColumn, Value>);
  if (!completeRows[0]) return [];
  const fields = Object.keys(completeRows[0]) as (Column | OwnColumn)[];
  const columnNames = fields.map(field => columns[field]).join();
  const placeholders = fields.map(() => '?').join();
  return [
    {
      sql: `INSERT INTO ${name}(${columnNames}) VALUES(${placeholders})`,
      each: completeRows.map(Object.values),
    },
  ];
}
/** Returns statements that replace the account's rows with new ones. `which` can limit the rows that are deleted. */
export const replaceOwn = <Column extends string>(
  table: Table<Column | OwnColumn>,
  newRows: readonly NewRow<Column>[],
  which?: MoreSql,
) => [deleteOwn(table, which), ...insertOwn(table, newRows)];
