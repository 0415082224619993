/**
 * The command that copies the data of a stopped server from its SQLite file into the PostgreSQL database that
 * `ORVELLIUM_DATABASE` names: `node dist/server/to-postgres.js`.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { settings } from './settings.ts';
import { lockFolder } from './store/lock.ts';
import { copyToPostgres } from './store/to-postgres.ts';

const file = join(settings.data, 'orvellium.sqlite');
const format = (count: number) => count.toLocaleString('en');
// No other user of this machine may read the files that this command writes.
process.umask(0o077);
try {
  if (!settings.database) throw new Error('Into which database? Name it in ORVELLIUM_DATABASE.');
  if (!existsSync(file)) throw new Error(`There is no ${file}. Does ORVELLIUM_DATA name the right folder?`);
  if (!lockFolder(settings.data)) throw new Error(`A server works with ${settings.data}. Stop it first.`);
  const count = copyToPostgres(file, (copied, total) =>
    console.log(`${format(copied)} of ${format(total)} rows are copied.`),
  );
  console.log(`All ${format(count)} rows are in PostgreSQL now. You can start the server. ${file} stays as it was.`);
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
