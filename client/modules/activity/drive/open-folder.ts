/** The folder of the drive that is open, from the server and from the device: one opened before can be read offline. */
import { type DriveFolder, feedService } from '../../../../contract/services/feed.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { sql } from '../../../kit/cache.ts';
import { store } from '../../../kit/draw.ts';
import { ownRows, replaceOwn } from '../cache.ts';

const server = serviceOf(feedService);

export interface DriveRow {
  drvid: string;
  edrvid: string;
  name: string;
  /** How many files a folder holds; "-1" marks a file. */
  fcnt: string;
}
type Folder = Pick<DriveRow, 'drvid' | 'edrvid' | 'name'>;
const root: Folder = { drvid: '-1', edrvid: '', name: 'Drive' };
export const drive = store({
  /** From the root to the folder on view. */
  path: [root],
  rows: undefined as DriveRow[] | undefined,
  failed: false,
});
export const current = () => drive.path.at(-1)!;

const inFolder = (parent: string, level: number) => ({
  sql: 'AND lvl=? AND parntid=?',
  values: [String(level), parent],
});
const folderRecord = (folder: DriveFolder, parent: string, level: number) => ({
  drvid: String(folder.id),
  edrvid: folder.key,
  parntid: parent,
  name: folder.name,
  fcnt: String(folder.files),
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
  const { path } = drive;
  const which = inFolder(current().drvid, path.length);
  const rows = await ownRows<DriveRow>('Drive', { ...which, sql: `${which.sql} ORDER BY id` });
  // Another folder was opened meanwhile.
  if (path === drive.path) drive.rows = rows.length || answered ? rows : undefined;
}

/** The server has told the folders of the first level. */
let told = false;
/** They come with the dashboard. */
export async function showDrive(answered: boolean) {
  told ||= answered;
  if (drive.path.length === 1) await showFolder(told);
}
/** Asks for the folder on view anew. */
export const refreshDrive = () => openFolder(drive.path);

export async function openFolder(path: Folder[]) {
  if (path !== drive.path) drive.rows = undefined;
  Object.assign(drive, { path, failed: false });
  await showFolder(told && path.length === 1);
  const { drvid, edrvid } = path.at(-1)!;
  if (!edrvid) return;
  const level = path.length;
  const reply = await ask(server.folder({ folder: edrvid }), { quiet: true });
  if (!reply) {
    if (path === drive.path) drive.failed = true;
    return;
  }
  const files = reply.files.map(({ id, key, name }) => ({
    drvid: id,
    edrvid: key,
    parntid: drvid,
    name,
    fcnt: '-1',
    lvl: String(level),
  }));
  const folders = reply.folders.map(folder => folderRecord(folder, drvid, level));
  await sql(replaceOwn('Drive', [...folders, ...files], inFolder(drvid, level)));
  if (path === drive.path) await showFolder(true);
}
