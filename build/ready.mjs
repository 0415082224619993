/** Installs what is missing. Plain Node.js: it runs before anything is installed. */
import { execSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';

const mark = 'node_modules/.ready';
const wanted = `${process.version} ${process.arch}\n${readFileSync('package-lock.json', 'utf8')}`;
if (!existsSync(mark) || readFileSync(mark, 'utf8') !== wanted) {
  console.log('Installing what is missing. This takes about a minute ...');
  execSync('npm ci --no-audit --no-fund --loglevel=error', { stdio: 'inherit' });
  writeFileSync(mark, wanted);
}
if (process.argv.includes('--browser') && !browser()) {
  console.log('Installing Chromium ...');
  const root = process.getuid() === 0 ? '' : 'sudo -n ';
  try {
    execSync(`${root}apt-get update -q && ${root}apt-get install -qy chromium-headless-shell`, { stdio: 'inherit' });
  } catch {
    console.error('Chromium is missing. Install it, or name it in CHROMIUM.');
    process.exit(1);
  }
}

/** Chromium as CHROMIUM names it, or as the system finds it. */
function browser() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  for (const name of ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome'])
    for (const folder of process.env.PATH.split(':')) if (existsSync(`${folder}/${name}`)) return `${folder}/${name}`;
}
