/**
 * Builds the web edition from the pages of the installed app. It has a shell of its own and more styles, for wide
 * windows. Its pages add a hash to the address of a file, such as "login.js?ver=1a2b", so that a browser loads a file
 * again only after it has changed.
 */
import { createHash } from 'node:crypto';
import { cpSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, extname, join, relative } from 'node:path';
import { gzipSync } from 'node:zlib';
import { type BuildOptions, build } from 'esbuild';
import { filesIn } from './archives.ts';
import { buildModule } from './modules.ts';
import { configuration, moduleFolders, type Page, pagesIn, shell, writePage } from './pages.ts';

const shellPage = `${shell.path}.html`;
const wideStyles = 'app/wide.css';
/** Pages that only the web edition has. */
const webPages: Page[] = [
  { path: 'portal/portal', entry: 'client/portal/portal.ts', title: 'Orvellium' },
  { path: 'workbench/workbench', entry: 'client/workbench/workbench.ts', title: 'Workbench' },
];

const hashOf = (data: Uint8Array) => createHash('sha256').update(data).digest('hex').slice(0, 12);
/** The hash of each file in a folder, by the kind and name under which the shell looks it up: "js-login". */
const hashesIn = (folder: string) =>
  Object.fromEntries(
    Object.entries(filesIn(folder)).map(([path, data]) => [
      `${extname(path).slice(1)}-${basename(path, extname(path))}`,
      hashOf(data),
    ]),
  );

const months = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ');
/**
 * The tag with the date of the build, "15-Jun-2026". When the date changes, people have to sign in again, so a build
 * with the same files as the last one keeps its date.
 */
function dateTag(files: Record<string, Buffer>) {
  const fileHashes = Object.keys(files)
    .sort()
    .map(path => path + hashOf(files[path]!));
  const buildHash = hashOf(Buffer.from(fileHashes.join()));
  const tagWith = (date: string) => `<meta name="edate" content="${date}" data-of="${buildHash}">`;
  // "dist" still has the last build, because this one is written to a folder of its own.
  const lastPage = existsSync('dist/web') ? readFileSync(`dist/web/${shellPage}`, 'utf8') : '';
  // The tag contains the hash of the build, so the last page only has this tag if it was built from the same files.
  const [tagOfSameFiles] = new RegExp(tagWith('[^"]+')).exec(lastPage) ?? [];
  const today = new Date();
  const date = `${String(today.getDate()).padStart(2, '0')}-${months[today.getMonth()]}-${today.getFullYear()}`;
  return tagOfSameFiles ?? tagWith(date);
}

/**
 * Tells the browser to compile the whole script at once in the background, and not each function when it is first
 * called.
 */
const compiledAhead = '//# allFunctionsCalledOnLoad';

/**
 * Builds the web edition into the folder `target`. `app` is the folder of the installed app, which has to be built
 * before.
 */
export async function buildWeb(shared: BuildOptions, app: string, target: string) {
  const options = { ...shared, banner: { js: compiledAhead } };
  rmSync(target, { recursive: true, force: true });
  // The phone's "part-..." scripts are not copied: the modules are built again below, with the code for wide windows.
  cpSync(app, target, { recursive: true, filter: path => !/[/]part-[^/]+$/.test(path) });
  await Promise.all(moduleFolders.map(folder => buildModule(options, target, pagesIn(folder))));
  // The style sheets name this picture, which the browser gets from the server.
  const pageOptions = { ...options, outdir: target, external: ['/icon.svg'] };
  await build({
    ...pageOptions,
    entryPoints: [
      { out: 'app/gallery', in: 'client/shell/gallery-page.ts' },
      { out: wideStyles.replace('.css', ''), in: 'client/wide.css' },
      ...webPages.map(({ path, entry }) => ({ out: path, in: entry })),
    ],
  });
  // The shell is built last, because it contains the hashes of the files that it loads later, such as the gallery.
  await build({
    ...pageOptions,
    define: { ...options.define, FILE_HASHES: JSON.stringify(hashesIn(join(target, dirname(shell.path)))) },
    entryPoints: [{ out: shell.path, in: 'client/shell/web.ts' }],
  });
  for (const page of webPages) writePage(target, page, { scripts: [`${page.path}.js`], styles: `${page.path}.css` });
  const files = filesIn(target);
  const tag = dateTag(files);
  for (const [path, data] of Object.entries(files)) {
    const file = join(target, path);
    if (/\.(js|css|wasm)$/.test(path)) writeFileSync(`${file}.gz`, gzipSync(data, { level: 9 }));
    if (path.endsWith('.html')) writeFileSync(file, toWebPage(data.toString(), path, tag, files));
  }
}

/** Adds to a page what only the web edition has. `path` is the page's own, and `files` has all files of the edition. */
function toWebPage(page: string, path: string, tag: string, files: Record<string, Buffer>) {
  const folder = dirname(path);
  const html = path === shellPage ? toShellPage(page, tag) : addWideStyles(page, folder);
  // People open these pages at other addresses than that of their file, such as /school.
  const hasOtherAddress = [shell, ...webPages].some(other => path === `${other.path}.html`);
  return addHashes(hasOtherAddress ? addBase(html, path) : html, folder, files);
}

/** Adds their hashes to the addresses of a page's scripts and style sheets. `folder` is the page's folder. */
function addHashes(page: string, folder: string, files: Record<string, Buffer>) {
  // Names such as "part-1a2b.js" have a hash already. "/icon.svg" is outside of the edition's folder.
  const addressesWithoutHash = /(?<=<(?:script|link).* (?:src|href)=")(?!\/|part-)[^"]+/g;
  return page.replace(addressesWithoutHash, address => `${address}?ver=${hashOf(files[join(folder, address)]!)}`);
}
/** Lets a page that was opened at another address find its files in /web/. */
const addBase = (page: string, path: string) => page.replace('<head>', `<head>\n  <base href="/web/${path}">`);
/** The icon becomes part of the page, because loading it as a file of its own would take as long as a small page. */
const icon = readFileSync('client/start/icon.svg', 'utf8').replace(/\n\s*/g, '');
/** The shell's page shows the icon and a moving bar until its scripts are loaded. */
const toShellPage = (page: string, tag: string) =>
  page
    .replace('</head>', `  ${tag}\n</head>`)
    .replace('<body>', `<body><div id="loading">${icon}<div><i></i></div><a href="/login">Try again</a></div>`)
    // The phone's page has one script, which loads the others. The web edition's page names all scripts itself.
    .replace(/<script.*<\/script>/, () =>
      [...configuration, 'login'].map(name => `<script src="${name}.js"></script>`).join('\n  '),
    );
const addWideStyles = (page: string, folder: string) =>
  page.replace('</head>', `  <link rel="stylesheet" href="${relative(folder, wideStyles)}">\n</head>`);
