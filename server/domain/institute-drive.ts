/** Applies what an institute's file says about the folders of its drive. */
import type { Institute } from '../institute-file.ts';
import { store } from '../store/store.ts';
import { accessLetters } from './drive.ts';
import { findBranch } from './institute-branches.ts';
import { type InstituteInWork, type NamedRow, type Report, syncRows } from './institute-rows.ts';

type Folders = Institute['branches'][number]['value']['drive folders'];

/**
 * Adds the folders that the file names to the drive, for everybody. Folders of the first level are never deleted here,
 * because the office manages them in the app. Folders inside them are deleted when the file doesn't name them and they
 * are empty.
 */
export function saveDriveFolders({ branches }: Institute, { id, report, isUnchanged, lastFile }: InstituteInWork) {
  for (const { name: branchName, value: branchInFile } of branches) {
    const branch = findBranch(id, branchName).id;
    const branchBefore = lastFile?.branches.find(({ name }) => name === branchName)?.value;
    const foldersBefore = branchBefore?.['drive folders'] ?? [];
    for (const { name, value: foldersInside } of branchInFile['drive folders']) {
      // A colleague may have a private folder of this name.
      const storedFolder = store.one<{ id: number }>(
        `select id from drive_folder
         where branch = ? and parent is null and lower(name) = lower(?) and access <> '${accessLetters.owner}'`,
        branch,
        name,
      )?.id;
      const wasInLastFile = foldersBefore.some(before => before.name === name);
      if (!storedFolder && wasInLastFile) {
        // Somebody who has changed nothing about the folders in the file need not read this again.
        if (!isUnchanged)
          report.push(`The folder ${name} of ${branchName} was renamed in the app or made private there.`);
        continue;
      }
      if (!storedFolder) report.push(`${branchName} has the folder ${name}.`);
      const parent = storedFolder ?? store.add('drive_folder', { branch, name, access: accessLetters.everybody });
      saveFoldersIn({ branch, parent }, foldersInside, report);
    }
  }
}
const isEmptyFolder = (id: number) =>
  !store.one('select 1 from drive_file where folder = ? union all select 1 from drive_folder where parent = ?', id, id);
/** Makes the folders inside a folder the same as in the file. */
function saveFoldersIn(where: { branch: number; parent: number }, folders: Folders, report: Report) {
  const wanted = folders.map(({ name }) => ({ name, access: accessLetters.everybody }));
  syncRows({ table: 'drive_folder', where, what: 'the folder' }, wanted, report, isEmptyFolder);
  for (const { name, value: foldersInside } of folders) {
    const { id } = store.one<NamedRow>(
      'select id, name from drive_folder where parent = ? and name = ?',
      where.parent,
      name,
    )!;
    saveFoldersIn({ branch: where.branch, parent: id }, foldersInside, report);
  }
}
