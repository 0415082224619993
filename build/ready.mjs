/**
 * Installs what is missing. Plain Node.js: it runs before anything is installed. With `--browser` Chromium has to be
 * there; with `--database` PostgreSQL comes too where that is possible, and tests that want it say so where it isn't.
 */
import { execFileSync, execSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';

const asked = name => process.argv.includes(`--${name}`);
if (asked('browser') && !browser() && !install('Chromium', 'chromium-headless-shell')) {
  console.error('Chromium is missing. Install it, or name it in CHROMIUM.');
  process.exit(1);
}
if (asked('database') && !(hasPostgres() && hasLibrary()) && !install('PostgreSQL', 'postgresql libpq-dev'))
  console.error('PostgreSQL could not be installed: what needs it is left out.');

const mark = 'node_modules/.ready';
const wanted = `${process.version} ${process.arch}\n${readFileSync('package-lock.json', 'utf8')}`;
const isReady = existsSync(mark) && readFileSync(mark, 'utf8') === wanted;
// npm leaves the package for PostgreSQL out where its library is missing. That may have come since.
if (!isReady || (asked('database') && hasLibrary() && !existsSync('node_modules/libpq'))) {
  console.log('Installing what is missing. This takes about a minute ...');
  execSync('npm ci --no-audit --no-fund --loglevel=error', { stdio: 'inherit' });
  writeFileSync(mark, wanted);
}

/** Chromium as CHROMIUM names it, or as the system finds it. */
function browser() {
  return (
    process.env.CHROMIUM || ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome'].some(onPath)
  );
}
function onPath(program) {
  return process.env.PATH.split(':').some(folder => existsSync(`${folder}/${program}`));
}
function hasPostgres() {
  const debian = '/usr/lib/postgresql';
  return (
    onPath('initdb') || (existsSync(debian) && readdirSync(debian).some(it => existsSync(`${debian}/${it}/bin/initdb`)))
  );
}
function hasLibrary() {
  try {
    const folder = execFileSync('pg_config', ['--includedir'], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    return existsSync(`${folder.trim()}/libpq-fe.h`);
  } catch {
    return false;
  }
}
/** Answers whether it is there now. */
function install(name, packages) {
  console.log(`Installing ${name} ...`);
  const apt = `${process.getuid() === 0 ? '' : 'sudo -n '}env DEBIAN_FRONTEND=noninteractive apt-get`;
  try {
    execSync(`${apt} update -q && ${apt} install -qy ${packages}`, { stdio: 'inherit' });
    return true;
  } catch {
    return false;
  }
}
