/** Writes the shell's tables in the local database. Only separately installed pages read them. */
import type { Table } from '../../contract/tables.ts';
import { runInBackground } from './database.ts';

/**
 * Replaces the rows of a table. When the rows have not changed, as is mostly the case, nothing is written: pages that
 * are loading would have to wait for the database.
 */
export function saveRows<C extends string>(
  { name, columns, create }: Table<C>,
  records: readonly { readonly [K in C]: string | null }[],
) {
  const fields = Object.keys(columns) as C[];
  const rows = records.map(record => fields.map(field => record[field] ?? null));
  const values = [JSON.stringify(rows)];
  const names = Object.values<string>(columns).join(', ');
  const valuesSql = fields.map((_, index) => `value ->> ${index}`).join(', ');
  const rowsAsTextSql = `SELECT json_group_array(json_array(${names})) FROM ${name}`;
  void runInBackground([
    { sql: create },
    // Empties the table, unless it has exactly these rows already.
    { sql: `DELETE FROM ${name} WHERE (${rowsAsTextSql}) <> ?`, values },
    // Fills the table if it is empty now.
    {
      sql: `INSERT INTO ${name}(${names}) SELECT ${valuesSql} FROM json_each(?)
        WHERE NOT EXISTS (SELECT 1 FROM ${name})`,
      values,
    },
  ]);
}
