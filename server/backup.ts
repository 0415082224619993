/** The command that makes a backup while the server runs: `node dist/server/backup.js /backups/monday`. */
import { copyFileSync, existsSync } from 'node:fs';
import { join, relative, resolve } from 'node:path';
import { backUp } from './domain/backup.ts';
import { settings } from './settings.ts';

const [folder] = process.argv.slice(2);
const isInDataFolder = (path: string) => !relative(settings.data, path).startsWith('..');
// Only the user who runs this command can read the backup.
process.umask(0o077);
try {
  if (!folder) throw new Error('Into which folder? node dist/server/backup.js /backups/monday');
  const target = resolve(folder);
  if (isInDataFolder(target))
    throw new Error('A backup within the data folder would be lost with it. Name another folder.');
  const fileCount = await backUp(settings, target);
  // Phones accept only updates that are signed with this key, so losing it would cut them off from updates.
  if (existsSync(settings.updateKey)) copyFileSync(settings.updateKey, join(target, 'update.pem'));
  console.log(`The database and ${fileCount} files are in ${target}.`);
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
