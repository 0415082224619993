/**
 * Measures how fast the app and the server are, and prints one figure in each line: `name value unit`. `npm run bench`
 * runs all files of `test/bench`, and `npm run bench exams` only that one.
 *
 * Each file runs in a process of its own, because modules of the server cache data of the database that they have
 * opened.
 */
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';

const [chosenFile, isChildProcess] = process.argv.slice(2);
if (isChildProcess) {
  const { bench } = (await import(`./bench/${chosenFile}.ts`)) as {
    bench(): Promise<[name: string, value: number, unit: string][]>;
  };
  for (const [name, value, unit] of await bench()) console.log(name, Number(value.toPrecision(3)), unit);
} else {
  const files = chosenFile ? [chosenFile] : readdirSync('test/bench').map(file => file.replace('.ts', ''));
  for (const file of files) {
    const options = ['--import', 'tsx', 'test/bench.ts', file, 'child process'];
    const { status } = spawnSync(process.execPath, options, { stdio: 'inherit' });
    if (status !== 0) process.exitCode = 1;
  }
}
