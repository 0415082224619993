/**
 * Builds everything: the start page, the app as signed archives, the web edition and the server. Each build has a
 * folder of its own in `builds`, and `dist` is a link to the newest one, so that a running server keeps the files that
 * it started with.
 */
import { cpSync, existsSync, lstatSync, mkdirSync, readdirSync, renameSync, rmSync, symlinkSync } from 'node:fs';
import { type BuildOptions, build } from 'esbuild';
import { modules } from '../client/shell/modules.ts';
import { publicKey, writeArchives } from './archives.ts';
import { buildModule } from './modules.ts';
import { moduleFolders, pagesIn, shell, writePage, writeShellPage } from './pages.ts';
import { buildWeb } from './web.ts';

// The SQLite library asks for `import.meta.url`, which only ES modules have.
const define = { UPDATE_KEY: JSON.stringify(publicKey()), 'import.meta.url': 'self.location.href' };
/** The options for scripts that run in a browser. */
const browser: BuildOptions = {
  bundle: true,
  format: 'iife',
  minify: true,
  target: 'chrome110',
  charset: 'utf8',
  define: { ...define, WEB: 'false' },
  logLevel: 'warning',
};
/** The options for scripts with settings, which deployments edit by hand. */
const readable = { ...browser, minify: false };

/** The folder that this build writes. */
const newBuild = `builds/${Date.now()}-${process.pid}`;
mkdirSync(newBuild, { recursive: true });
/** The folder for the files of the installed app. */
const appFolder = `${newBuild}/app`;
const entry = (out: string, file: string) => ({ out, in: file });

await Promise.all([
  build({
    ...browser,
    outdir: `${newBuild}/start`,
    entryPoints: [entry('install', 'client/start/install.ts'), entry('sw', 'client/device/service.worker.ts')],
  }),
  build({ ...readable, outdir: `${newBuild}/start`, entryPoints: [entry('config', 'client/start/config.ts')] }),
  build({
    ...readable,
    outdir: `${appFolder}/app`,
    entryPoints: ['config', 'properties', 'personal'].map(name => entry(name, `client/config/${name}.ts`)),
  }),
  build({
    ...browser,
    outdir: appFolder,
    entryPoints: [
      ...[shell, ...pagesIn('app')].map(page => entry(page.path, page.entry)),
      entry('app/first', 'client/shell/first.ts'),
      entry('app/gallery', 'client/shell/gallery-page.ts'),
      entry('app/database', 'client/device/database.worker.ts'),
    ],
  }),
  ...moduleFolders.map(folder => buildModule(browser, appFolder, pagesIn(folder))),
  // The chat loads these two scripts from "tandrel", the folder of the worksheets, to know which worksheets there are.
  build({
    ...browser,
    outdir: `${appFolder}/tandrel/js`,
    entryPoints: [
      entry('wsdb', 'client/modules/worksheets/catalogue.ts'),
      entry('drawing', 'client/modules/worksheets/drawings.ts'),
    ],
  }),
  build({
    bundle: true,
    format: 'esm',
    platform: 'node',
    target: 'node20',
    packages: 'external',
    // With source maps, errors in the log name the lines of the original files.
    sourcemap: true,
    sourcesContent: false,
    outdir: `${newBuild}/server`,
    entryPoints: ['main', 'institute', 'backup', 'to-postgres'].map(name => entry(name, `server/${name}.ts`)),
    logLevel: 'warning',
  }),
]);
cpSync('server/demo/institutes', `${newBuild}/server/institutes`, { recursive: true });
cpSync('server/demo/pictures', `${newBuild}/server/pictures`, { recursive: true });
for (const name of ['index.html', 'icon.svg', 'icon.png', 'app.webmanifest'])
  cpSync(`client/start/${name}`, `${newBuild}/start/${name}`);
writeShellPage(appFolder, shell);
for (const page of pagesIn('app'))
  writePage(appFolder, page, { scripts: [`${page.path}.js`], styles: `${page.path}.css` });
cpSync('client/config/css', `${appFolder}/app/css`, { recursive: true });
cpSync('client/modules/worksheets/images', `${appFolder}/tandrel/images`, { recursive: true });

cpSync('node_modules/@sqlite.org/sqlite-wasm/dist/sqlite3.wasm', `${appFolder}/app/sqlite3.wasm`);

await buildWeb({ ...browser, define: { ...define, WEB: 'true' } }, appFolder, `${newBuild}/web`);
// The archives of the last build are copied, so that modules without changes keep their archives.
if (existsSync('dist/archives')) cpSync('dist/archives', `${newBuild}/archives`, { recursive: true });
const moduleFoldersByName = Object.fromEntries(modules.map(({ name, folder }) => [name, folder]));
writeArchives(appFolder, `${newBuild}/archives`, moduleFoldersByName);

// Renaming a finished link replaces the old one in a single step, so `dist` is never missing. Early versions had a
// folder called `dist`, which has to be deleted first.
symlinkSync(newBuild, `${newBuild}.link`);
if (lstatSync('dist', { throwIfNoEntry: false })?.isDirectory()) rmSync('dist', { recursive: true });
renameSync(`${newBuild}.link`, 'dist');

/** The newest builds stay. Older ones are deleted unless a server still runs from them. */
const keptBuilds = 3;
const allBuilds = readdirSync('builds').filter(name => /^\d/.test(name));
for (const name of allBuilds.sort().slice(0, -keptBuilds)) {
  if (!isUsed(`builds/${name}`)) rmSync(`builds/${name}`, { recursive: true });
}

/** Whether a server runs from a build. Each server leaves a file there that is named after its process id. */
function isUsed(path: string) {
  const servers = existsSync(`${path}/running`) ? readdirSync(`${path}/running`) : [];
  return servers.some(id => {
    try {
      // Signal 0 does nothing: it only finds out whether the process exists.
      return process.kill(Number(id), 0);
    } catch (error) {
      // With this error the process exists and belongs to another user.
      return (error as { code?: string }).code === 'EPERM';
    }
  });
}
