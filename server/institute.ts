/** The command that makes an institute, or changes it: `node dist/server/institute.js school.yaml`. */
import { readFileSync } from 'node:fs';
import { applyFile } from './domain/institutes.ts';
import { settings } from './settings.ts';
import { isForbidden, OtherVersion, store } from './store/store.ts';
import { FileFaults } from './written-file.ts';

const [path] = process.argv.slice(2);
process.umask(0o077);
/** The file's text. Why it can't be read is told in words, as the faults in it are. */
function readText(file: string) {
  try {
    return readFileSync(file, 'utf8');
  } catch (error) {
    const why = { ENOENT: 'There is no file', EISDIR: 'This is a folder and no file:', EACCES: 'You may not read' };
    throw new FileFaults([`${why[(error as { code: keyof typeof why }).code] ?? 'Could not read'} ${file}.`]);
  }
}
try {
  if (!path) throw new FileFaults(['Which file? node dist/server/institute.js school.yaml']);
  const text = readText(path);
  store.open(settings.data);
  const report = applyFile(path, text);
  console.log(report.length ? report.join('\n') : 'Everything is as the file says.');
} catch (error) {
  const isKnown = error instanceof FileFaults || error instanceof OtherVersion;
  if (isForbidden(error)) console.error(`This user may not open ${settings.data}, or a file in it.`);
  else console.error(isKnown ? (error as Error).message : error);
  if (isKnown && path) console.error('Nothing was changed.');
  process.exitCode = 1;
}
