/**
 * Prints one figure a line, `name value unit`: what people feel, and what grows. `npm run bench exams` tries one subject.
 * Each has a process of its own, for the server's files remember what belongs to the database that they opened.
 */
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';

const [chosen, alone] = process.argv.slice(2);
if (alone) {
  const { bench } = (await import(`./bench/${chosen}.ts`)) as {
    bench(): Promise<[name: string, value: number, unit: string][]>;
  };
  for (const [name, value, unit] of await bench()) console.log(name, Number(value.toPrecision(3)), unit);
} else {
  const subjects = chosen ? [chosen] : readdirSync('test/bench').map(file => file.replace('.ts', ''));
  for (const subject of subjects) {
    const options = ['--import', 'tsx', 'test/bench.ts', subject, 'alone'];
    if (spawnSync(process.execPath, options, { stdio: 'inherit' }).status) process.exitCode = 1;
  }
}
