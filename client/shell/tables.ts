/** The shell's own tables. Nothing in the app reads them back; separately installed pages do. */
import { replaceRows, type Value } from '../device/database.ts';
import { runOwn } from './database.ts';

const tables = {
  Users: ['userid', 'phone1', 'fname', 'lname', 'photo'],
  Accounts: ['phone1', 'ovid', 'fname', 'lname', 'oid', 'otype', 'role', 'bid', 'hbid', 'cid', 'sid'],
  Active: ['userid', 'phone1', 'fname', 'lname'],
};

/** Replaces what a table holds. */
export function saveRows(table: keyof typeof tables, records: readonly object[]) {
  const columns = tables[table];
  const key = table === 'Active' ? '' : 'id integer primary key autoincrement, ';
  void runOwn([
    { sql: `CREATE TABLE IF NOT EXISTS ${table}(${key}${columns.map(name => `${name} char(50)`).join(', ')})` },
    ...replaceRows(
      table,
      columns,
      records.map(record => columns.map(name => ((record as Record<string, Value>)[name] ?? null) as Value)),
    ),
  ]);
}
