/** Lists the HTML pages of the installed app, and writes them. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { basename, dirname, relative } from 'node:path';
import { type Module, modules } from '../client/shell/modules.ts';

export interface Page {
  /** The page's folder and name below the root of the app, without an ending: "chat/index". */
  path: string;
  /** The file from which the page's script is built. */
  entry: string;
  title: string;
}

const worksheets = 'client/modules/worksheets';
export const shell: Page = { path: 'app/login', entry: 'client/shell/main.ts', title: 'Orvellium' };
/**
 * Pages that older links still use, by their folders. The learning module once had a page for staff and one for
 * students.
 */
const formerPages: Record<string, string[]> = { lms: ['admin', 'stu'] };
/**
 * The pages of a module that has a frame. Schools and coaching institutes can have the same page, which is listed once.
 */
function pagesOfModule({ folder, pages, frame }: Module): Page[] {
  if (!frame) return [];
  const names = new Set([...Object.values(pages), ...(formerPages[folder] ?? [])]);
  const entry = `client/modules/${frame.script}`;
  return Array.from(names, name => ({ path: `${folder}/${name}`, entry, title: frame.caption }));
}
const pages: Page[] = [
  { path: 'app/overr', entry: 'client/shell/error-page.ts', title: 'Something Went Wrong' },
  ...modules.flatMap(pagesOfModule),
  // The pages of the worksheets, whose folder is called "tandrel". The script `level.ts` draws two of them: the list of
  // subjects, and the worksheets of one subject.
  { path: 'tandrel/level', entry: `${worksheets}/level.ts`, title: 'WorkSheet' },
  { path: 'tandrel/subject', entry: `${worksheets}/level.ts`, title: 'WorkSheet' },
  { path: 'tandrel/give', entry: `${worksheets}/give.ts`, title: 'WorkSheet' },
  { path: 'tandrel/count', entry: `${worksheets}/count.ts`, title: 'WorkSheet' },
  { path: 'tandrel/colour', entry: `${worksheets}/colour.ts`, title: 'WorkSheet' },
  { path: 'tandrel/worksheet/ac/common/completion', entry: `${worksheets}/completion.ts`, title: 'WorkSheet' },
];

export const pagesIn = (folder: string) => pages.filter(({ path }) => path.startsWith(`${folder}/`));
/** The folders of the modules. The list `modules` also has the shell, which is built in another way. */
export const moduleFolders = modules.map(({ folder }) => folder).filter(folder => folder !== dirname(shell.path));

/** The files that a page loads, as paths below the root of the app. */
export interface PageFiles {
  scripts: string[];
  styles: string;
}

/** Scripts with settings, which every page loads first. They are not bundled, so that a deployment can edit them. */
export const configuration = ['config', 'properties', 'personal'];

export function writePage(root: string, { path, title }: Page, { scripts, styles }: PageFiles) {
  const folder = dirname(path);
  const linkTo = (file: string) => relative(folder, file);
  // A page of the shell has a single script. The scripts of a module import each other, which only ES modules can.
  const loading = folder === 'app' ? 'defer' : 'type="module"';
  const settings = configuration.map(name => `<script src="${linkTo(`app/${name}.js`)}"></script>`);
  // With `blocking="render"` the browser shows nothing before the scripts have run.
  const pageScripts = scripts.map(script => `<script ${loading} src="${linkTo(script)}" blocking="render"></script>`);
  writeDocument(`${root}/${path}.html`, {
    title,
    head: [`<link rel="stylesheet" href="${linkTo(styles)}">`, ...settings, ...pageScripts].join('\n  '),
    body: '<div id="app"></div>',
  });
}

/** Writes the shell's page. Its first script shows something at once and then loads the others itself. */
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
