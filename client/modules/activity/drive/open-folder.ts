/**
 * The open folder of the drive. Its rows are stored on the device, so a folder that was open before can be read
 * offline.
 */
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
  /** The encoded id, which calls to the server need. */
  key: string;
  name: string;
  /** The number of files in a folder. A file itself has "-1" here. */
  fileCount: string;
}
const countOfFile = '-1';
export const isFile = ({ fileCount }: DriveRow) => fileCount === countOfFile;

export type Folder = Pick<DriveRow, 'id' | 'key' | 'name'>;
/** The root is no folder of the server. On the device, the rows in it have its id as their `parent`. */
const root: Folder = { id: '-1', key: '', name: 'Drive' };
export const drive = store({
  /** The folders from the root to the open one. */
  path: [root],
  /** The rows of the open folder, undefined while it isn't known what the folder contains. */
  rows: undefined as DriveRow[] | undefined,
  /** The keys of the files in the open folder that the account can remove, by their ids. */
  removableKeys: new Map<string, string>(),
  failed: false,
});
export const currentFolder = () => drive.path.at(-1)!;
const isRoot = (path: readonly Folder[]) => path.length === 1;

/** SQL for the rows in a folder. `level` is 1 for the rows in the root. */
const contentCondition = (parent: string, level: number) => ({
  sql: `AND ${columns.level}=? AND ${columns.parent}=?`,
  values: [String(level), parent],
});
const folderRecord = (folder: DriveFolder, parent: string, level: number) => ({
  id: String(folder.id),
  key: folder.key,
  parent,
  name: folder.name,
  fileCount: String(folder.fileCount),
  level: String(level),
});
/** Returns statements that store the folders on the top level, which come with the dashboard's reply. */
export const storeTopFolders = (folders: readonly DriveFolder[]) =>
  replaceOwn(
    driveEntries,
    folders.map(folder => folderRecord(folder, root.id, 1)),
    contentCondition(root.id, 1),
  );

/**
 * Shows the rows of the open folder that are stored on the device. If there are none, the folder is either empty, or the
 * device has never loaded its rows. It is empty if the rows `wereSent`.
 */
async function showStoredRows({ wereSent }: { wereSent: boolean }) {
  const { path } = drive;
  const condition = contentCondition(currentFolder().id, path.length);
  const rows = await ownRows<DriveRow>(driveEntries, { ...condition, sql: `${condition.sql} ORDER BY rowid` });
  const isStillOpen = path === drive.path;
  if (isStillOpen) drive.rows = rows.length || wereSent ? rows : undefined;
}

/** The server sends the folders in the root with the dashboard, and those in any other folder when it is opened. */
let topFoldersWereSent = false;
/** Called by the dashboard, before and after its reply is stored. */
export async function showTopFolders({ answered }: { answered: boolean }) {
  topFoldersWereSent ||= answered;
  if (isRoot(drive.path)) return showStoredRows({ wereSent: topFoldersWereSent });
  if (!answered) return;
  // The office may have made the open folder, or the one around it, one for other people. Its rows would stay on view.
  const [, topFolder] = drive.path;
  const topFolders = await ownRows<DriveRow>(driveEntries, contentCondition(root.id, 1));
  const isListed = topFolders.some(({ id }) => id === topFolder!.id);
  const isStillOpen = drive.path[1] === topFolder;
  if (!isStillOpen) return;
  if (!isListed) return leaveFolder();
  // The news may be of files in the open folder. The dashboard doesn't wait for them.
  void refreshDrive();
}
/** Loads the open folder again. */
export const refreshDrive = () => openFolder(drive.path);
/** Shows the folders on the top level again. */
export async function leaveFolder() {
  if (!isRoot(drive.path)) await openFolder([root]);
}

export async function openFolder(path: Folder[]) {
  const isReload = path === drive.path;
  if (!isReload) drive.rows = undefined;
  Object.assign(drive, { path, failed: false });
  await showStoredRows({ wereSent: !!drive.rows || (isRoot(path) && topFoldersWereSent) });
  const { id: parent, key } = path.at(-1)!;
  // The root has no key.
  if (!key) return;
  const level = path.length;
  /** False once the person has opened another folder, while this one was still loading. */
  const isStillOpen = () => path === drive.path;
  // A reload follows any news of the institute. The person may be in the chat by then, and needs no progress bar there.
  const reply = await ask(server.folder({ folder: key }, { silent: isReload }), { quiet: true });
  if (!reply) {
    // A folder that is known to be empty stays so.
    if (isStillOpen()) drive.failed = !drive.rows;
    return;
  }
  const files = reply.files.map(({ id, key, name }) => ({
    id,
    key,
    parent,
    name,
    fileCount: countOfFile,
    level: String(level),
  }));
  const removableFiles = reply.files.filter(({ mayRemove }) => mayRemove);
  if (isStillOpen()) drive.removableKeys = new Map(removableFiles.map(({ id, key }) => [id, key]));
  const folders = reply.folders.map(folder => folderRecord(folder, parent, level));
  await sql(replaceOwn(driveEntries, [...folders, ...files], contentCondition(parent, level)));
  if (isStillOpen()) await showStoredRows({ wereSent: true });
}
