/** The institute's drive: who sees a folder sees what lies in it. */
import { toNames } from '../../contract/attachments.ts';
import type { DriveFile, DriveFolder } from '../../contract/services/feed.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { opaque, reveal } from './secrets.ts';

interface FolderRow {
  id: number;
  branch: number;
  parent: number | null;
  name: string;
  access: string;
  owner: number | null;
  files: number;
}
const folderQuery = 'select f.*, (select count(*) from drive_file d where d.folder = f.id) files from drive_folder f';

function sees(caller: Caller, { id, branch, access, owner }: FolderRow) {
  if (branch !== caller.branch) return false;
  if (owner === caller.account || access === 'A') return true;
  if (access === 'T') return !caller.student;
  if (access !== 'S') return false;
  return caller.admin || !!store.one('select 1 from drive_class where folder = ? and class = ?', id, caller.class);
}

const asFolder = ({ id, parent, name, files }: FolderRow): DriveFolder => ({
  id,
  xd: opaque('folder', id),
  parentId: parent,
  name,
  fileCount: files,
});

export const topFolders = (caller: Caller) =>
  store
    .all<FolderRow>(`${folderQuery} where f.branch = ? and f.parent is null order by f.name, f.id`, caller.branch)
    .filter(folder => sees(caller, folder))
    .map(asFolder);

/** What lies in a folder, or nothing when the folder or one around it is not for the caller. */
export function openFolder(caller: Caller, key: string): { drive: DriveFolder[]; fileList: DriveFile[] } | undefined {
  const id = reveal('folder', key);
  const find = (folder: number | string) => store.one<FolderRow>(`${folderQuery} where f.id = ?`, folder);
  const folder = id && find(id);
  if (!folder) return undefined;
  for (let around: FolderRow | undefined = folder; around; around = around.parent ? find(around.parent) : undefined)
    if (!sees(caller, around)) return undefined;
  const inside = store.all<FolderRow>(
    `${folderQuery} where f.branch = ? and f.parent = ? order by f.name, f.id`,
    folder.branch,
    folder.id,
  );
  const files = store.all<{ file: string; name: string; size: number }>(
    'select file, name, size from drive_file where folder = ? order by id',
    folder.id,
  );
  return {
    drive: inside.filter(one => sees(caller, one)).map(asFolder),
    fileList: files.map(({ file, name, size }) => ({
      fileId: file,
      eFileId: opaque('file', file),
      name: toNames({ name, size, duration: '' }),
    })),
  };
}
