/** The folder of the drive that is open, from the server and from the device: one opened before can be read offline. */
import { type DriveFolder, feedService } from '../../../../contract/services/feed.ts';
import { driveEntries } from '../../../../contract/tables.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { sql } from '../../../kit/cache.ts';
import { store } from '../../../kit/draw.ts';
import { ownRows, replaceOwn } from '../cache.ts';

const server = serviceOf(feedService);
const { columns } = driveEntries;

export interface DriveRow {
  id: string;
  key: string;
  name: string;
  /** How many files a folder holds; "-1" marks a file. */
  files: string;
}
type Folder = Pick<DriveRow, 'id' | 'key' | 'name'>;
const root: Folder = { id: '-1', key: '', name: 'Drive' };
export const drive = store({
  /** From the root to the folder on view. */
  path: [root],
  rows: undefined as DriveRow[] | undefined,
  /** The files on view that this account has put there, with their keys. */
  own: new Map<string, string>(),
  failed: false,
});
export const currentFolder = () => drive.path.at(-1)!;

const contentCondition = (parent: string, level: number) => ({
  sql: `AND ${columns.level}=? AND ${columns.parent}=?`,
  values: [String(level), parent],
});
const folderRecord = (folder: DriveFolder, parent: string, level: number) => ({
  id: String(folder.id),
  key: folder.key,
  parent,
  name: folder.name,
  files: String(folder.files),
  level: String(level),
});
/** The folders of the first level, as the dashboard brings them. */
export const storeTopFolders = (folders: readonly DriveFolder[]) =>
  replaceOwn(
    driveEntries,
    folders.map(folder => folderRecord(folder, root.id, 1)),
    contentCondition(root.id, 1),
  );

/** Draws the folder on view from what the device has of it; that it is empty only the server's answer can tell. */
async function showFolder(answered: boolean) {
  const { path } = drive;
  const which = contentCondition(currentFolder().id, path.length);
  const rows = await ownRows<DriveRow>(driveEntries, { ...which, sql: `${which.sql} ORDER BY rowid` });
  // Another folder was opened meanwhile.
  if (path === drive.path) drive.rows = rows.length || answered ? rows : undefined;
}

/** The server has told the folders of the first level. */
let hasTopFolders = false;
/** They come with the dashboard. */
export async function showTopFolders(answered: boolean) {
  hasTopFolders ||= answered;
  if (drive.path.length === 1) await showFolder(hasTopFolders);
}
/** Asks for the folder on view anew. */
export const refreshDrive = () => openFolder(drive.path);

export async function openFolder(path: Folder[]) {
  if (path !== drive.path) drive.rows = undefined;
  Object.assign(drive, { path, failed: false });
  await showFolder(hasTopFolders && path.length === 1);
  const { id: parent, key } = path.at(-1)!;
  if (!key) return;
  const level = path.length;
  const reply = await ask(server.folder({ folder: key }), { quiet: true });
  if (!reply) {
    if (path === drive.path) drive.failed = true;
    return;
  }
  const files = reply.files.map(({ id, key, name }) => ({
    id,
    key,
    parent,
    name,
    files: '-1',
    level: String(level),
  }));
  drive.own = new Map(reply.files.flatMap(({ id, key, own }) => (own ? [[id, key]] : [])));
  const folders = reply.folders.map(folder => folderRecord(folder, parent, level));
  await sql(replaceOwn(driveEntries, [...folders, ...files], contentCondition(parent, level)));
  if (path === drive.path) await showFolder(true);
}
