/** The drive's folders, as those see them who look after it. */
import { readStoredList } from '../../contract/attachments.ts';
import { driveService } from '../../contract/services/drive.ts';
import { withChanges } from '../domain/changes.ts';
import { addFiles, classesOf, removeFile, saveFolder } from '../domain/drive.ts';
import { ownFiles } from '../domain/files.ts';
import { invalid, nothingWritten, tooManyFiles } from '../domain/refusals.ts';
import { opaque } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

const mostFiles = 10;

serve(driveService, {
  addFolder(caller, { name, access, classes }) {
    const saved = saveFolder(caller, { id: 0, name, access }, classes);
    return typeof saved === 'number' ? { id: saved, key: opaque('folder', saved) } : saved;
  },
  changeFolder(caller, { folder, name, access, classes, changed }) {
    const entered = withChanges(folder, { id: folder.id, name, access }, changed);
    // Who sees it is one choice.
    const keeps = changed && !/access|classes/.test(changed);
    const saved = saveFolder(caller, entered, keeps ? undefined : classes);
    return typeof saved === 'number' ? {} : saved;
  },
  folder(caller, { folder }) {
    const { name, access } = folder;
    const classes = classesOf(caller, folder).map(({ id }) => id);
    return { folders: [{ name, access }], classes: access === 'classes' ? [{ classes: classes.join(',') }] : [] };
  },
  addFiles(caller, { folder, files: list }) {
    const files = readStoredList(list);
    if (!files.length) return nothingWritten;
    if (files.length > mostFiles) return tooManyFiles;
    if (!ownFiles(caller, list, mostFiles)) return invalid;
    addFiles(caller, folder, files);
    return {};
  },
  removeFile(caller, { file }) {
    removeFile(caller, file);
    return {};
  },
});
