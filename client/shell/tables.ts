/** The shell's own tables. Nothing in the app reads them back; separately installed pages do. */
import { replaceRows, type Statement, type Value } from '../device/database.ts';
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
  const rows = records.map(record => columns.map(name => ((record as Record<string, Value>)[name] ?? null) as Value));
  const [only] = rows;
  void runOwn([
    { sql: `CREATE TABLE IF NOT EXISTS ${table}(${key}${columns.map(name => `${name} char(50)`).join(', ')})` },
    ...(table === 'Active' && only ? keepOne(columns, only) : replaceRows(table, columns, rows)),
  ]);
}
/** Mostly the same person opens an account again. Then nothing is written: the pages that load wait for the database. */
function keepOne(columns: readonly string[], values: readonly Value[]): Statement[] {
  const marks = columns.map(() => '?').join(', ');
  return [
    { sql: `DELETE FROM Active WHERE (${columns.join(', ')}) IS NOT (${marks})`, values },
    {
      sql: `INSERT INTO Active(${columns.join(', ')}) SELECT ${marks} WHERE NOT EXISTS (SELECT 1 FROM Active)`,
      values,
    },
  ];
}
