/**
 * Builds everything into `dist`: the start page, the installed app as signed archives, and the server. `dist` leads to the
 * newest of `builds`, so that a server that runs keeps its own.
 */
import { cpSync, existsSync, lstatSync, mkdirSync, readdirSync, renameSync, rmSync, symlinkSync } from 'node:fs';
import { type BuildOptions, build } from 'esbuild';
import { modules } from '../client/shell/modules.ts';
import { publicKey, writeArchives } from './archives.ts';
import { buildModule } from './modules.ts';
import { moduleFolders, pagesIn, shell, writePage, writeShellPage } from './pages.ts';
import { buildWeb } from './web.ts';

const define = { UPDATE_KEY: JSON.stringify(publicKey()), 'import.meta.url': 'self.location.href' };
const browser: BuildOptions = {
  bundle: true,
  format: 'iife',
  minify: true,
  target: 'chrome110',
  charset: 'utf8',
  define: { ...define, WEB: 'false' },
  logLevel: 'warning',
};
/** Settings that a deployment edits stay readable. */
const readable = { ...browser, minify: false, minifySyntax: false };

const dist = `builds/${Date.now()}-${process.pid}`;
mkdirSync(dist, { recursive: true });
const root = `${dist}/app`;
const entry = (out: string, file: string) => ({ out, in: file });

await Promise.all([
  build({
    ...browser,
    outdir: `${dist}/start`,
    entryPoints: [entry('install', 'client/start/install.ts'), entry('sw', 'client/device/service.worker.ts')],
  }),
  build({ ...readable, outdir: `${dist}/start`, entryPoints: [entry('config', 'client/start/config.ts')] }),
  build({
    ...readable,
    outdir: `${dist}/app/app`,
    entryPoints: ['config', 'properties', 'personal'].map(name => entry(name, `client/config/${name}.ts`)),
  }),
  build({
    ...browser,
    outdir: root,
    entryPoints: [
      ...[shell, ...pagesIn('app')].map(page => entry(page.path, page.entry)),
      entry('app/first', 'client/shell/first.ts'),
      entry('app/gallery', 'client/shell/gallery-page.ts'),
      entry('app/database', 'client/device/database.worker.ts'),
    ],
  }),
  ...moduleFolders.map(folder => buildModule(browser, root, pagesIn(folder))),
  // The chat reads what there is from these.
  build({
    ...browser,
    outdir: `${dist}/app/tandrel/js`,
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
    // What goes wrong is told with the lines of these files.
    sourcemap: true,
    sourcesContent: false,
    outdir: `${dist}/server`,
    entryPoints: ['main', 'institute', 'backup'].map(name => entry(name, `server/${name}.ts`)),
    logLevel: 'warning',
  }),
]);
cpSync('server/demo/institutes', `${dist}/server/institutes`, { recursive: true });
cpSync('server/demo/pictures', `${dist}/server/pictures`, { recursive: true });
for (const name of ['index.html', 'icon.svg', 'icon.png', 'app.webmanifest'])
  cpSync(`client/start/${name}`, `${dist}/start/${name}`);
writeShellPage(root, shell);
for (const page of pagesIn('app')) writePage(root, page, { scripts: [`${page.path}.js`], styles: `${page.path}.css` });
cpSync('client/config/css', `${dist}/app/app/css`, { recursive: true });
cpSync('client/modules/worksheets/images', `${dist}/app/tandrel/images`, { recursive: true });

cpSync('node_modules/@sqlite.org/sqlite-wasm/dist/sqlite3.wasm', `${dist}/app/app/sqlite3.wasm`);

const archived = modules.map(({ name, folder }) => [name, folder]);
await buildWeb({ ...browser, define: { ...define, WEB: 'true' } }, root, `${dist}/web`);
// What has not changed stays as devices have it.
if (existsSync('dist/archives')) cpSync('dist/archives', `${dist}/archives`, { recursive: true });
writeArchives(root, `${dist}/archives`, Object.fromEntries(archived));

// One step leads to the new build; a folder of the time before there were several goes.
symlinkSync(dist, `${dist}.link`);
if (lstatSync('dist', { throwIfNoEntry: false })?.isDirectory()) rmSync('dist', { recursive: true });
renameSync(`${dist}.link`, 'dist');
const kept = 3;
for (const name of readdirSync('builds')
  .filter(name => /^\d/.test(name))
  .sort()
  .slice(0, -kept)) {
  if (!isUsed(`builds/${name}`)) rmSync(`builds/${name}`, { recursive: true });
}

/** Servers that run from a build leave their process ids there. */
function isUsed(path: string) {
  const servers = existsSync(`${path}/running`) ? readdirSync(`${path}/running`) : [];
  return servers.some(id => {
    try {
      return process.kill(Number(id), 0);
    } catch (error) {
      // It is there, and somebody else's.
      return (error as { code?: string }).code === 'EPERM';
    }
  });
}
