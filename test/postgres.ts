/**
 * A PostgreSQL server of our own in a temporary folder, for tests. As a script, this file starts one, runs a command on
 * it and stops it again: `node --import tsx test/postgres.ts npm run unit`.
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
const programFolder = folders.find(
  folder => existsSync(join(folder, 'initdb')) && existsSync(join(folder, 'postgres')),
);

/** Why no server can be started on this machine; nothing when one can. */
export function whyNoPostgres() {
  if (!programFolder) return 'PostgreSQL is not installed.';
  try {
    createRequire(import.meta.url)('libpq');
  } catch {
    return 'The package "libpq" is not installed: it needs libpq-dev.';
  }
  return undefined;
}

/** PostgreSQL refuses to run as root. Where the tests run as root, it runs as this user, who has no rights. */
function userWithoutRights() {
  if (process.getuid?.() !== 0) return undefined;
  const numberOf = (option: '-u' | '-g', name: string) =>
    Number(execFileSync('id', [option, name], { stdio: ['ignore', 'pipe', 'ignore'] }));
  const name = ['postgres', 'nobody'].find(one => spawnSync('id', [one]).status === 0)!;
  return { uid: numberOf('-u', name), gid: numberOf('-g', name) };
}

export async function startPostgres() {
  const folder = mkdtempSync(join(tmpdir(), 'postgres-'));
  const user = userWithoutRights();
  if (user) chownSync(folder, user.uid, user.gid);
  const options = { ...user, cwd: folder, env: { ...process.env, LC_ALL: 'C' } };
  const data = join(folder, 'data');
  const initdb = ['-D', data, '-U', 'postgres', '-A', 'trust', '-E', 'UTF8', '--locale=C', '--no-sync'];
  execFileSync(join(programFolder!, 'initdb'), initdb, { ...options, stdio: ['ignore', 'ignore', 'inherit'] });
  // No data outlives the tests, so no write waits for the disk. Tests use temporary tables, and each of them takes a
  // lock.
  const settings = ['listen_addresses=', 'fsync=off', 'max_connections=200', 'max_locks_per_transaction=512'];
  const start = async () => {
    const server = spawn(
      join(programFolder!, 'postgres'),
      ['-D', data, '-k', folder, ...settings.flatMap(setting => ['-c', setting])],
      { ...options, stdio: 'ignore' },
    );
    const ended = new Promise<void>(done => server.once('exit', () => done()));
    const state = join(data, 'postmaster.pid');
    while (!existsSync(state) || !/^ready/m.test(readFileSync(state, 'utf8'))) {
      if (server.exitCode !== null) throw new Error('PostgreSQL did not start.');
      await wait(50);
    }
    // This signal ends the server at once, also when somebody is still connected.
    return () => {
      server.kill('SIGQUIT');
      return ended;
    };
  };
  let end = await start();
  return {
    address: `postgres:///postgres?user=postgres&host=${encodeURIComponent(folder)}`,
    /** Stops the server, and starts it again after a pause. */
    async restart(pauseMs: number) {
      await end();
      await wait(pauseMs);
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
