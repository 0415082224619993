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

/** Debian doesn't put PostgreSQL on the PATH. Each version has a folder here, such as "15/bin". */
const debianFolder = '/usr/lib/postgresql';
const possibleFolders = [
  ...(process.env.PATH ?? '').split(':'),
  ...(existsSync(debianFolder) ? readdirSync(debianFolder).map(version => join(debianFolder, version, 'bin')) : []),
];
const programFolder = possibleFolders.find(
  folder => existsSync(join(folder, 'initdb')) && existsSync(join(folder, 'postgres')),
);

/** Says why no PostgreSQL server can be started on this machine. Returns undefined when one can. */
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
  const idOf = (name: string, option: '-u' | '-g') =>
    Number(execFileSync('id', [option, name], { stdio: ['ignore', 'pipe', 'ignore'] }));
  const user = ['postgres', 'nobody'].find(name => spawnSync('id', [name]).status === 0)!;
  return { uid: idOf(user, '-u'), gid: idOf(user, '-g') };
}

export async function startPostgres() {
  const folder = mkdtempSync(join(tmpdir(), 'postgres-'));
  const user = userWithoutRights();
  if (user) chownSync(folder, user.uid, user.gid);
  const options = { ...user, cwd: folder, env: { ...process.env, LC_ALL: 'C' } };
  const data = join(folder, 'data');
  const initdbOptions = ['-D', data, '-U', 'postgres', '-A', 'trust', '-E', 'UTF8', '--locale=C', '--no-sync'];
  execFileSync(join(programFolder!, 'initdb'), initdbOptions, { ...options, stdio: ['ignore', 'ignore', 'inherit'] });
  // The data isn't needed after the tests, so `fsync=off` saves the time of writing it safely to the disk. The tests
  // use many temporary tables, and each needs a lock.
  const settings = ['listen_addresses=', 'fsync=off', 'max_connections=200', 'max_locks_per_transaction=512'];
  const start = async () => {
    const server = spawn(
      join(programFolder!, 'postgres'),
      ['-D', data, '-k', folder, ...settings.flatMap(setting => ['-c', setting])],
      { ...options, stdio: 'ignore' },
    );
    const ended = new Promise<void>(done => server.once('exit', () => done()));
    // PostgreSQL writes "ready" into this file once programs can connect.
    const stateFile = join(data, 'postmaster.pid');
    while (!existsSync(stateFile) || !/^ready/m.test(readFileSync(stateFile, 'utf8'))) {
      if (server.exitCode !== null) throw new Error('PostgreSQL did not start.');
      await wait(50);
    }
    // On SIGQUIT the server ends at once. On other signals it may wait until all programs have disconnected.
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

const isRunAsScript = process.argv[1] === fileURLToPath(import.meta.url);
if (isRunAsScript) {
  const why = whyNoPostgres();
  if (why) console.log(`Not run on PostgreSQL: ${why}`);
  else {
    const { address, stop } = await startPostgres();
    const [command, ...args] = process.argv.slice(2);
    const env = { ...process.env, ORVELLIUM_DATABASE: address };
    const program = spawn(command!, args, { stdio: 'inherit', env });
    process.exitCode = await new Promise<number>(done => program.once('exit', code => done(code ?? 1)));
    await stop();
  }
}
