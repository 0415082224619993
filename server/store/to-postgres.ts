/** Copies the data of a deployment from its SQLite file into a PostgreSQL database. */
import Sqlite from 'better-sqlite3';
import { settings } from '../settings.ts';
import type { Value } from './database.ts';
import { PostgresDatabase } from './postgres.ts';
import { steps } from './schema.ts';
import { tablesWithoutUniqueIds } from './sqlite.ts';
import { deploymentLock, store } from './store.ts';

/** After so many rows `onProgress` is called again. */
const rowsPerReport = 500_000;

/** For each foreign key of the PostgreSQL database, the commands that remove it and put it back. */
const foreignKeysSql = `
select format('alter table %s drop constraint %I', cast(conrelid as regclass), conname) remove,
  format('alter table %s add constraint %I %s', cast(conrelid as regclass), conname, pg_get_constraintdef(oid)) restore
from pg_constraint where contype = 'f' and connamespace = to_regnamespace(current_schema())`;

/** Throws unless the file has the tables of this version. */
function refuseOtherVersion(file: Sqlite.Database) {
  const finishedSteps = file.prepare('select name from step order by name').pluck().all();
  const hasAllSteps = finishedSteps.join() === Object.keys(steps).sort().join();
  // Without the highest id of each table, PostgreSQL would begin with 1 again.
  if (hasAllSteps && !tablesWithoutUniqueIds(file).length) return;
  throw new Error(
    `Another version of the app has written ${file.name}. Start this version without ORVELLIUM_DATABASE once, and stop it again.`,
  );
}

/**
 * Copies all rows of a SQLite file into the database that the settings name, and returns their number. Either all are
 * saved there or none.
 */
export function copyToPostgres(path: string, onProgress: (copied: number, total: number) => void) {
  const file = new Sqlite(path, { fileMustExist: true });
  // No other command can change the file until it is closed.
  file.exec('begin immediate');
  refuseOtherVersion(file);
  const list = <T>(sql: string) => file.prepare<[], T>(sql).pluck().all();
  const tables = list<string>("select name from sqlite_schema where type = 'table' and name not like 'sqlite_%'");
  const total = tables.reduce((sum, table) => sum + list<number>(`select count(*) from ${table}`)[0]!, 0);
  let copied = 0;
  function* rowsOf(statement: Sqlite.Statement) {
    for (const row of statement.raw().iterate()) {
      yield row as Value[];
      copied++;
      if (copied % rowsPerReport === 0) onProgress(copied, total);
    }
  }

  // This creates the tables.
  store.open(settings.data);
  store.close();
  const database = new PostgresDatabase(settings.database!);
  database.transaction(() => {
    copied = 0;
    if (database.one('select 1 from organisation', []))
      throw new Error('The database in ORVELLIUM_DATABASE is not empty: it has institutes already.');
    // Some tables have rows from the beginning. The file has these rows too.
    database.run(`truncate ${tables.join()}`, []);
    // Rows can refer to others that are copied later, so the foreign keys come back only at the end.
    const foreignKeys = database.all(foreignKeysSql, []) as { remove: string; restore: string }[];
    for (const { remove } of foreignKeys) database.run(remove, []);
    for (const table of tables) {
      const statement = file.prepare(`select * from ${table}`);
      const columns = statement.columns().map(({ name }) => `"${name}"`);
      // The file also has whatever the triggers have written.
      database.run(`alter table ${table} disable trigger user`, []);
      database.copyRows(table, columns, rowsOf(statement));
      database.run(`alter table ${table} enable trigger user`, []);
    }
    for (const { restore } of foreignKeys) database.run(restore, []);
    // The highest id that a table has ever had may be that of a deleted row, which no new row may get.
    for (const { name, seq } of file.prepare<[], { name: string; seq: number }>('select * from sqlite_sequence').all())
      database.run(`alter table ${name} alter id restart with ${seq + 1}`, []);
  }, deploymentLock);
  database.close();
  file.close();
  return copied;
}
