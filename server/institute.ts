/** The command that applies an institute's file: `node dist/server/institute.js school.yaml`. */
import { isUtf8 } from 'node:buffer';
import { readFileSync } from 'node:fs';
import { applyFile } from './domain/institutes.ts';
import { settings } from './settings.ts';
import { isForbidden, OtherVersion, store } from './store/store.ts';
import { FileFaults } from './written-file.ts';

const [path] = process.argv.slice(2);
// No other user of this machine may read the files that this command writes.
process.umask(0o077);
const readErrors = { ENOENT: 'There is no file', EISDIR: 'This is a folder, not a file:', EACCES: 'You may not read' };
function readBytes(file: string) {
  try {
    return readFileSync(file);
  } catch (error) {
    const reason = readErrors[(error as { code: keyof typeof readErrors }).code] ?? 'Could not read';
    throw new FileFaults([`${reason} ${file}.`]);
  }
}
function readText(file: string) {
  const bytes = readBytes(file);
  // In another encoding "René School" would get a name that nobody can read.
  if (!isUtf8(bytes)) throw new FileFaults([`${file} is not in UTF-8. Save it with this encoding.`]);
  return bytes.toString();
}
try {
  if (!path) throw new FileFaults(['Which file? node dist/server/institute.js school.yaml']);
  const text = readText(path);
  store.open(settings.data);
  const report = applyFile(path, text);
  console.log(report.length ? report.join('\n') : 'Everything is as the file says.');
} catch (error) {
  /** Whether the error's message was written for people, so that they need no stack trace. */
  const isExplained = error instanceof FileFaults || error instanceof OtherVersion;
  if (isForbidden(error)) console.error(`This user may not open ${settings.data}, or a file in it.`);
  else console.error(isExplained ? (error as Error).message : error);
  if (isExplained && path) console.error('Nothing was changed.');
  process.exitCode = 1;
}
