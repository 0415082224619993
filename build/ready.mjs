/**
 * Installs the npm packages if they are missing or out of date. This file runs before them, so it uses only Node.js.
 * `--browser` also installs Chromium, and ends with an error if that fails. `--database` also installs PostgreSQL. If
 * that fails, the tests that need PostgreSQL are left out.
 */
import { execFileSync, execSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';

const needsBrowser = process.argv.includes('--browser');
const needsDatabase = process.argv.includes('--database');
if (needsBrowser && !hasBrowser()) {
  const isInstalled = install('Chromium', 'chromium-headless-shell');
  if (!isInstalled) {
    console.error('Chromium is missing. Install it, or name it in CHROMIUM.');
    process.exit(1);
  }
}
if (needsDatabase && !(hasPostgres() && hasPostgresLibrary())) {
  const isInstalled = install('PostgreSQL', 'postgresql libpq-dev');
  if (!isInstalled) console.error('PostgreSQL could not be installed: what needs it is left out.');
}

/** Says for which version of Node.js and which `package-lock.json` the packages were installed. */
const installedFile = 'node_modules/.ready';
const needed = `${process.version} ${process.arch}\n${readFileSync('package-lock.json', 'utf8')}`;
const isUpToDate = existsSync(installedFile) && readFileSync(installedFile, 'utf8') === needed;
// npm skips the package `libpq` on a computer without PostgreSQL's library. The library may have been installed since.
const lacksLibpq = needsDatabase && hasPostgresLibrary() && !existsSync('node_modules/libpq');
if (!isUpToDate || lacksLibpq) {
  console.log('Installing what is missing. This takes about a minute ...');
  execSync('npm ci --no-audit --no-fund --loglevel=error', { stdio: 'inherit' });
  writeFileSync(installedFile, needed);
}

/** Whether the variable CHROMIUM names a browser, or the PATH has one. */
function hasBrowser() {
  const programs = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome'];
  return !!process.env.CHROMIUM || programs.some(isOnPath);
}
function isOnPath(program) {
  return process.env.PATH.split(':').some(folder => existsSync(`${folder}/${program}`));
}
function hasPostgres() {
  if (isOnPath('initdb')) return true;
  // Debian doesn't put PostgreSQL on the PATH. Each version has a folder here, such as "15".
  const debianFolder = '/usr/lib/postgresql';
  const versions = existsSync(debianFolder) ? readdirSync(debianFolder) : [];
  return versions.some(version => existsSync(`${debianFolder}/${version}/bin/initdb`));
}
/** Whether the library is there from which npm builds the package `libpq`. */
function hasPostgresLibrary() {
  try {
    const headersFolder = execFileSync('pg_config', ['--includedir'], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    return existsSync(`${headersFolder.trim()}/libpq-fe.h`);
  } catch {
    return false;
  }
}
/** Installs packages of the system, and returns whether that has worked. */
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
