/**
 * What the Activity page keeps on the device, so that it can be read at once and without a connection: `contract/tables.ts`
 * has the tables.
 */
import { attendance, calendar, driveEntries, feedItems, fees, type Table } from '../../../contract/tables.ts';
import type { Statement, Value } from '../../device/database.ts';
import { account } from '../../frame/session.ts';
import { ownRowsOf, prepareTables, rows, section } from '../../kit/cache.ts';

void prepareTables([feedItems, calendar, driveEntries, attendance, fees]).catch(() => {});

type OwnColumn = 'member' | 'branch' | 'section' | 'role';
type OwnTable<C extends string = never> = Table<C | OwnColumn>;
type MoreSql = { sql?: string; values?: readonly Value[] };

/** The rows of the open account, with the names that we have for their columns. */
export function ownRows<Row>(table: OwnTable, { sql = '', values = [] }: MoreSql = {}, columnsSql = table.all) {
  const ownerSql = ownRowsOf(table);
  return rows<Row>(
    `SELECT ${columnsSql} FROM ${table.name} WHERE ${ownerSql.sql} ${sql}`,
    ...ownerSql.values,
    ...values,
  );
}

export const deleteOwn = (table: OwnTable, { sql = '', values = [] }: MoreSql = {}): Statement => {
  const ownerSql = ownRowsOf(table);
  return { sql: `DELETE FROM ${table.name} WHERE ${ownerSql.sql} ${sql}`, values: [...ownerSql.values, ...values] };
};
type NewRow<C extends string> = { readonly [K in Exclude<C, OwnColumn>]?: Value };
export function insertOwn<C extends string>(
  { name, columns }: OwnTable<C>,
  records: readonly NewRow<C>[],
): Statement[] {
  const owner = { member: account.member, branch: account.branch, section, role: account.role };
  const full = records.map(record => ({ ...record, ...owner }) as Record<C | OwnColumn, Value>);
  if (!full[0]) return [];
  const fields = Object.keys(full[0]) as (C | OwnColumn)[];
  const placeholders = fields.map(() => '?');
  return [
    {
      sql: `INSERT INTO ${name}(${fields.map(field => columns[field])}) VALUES(${placeholders})`,
      each: full.map(Object.values),
    },
  ];
}
/** Puts records in the place of those that the account had, in one transaction with whatever else is saved. */
export const replaceOwn = <C extends string>(table: OwnTable<C>, records: readonly NewRow<C>[], which?: MoreSql) => [
  deleteOwn(table, which),
  ...insertOwn(table, records),
];
