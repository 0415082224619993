/**
 * What the Activity page keeps on the device, so that it can be read at once and without a connection. Separately
 * installed pages use the same tables, so their names, columns and the rule for whose rows they are stay.
 */
import type { Statement, Value } from '../../device/database.ts';
import { account } from '../../frame/session.ts';
import { ownRowsOf, rows, section, sql } from '../../kit/cache.ts';

const tables = {
  notification:
    'ovid char(30), notid integer, dt char(30), title char(30), fmsg char(30), fid char(500), bid char(30), ' +
    'secid char(30), role char(1)',
  Calendar:
    'holid char(30), ovid char(30), name char(60), sdt char(50), edt char(50), type char(1), bid char(20), ' +
    'secid char(20), urole char(1)',
  Drive:
    'drvid char(30), edrvid char(30), ovid char(30), parntid char(30), name char(60), bid char(20), secid char(20), ' +
    'urole char(1), fcnt char(10), lvl char(1)',
  Attendance:
    'ovid char(30), att char(366), sdt char(20), edt char(20), astat char(20), bal char(10), xbal char(50), ' +
    'bid char(20), secid char(20), urole char(1)',
  Unbilled:
    'ovid char(30), name char(100), dt char(20), amt char(20), ttype char(20), bid char(20), secid char(20), ' +
    'urole char(1), bal char(10)',
};
type Table = keyof typeof tables;
void sql(
  Object.entries(tables).map(([name, columns]) => ({
    sql: `CREATE TABLE IF NOT EXISTS ${name}(id integer primary key autoincrement, ${columns})`,
  })),
).catch(() => {});

const roleColumn = (table: Table) => (table === 'notification' ? 'role' : 'urole');
const own = (table: Table) => ownRowsOf(roleColumn(table));
type More = { sql?: string; values?: readonly Value[] };

export function ownRows<Row>(table: Table, { sql = '', values = [] }: More = {}, columns = '*') {
  const mine = own(table);
  return rows<Row>(`SELECT ${columns} FROM ${table} WHERE ${mine.sql} ${sql}`, ...mine.values, ...values);
}

export const deleteOwn = (table: Table, { sql = '', values = [] }: More = {}): Statement => {
  const mine = own(table);
  return { sql: `DELETE FROM ${table} WHERE ${mine.sql} ${sql}`, values: [...mine.values, ...values] };
};
const stamped = (table: Table, record: Record<string, Value>): Record<string, Value> => ({
  ...record,
  ovid: account.member,
  bid: account.branch,
  secid: section,
  [roleColumn(table)]: account.role,
});
export function insertOwn(table: Table, records: readonly Record<string, Value>[]): Statement[] {
  const full = records.map(record => stamped(table, record));
  if (!full[0]) return [];
  const columns = Object.keys(full[0]);
  return [{ sql: `INSERT INTO ${table}(${columns}) VALUES(${columns.map(() => '?')})`, each: full.map(Object.values) }];
}
/** Puts records in the place of those that the account had, in one transaction with whatever else is saved. */
export const replaceOwn = (table: Table, records: readonly Record<string, Value>[], which?: More): Statement[] => [
  deleteOwn(table, which),
  ...insertOwn(table, records),
];
