/**
 * The web edition: the app's own pages as a server can hand them out, with what only a wide window needs, and a shell and
 * styles for it. A page names its files with their hashes, as its later parts are named already, so that a browser asks again for those alone
 * that changed.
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
const wide = 'app/wide.css';
/** Pages with an address of their own, which the app does without. */
const own: Page[] = [
  { path: 'portal/portal', entry: 'client/portal/portal.ts', title: 'Orvellium' },
  { path: 'workbench/workbench', entry: 'client/workbench/workbench.ts', title: 'Workbench' },
];

const stampOf = (data: Uint8Array) => createHash('sha256').update(data).digest('hex').slice(0, 12);
/** By kind and name, as pages ask for them. */
const stampsOf = (folder: string) =>
  Object.fromEntries(
    Object.entries(filesIn(folder)).map(([path, data]) => [
      `${extname(path).slice(1)}-${basename(path, extname(path))}`,
      stampOf(data),
    ]),
  );

const months = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ');
/** Everybody signs in once more after a new build: it has the day on which what it consists of was built first. */
function buildMark(files: Record<string, Uint8Array>) {
  const parts = stampOf(
    Buffer.from(
      Object.keys(files)
        .sort()
        .map(path => path + stampOf(files[path]!))
        .join(),
    ),
  );
  const mark = (day: string) => `<meta name="edate" content="${day}" data-of="${parts}">`;
  const before = existsSync('dist/web') ? readFileSync(`dist/web/${shellPage}`, 'utf8') : '';
  const [same] = new RegExp(mark('[^"]+')).exec(before) ?? [];
  const today = new Date();
  return same ?? mark(`${String(today.getDate()).padStart(2, '0')}-${months[today.getMonth()]}-${today.getFullYear()}`);
}

/** The browser then compiles a script beside the page's own work, not function by function while the page waits. */
const compiledAhead = '//# allFunctionsCalledOnLoad';

export async function buildWeb(shared: BuildOptions, app: string, target: string) {
  const options = { ...shared, banner: { js: compiledAhead } };
  rmSync(target, { recursive: true, force: true });
  // The modules' scripts are made anew, with what the phone's leave out.
  cpSync(app, target, { recursive: true, filter: path => !/[/]part-[^/]+$/.test(path) });
  await Promise.all(moduleFolders.map(folder => buildModule(options, target, pagesIn(folder))));
  await build({
    ...options,
    define: { ...options.define, STAMPS: JSON.stringify(stampsOf(join(app, dirname(shell.path)))) },
    outdir: target,
    external: ['/icon.svg'],
    entryPoints: [
      { out: shell.path, in: 'client/shell/web.ts' },
      { out: 'app/gallery', in: 'client/shell/gallery-page.ts' },
      { out: wide.replace('.css', ''), in: 'client/wide.css' },
      ...own.map(({ path, entry }) => ({ out: path, in: entry })),
    ],
  });
  for (const page of own) writePage(target, page, { scripts: [`${page.path}.js`], styles: `${page.path}.css` });
  const files = filesIn(target);
  const mark = buildMark(files);
  for (const [path, data] of Object.entries(files)) {
    const place = join(target, path);
    if (/\.(js|css|wasm)$/.test(path)) writeFileSync(`${place}.gz`, gzipSync(data, { level: 9 }));
    if (!path.endsWith('.html')) continue;
    const folder = dirname(path);
    const wanted = path === shellPage ? startAtOnce(String(data), mark) : widen(String(data), folder);
    const page = [shell, ...own].some(one => path === `${one.path}.html`) ? fixed(wanted, path) : wanted;
    const addresses = /(?<=<(?:script|link).* (?:src|href)=")(?!\/|part-)[^"]+/g;
    writeFileSync(
      place,
      page.replace(addresses, address => `${address}?ver=${stampOf(files[join(folder, address)]!)}`),
    );
  }
}

/** Its addresses differ, its files lie in one place. */
const fixed = (page: string, path: string) => page.replace('<head>', `<head>\n  <base href="/web/${path}">`);
/** Within the page: as a picture of its own it would take the browser as long as a small page. */
const drawing = readFileSync('client/start/icon.svg', 'utf8').replace(/\n\s*/g, '');
/** No list was drawn before that could be shown first: until its scripts have come, the page says that they do. */
const startAtOnce = (page: string, mark: string) =>
  page
    .replace('</head>', `  ${mark}\n</head>`)
    .replace('<body>', `<body><div id="loading">${drawing}<div><i></i></div><a href="/login">Try again</a></div>`)
    .replace(/<script.*<\/script>/, () =>
      [...configuration, 'login'].map(name => `<script src="${name}.js"></script>`).join('\n  '),
    );
const widen = (page: string, folder: string) =>
  page.replace('</head>', `  <link rel="stylesheet" href="${relative(folder, wide)}">\n</head>`);
