/** The command that makes an institute, or changes it: `node dist/server/institute.js school.yaml`. */
import { readFileSync } from 'node:fs';
import { applyInstitute } from './domain/institutes.ts';
import { FileFaults } from './institute-file.ts';
import { settings } from './settings.ts';
import { store } from './store/store.ts';

const [path] = process.argv.slice(2);
process.umask(0o077);
try {
  if (!path) throw new FileFaults(['Which file? node dist/server/institute.js school.yaml']);
  const text = readFileSync(path, 'utf8');
  store.open(settings.data);
  const report = applyInstitute(text);
  console.log(report.length ? report.join('\n') : 'Everything is as the file says.');
} catch (error) {
  const isKnown = error instanceof FileFaults || (error as { code?: string }).code === 'ENOENT';
  console.error(isKnown ? (error as Error).message : error);
  if (isKnown && path) console.error('Nothing was changed.');
  process.exitCode = 1;
}
