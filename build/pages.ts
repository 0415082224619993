/** Every page of the installed app: where it lies in the data root and the script that it starts from. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { basename, dirname, relative } from 'node:path';
import { modules } from '../client/shell/modules.ts';

export interface Page {
  /** Folder and name, without an ending. */
  path: string;
  entry: string;
  title: string;
}

const worksheets = 'client/modules/worksheets';
export const shell: Page = { path: 'app/login', entry: 'client/shell/main.ts', title: 'Orvellium' };
/** Addresses of the learning page from when staff and students had one each. */
const earlier: Record<string, string[]> = { lms: ['admin', 'stu'] };
const pages: Page[] = [
  { path: 'app/overr', entry: 'client/shell/error-page.ts', title: 'Something Went Wrong' },
  ...modules.flatMap(({ folder, pages, frame }) =>
    frame
      ? [...new Set([...Object.values(pages), ...(earlier[folder] ?? [])])].map(name => ({
          path: `${folder}/${name}`,
          entry: `client/modules/${frame.script}`,
          title: frame.caption,
        }))
      : [],
  ),
  { path: 'tandrel/level', entry: `${worksheets}/level.ts`, title: 'WorkSheet' },
  { path: 'tandrel/subject', entry: `${worksheets}/level.ts`, title: 'WorkSheet' },
  { path: 'tandrel/give', entry: `${worksheets}/give.ts`, title: 'WorkSheet' },
  { path: 'tandrel/count', entry: `${worksheets}/count.ts`, title: 'WorkSheet' },
  { path: 'tandrel/colour', entry: `${worksheets}/colour.ts`, title: 'WorkSheet' },
  { path: 'tandrel/worksheet/ac/common/completion', entry: `${worksheets}/completion.ts`, title: 'WorkSheet' },
];

export const pagesIn = (folder: string) => pages.filter(({ path }) => path.startsWith(`${folder}/`));
/** The modules that are built on their own, beside the shell. */
export const moduleFolders = modules.map(({ folder }) => folder).filter(folder => folder !== dirname(shell.path));

/** What a page loads, as paths below the root of the app. */
export interface PageFiles {
  scripts: string[];
  styles: string;
}

/** They come first on every page, and stay files of their own, so that a deployment can edit them. */
export const configuration = ['config', 'properties', 'personal'];

export function writePage(root: string, { path, title }: Page, { scripts, styles }: PageFiles) {
  const folder = dirname(path);
  const from = (file: string) => relative(folder, file);
  const type = folder === 'app' ? 'defer' : 'type="module"';
  const settings = configuration.map(name => `<script src="${from(`app/${name}.js`)}"></script>`);
  const own = scripts.map(script => `<script ${type} src="${from(script)}" blocking="render"></script>`);
  writeDocument(`${root}/${path}.html`, {
    title,
    head: [`<link rel="stylesheet" href="${from(styles)}">`, ...settings, ...own].join('\n  '),
    body: '<div id="app"></div>',
  });
}

/** The shell's page shows something before its scripts come, and then starts them itself. */
export const writeShellPage = (root: string, { path, title }: Page) =>
  writeDocument(`${root}/${path}.html`, {
    title,
    head: `<link rel="stylesheet" href="${basename(path)}.css">
  <link rel="manifest" href="/app.webmanifest">`,
    body: `<div id="app"><div id="frames"></div><div id="home"></div><div id="above"></div></div>
  <script src="first.js"></script>`,
  });

function writeDocument(file: string, { title, head, body }: { title: string; head: string; body: string }) {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(
    file,
    `<!doctype html>
<html lang="en">
<head>
  <meta charset="utf-8">
  <meta name="viewport" content="width=device-width, initial-scale=1, interactive-widget=resizes-content">
  <title>${title}</title>
  <link rel="icon" href="/icon.svg">
  ${head}
</head>
<body>${body}</body>
</html>
`,
  );
}
