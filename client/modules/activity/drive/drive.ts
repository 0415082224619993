/** The institute's drive: folders in folders, and files that open in place. A folder opened before can be read offline. */
import { html, type TemplateResult } from 'lit-html';
import { readNames } from '../../../../contract/attachments.ts';
import { type DriveFolder, dwrFCMService } from '../../../../contract/services/feed.ts';
import { connection, serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { hueOf } from '../../../kit/avatar.ts';
import { sql } from '../../../kit/cache.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { noRows, notLoaded } from '../../../kit/no-rows.ts';
import { ownRows, replaceOwn } from '../cache.ts';
import { may } from '../institute.ts';

const server = serviceOf(dwrFCMService);

interface DriveRow {
  drvid: string;
  edrvid: string;
  name: string;
  /** How many files a folder holds; "-1" marks a file. */
  fcnt: string;
}
type Folder = Pick<DriveRow, 'drvid' | 'edrvid' | 'name'>;
const root: Folder = { drvid: '-1', edrvid: '', name: 'Drive' };
const state = store({
  /** From the root to the folder on view. */
  path: [root],
  rows: undefined as DriveRow[] | undefined,
  failed: false,
});
const current = () => state.path.at(-1)!;

const inFolder = (parent: string, level: number) => ({
  sql: 'AND lvl=? AND parntid=?',
  values: [String(level), parent],
});
const folderRecord = (folder: DriveFolder, parent: string, level: number) => ({
  drvid: String(folder.id),
  edrvid: folder.xd,
  parntid: parent,
  name: folder.name,
  fcnt: String(folder.fileCount),
  lvl: String(level),
});
/** The folders of the first level, as the dashboard brings them. */
export const keepFolders = (folders: readonly DriveFolder[]) =>
  replaceOwn(
    'Drive',
    folders.map(folder => folderRecord(folder, root.drvid, 1)),
    inFolder(root.drvid, 1),
  );

/** Draws the folder on view from what the device has of it; that it is empty only the server's answer can tell. */
async function showFolder(answered: boolean) {
  const { path } = state;
  const which = inFolder(current().drvid, path.length);
  const rows = await ownRows<DriveRow>('Drive', { ...which, sql: `${which.sql} ORDER BY id` });
  // Another folder was opened meanwhile.
  if (path === state.path) state.rows = rows.length || answered ? rows : undefined;
}

/** The server has told the folders of the first level. */
let told = false;
/** They come with the dashboard. */
export async function showDrive(answered: boolean) {
  told ||= answered;
  if (state.path.length === 1) await showFolder(told);
}
/** Asks for the folder on view anew. */
export const refreshDrive = () => open(state.path);

async function open(path: Folder[]) {
  if (path !== state.path) state.rows = undefined;
  Object.assign(state, { path, failed: false });
  await showFolder(told && path.length === 1);
  const { drvid, edrvid } = path.at(-1)!;
  if (!edrvid) return;
  const level = path.length;
  const reply = await ask(server.getFldrData({ folder: edrvid }), { quiet: true });
  if (!reply) {
    if (path === state.path) state.failed = true;
    return;
  }
  const files = reply.fileList.map(({ fileId, eFileId, name }) => ({
    drvid: fileId,
    edrvid: eFileId,
    parntid: drvid,
    name,
    fcnt: '-1',
    lvl: String(level),
  }));
  const folders = reply.drive.map(folder => folderRecord(folder, drvid, level));
  await sql(replaceOwn('Drive', [...folders, ...files], inFolder(drvid, level)));
  if (path === state.path) await showFolder(true);
}

/** Folders of the first level are looked after by those who may. */
const mayKeep = () => state.path.length === 1 && may('mnMnu_32');
const folders = () => import('./folders.ts');

const folderRow = (folder: DriveRow) => {
  const keeps = mayKeep();
  return html`<li class="record"><button class="row" @click=${() => open([...state.path, folder])}>
    <span class="kind tone" style=${hueOf(folder.name)}>${icon('folder')}</span>
    <span class="text"><b>${folder.name}</b></span>
    ${keeps ? '' : icon('next')}</button>${
      keeps
        ? html`<button class="tool" aria-label="Edit ${folder.name}" @click=${async () => (await folders()).editFolder(folder.drvid)}>
              ${icon('edit')}</button>
            <button class="tool" aria-label="Add files to ${folder.name}"
              @click=${async () => (await folders()).addFiles(folder.drvid, folder.name)}>${icon('handOn')}</button>`
        : ''
    }</li>`;
};

const none = () =>
  state.failed && connection.online ? notLoaded(() => open(state.path)) : noRows('folder', !!state.rows);

export function driveView(): TemplateResult {
  const { path, rows = [] } = state;
  const inside = rows.filter(row => row.fcnt !== '-1');
  const files = rows.filter(row => row.fcnt === '-1').map(({ drvid, name }) => readNames(drvid, name));
  return html`
    ${
      path.length > 1
        ? html`<nav class="trail" aria-label="Folders">${path.map((folder, at) =>
            folder === current()
              ? html`<b aria-current="location">${folder.name}</b>`
              : html`<button @click=${() => open(path.slice(0, at + 1))}>${folder.name}</button>${icon('next')}`,
          )}</nav>`
        : ''
    }
    ${
      mayKeep()
        ? html`<button class="add-folder" @click=${async () => (await folders()).addFolder()}>${icon('plus')}Add Folder</button>`
        : ''
    }
    ${inside.length ? html`<ul class="list" aria-label="Folders">${inside.map(folderRow)}</ul>` : ''}
    ${files.length ? html`<div class="drive-files">${showAttachments(files)}</div>` : ''}
    ${rows.length ? '' : none()}`;
}
