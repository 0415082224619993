/** The shell's own tables. Nothing in the app reads them back; separately installed pages do. */
import { runOwn } from './database.ts';

const tables = {
  Users: ['userid', 'phone1', 'fname', 'lname', 'photo'],
  Accounts: ['phone1', 'ovid', 'fname', 'lname', 'oid', 'otype', 'role', 'bid', 'hbid', 'cid', 'sid'],
  Active: ['userid', 'phone1', 'fname', 'lname'],
};

/**
 * Replaces what a table holds. Mostly that is what it holds already: then nothing is written, because the pages that load
 * meanwhile wait for the database.
 */
export function saveRows(table: keyof typeof tables, records: readonly object[]) {
  const columns = tables[table];
  const key = table === 'Active' ? '' : 'id integer primary key autoincrement, ';
  const textOf = (value: unknown) => (value == null ? null : String(value));
  const rows = records.map(record => columns.map(name => textOf((record as Record<string, unknown>)[name])));
  const values = [JSON.stringify(rows)];
  void runOwn([
    { sql: `CREATE TABLE IF NOT EXISTS ${table}(${key}${columns.map(name => `${name} char(50)`).join(', ')})` },
    { sql: `DELETE FROM ${table} WHERE (SELECT json_group_array(json_array(${columns})) FROM ${table}) <> ?`, values },
    {
      sql: `INSERT INTO ${table}(${columns}) SELECT ${columns.map((_, at) => `value ->> ${at}`)} FROM json_each(?)
        WHERE NOT EXISTS (SELECT 1 FROM ${table})`,
      values,
    },
  ]);
}
