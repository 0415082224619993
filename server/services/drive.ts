/** Managing the drive: adding and editing folders, adding and removing files. */
import { readStoredList } from '../../contract/attachments.ts';
import { driveService } from '../../contract/services/drive.ts';
import { withChanges } from '../domain/changes.ts';
import { addFiles, classesOf, removeFile, saveFolder } from '../domain/drive.ts';
import { ownFiles } from '../domain/files.ts';
import { invalid, nothingWritten, tooManyFiles } from '../domain/refusals.ts';
import { signedKey } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

const mostFiles = 10;

serve(driveService, {
  addFolder(caller, { name, access, classes }) {
    // The id 0 stands for a new folder. `saveFolder` returns the id that it got, or why it can't be saved.
    const saved = saveFolder(caller, { id: 0, name, access }, classes);
    return typeof saved === 'number' ? { id: saved, key: signedKey('folder', saved) } : saved;
  },
  changeFolder(caller, { folder, name, access, classes, changed }) {
    const entered = withChanges(folder, { id: folder.id, name, access }, changed);
    // A call without `changed` saves everything. Otherwise the classes stay as they are, unless the person has edited them
    // or the access.
    const keepsClasses = changed && !/access|classes/.test(changed);
    const saved = saveFolder(caller, entered, keepsClasses ? undefined : classes);
    return typeof saved === 'number' ? {} : saved;
  },
  folder(caller, { folder }) {
    const { name, access } = folder;
    const classIds = classesOf(caller, folder).map(({ id }) => id);
    // Both lists of the reply have at most one row.
    return { folders: [{ name, access }], classes: access === 'classes' ? [{ classes: classIds.join(',') }] : [] };
  },
  addFiles(caller, { folder, files: list }) {
    const files = readStoredList(list);
    if (!files.length) return nothingWritten;
    if (files.length > mostFiles) return tooManyFiles;
    const areAllOwn = ownFiles(caller, list, mostFiles) !== undefined;
    if (!areAllOwn) return invalid;
    addFiles(caller, folder, files);
    return {};
  },
  removeFile(caller, { file }) {
    removeFile(caller, file);
    return {};
  },
});
