/**
 * A PostgreSQL server of our own in a temporary folder, for tests. Run as a script it stands while a command runs:
 * `node --import tsx test/postgres.ts npm run unit`.
 */
import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { chownSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

/** Debian keeps the programs of each version in a folder of their own. */
const debian = '/usr/lib/postgresql';
const folders = [
  ...(process.env.PATH ?? '').split(':'),
  ...(existsSync(debian) ? readdirSync(debian).map(version => join(debian, version, 'bin')) : []),
];
const programs = folders.find(folder => existsSync(join(folder, 'initdb')) && existsSync(join(folder, 'postgres')));

/** Why there is no such server here, or nothing. */
export function whyNoPostgres() {
  if (!programs) return 'PostgreSQL is not installed.';
  try {
    createRequire(import.meta.url)('libpq');
  } catch {
    return 'The package "libpq" is not installed: it needs libpq-dev.';
  }
  return undefined;
}

/** PostgreSQL refuses to run as root, so root has it run as somebody who may do nothing. */
function somebody() {
  if (process.getuid?.() !== 0) return undefined;
  const id = (kind: string, name: string) =>
    Number(execFileSync('id', [kind, name], { stdio: ['ignore', 'pipe', 'ignore'] }));
  const name = ['postgres', 'nobody'].find(one => spawnSync('id', [one]).status === 0)!;
  return { uid: id('-u', name), gid: id('-g', name) };
}

export async function startPostgres() {
  const folder = mkdtempSync(join(tmpdir(), 'postgres-'));
  const user = somebody();
  if (user) chownSync(folder, user.uid, user.gid);
  const options = { ...user, cwd: folder, env: { ...process.env, LC_ALL: 'C' } };
  const data = join(folder, 'data');
  const initdb = ['-D', data, '-U', 'postgres', '-A', 'trust', '-E', 'UTF8', '--locale=C', '--no-sync'];
  execFileSync(join(programs!, 'initdb'), initdb, { ...options, stdio: ['ignore', 'ignore', 'inherit'] });
  // Nothing here outlives the tests, so nothing waits for the disk. The tables of a test are temporary: each is a lock.
  const settings = ['listen_addresses=', 'fsync=off', 'max_connections=200', 'max_locks_per_transaction=512'];
  const start = async () => {
    const server = spawn(
      join(programs!, 'postgres'),
      ['-D', data, '-k', folder, ...settings.flatMap(setting => ['-c', setting])],
      { ...options, stdio: 'ignore' },
    );
    const ended = new Promise<void>(done => server.once('exit', () => done()));
    const state = join(data, 'postmaster.pid');
    while (!existsSync(state) || !/^ready/m.test(readFileSync(state, 'utf8'))) {
      if (server.exitCode !== null) throw new Error('PostgreSQL did not start.');
      await wait(50);
    }
    // Ends at once, whoever is still connected.
    return () => {
      server.kill('SIGQUIT');
      return ended;
    };
  };
  let end = await start();
  return {
    address: `postgres:///postgres?user=postgres&host=${encodeURIComponent(folder)}`,
    /** It is away for so many milliseconds. */
    async restart(pause: number) {
      await end();
      await wait(pause);
      end = await start();
    },
    async stop() {
      await end();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const why = whyNoPostgres();
  if (why) console.log(`Not run on PostgreSQL: ${why}`);
  else {
    const { address, stop } = await startPostgres();
    const [command, ...args] = process.argv.slice(2);
    const env = { ...process.env, ORVELLIUM_DATABASE: address };
    const run = spawn(command!, args, { stdio: 'inherit', env });
    process.exitCode = await new Promise<number>(done => run.once('exit', code => done(code ?? 1)));
    await stop();
  }
}
