/** Managing the drive: adding and editing folders on the top level, adding and removing files. */
import { html } from 'lit-html';
import { type Attachment, toNameAndSize } from '../../../../contract/attachments.ts';
import { text } from '../../../../contract/rules.ts';
import { driveService } from '../../../../contract/services/drive.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { composerFor } from '../../../kit/composer.ts';
import { splitChoices } from '../../../kit/fields.ts';
import { forgetCopy } from '../../../kit/files/register.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { askSure, go } from '../../../kit/screens.ts';
import { optionsFromLabels, optionsOf } from '../../../kit/select.ts';
import { refreshDashboard } from '../dashboard/dashboard.ts';
import { institute } from '../institute.ts';
import { moduleTexts } from '../texts.ts';
import { refreshDrive } from './open-folder.ts';

const server = serviceOf(driveService);

const createFolderForm = ({ needsClass = true } = {}) =>
  createForm([
    { name: 'name', label: 'Name', rule: text(1, 50) },
    {
      name: 'access',
      label: 'Access',
      kind: 'choice',
      initialValue: 'everybody',
      options: optionsFromLabels({ everybody: 'All', classes: 'Student', staff: 'Employee', owner: 'Self' }),
      oldDraftValues: { A: 'everybody', S: 'classes', T: 'staff', F: 'owner' },
    },
    {
      name: 'classes',
      label: 'Class',
      kind: 'several',
      options: () => optionsOf(institute.classes),
      isShown: ({ access }) => access === 'classes',
      check: classes => (needsClass && !classes ? 'Kindly select a class' : undefined),
    },
  ]);

export function addFolder() {
  const form = createFolderForm();
  form.openDraft('folder new');
  go(
    formScreen({
      title: 'Add Folder',
      form,
      async save({ name, access, classes }) {
        const call = server.addFolder({ name, access, classes: splitChoices(classes) }, form);
        // A colleague may have just added a folder with this name. The folders come with the dashboard, so that is read
        // again after a failure too.
        const saved = await ask(call, { successText: texts.added, onFailure: refreshDashboard });
        if (saved) await refreshDashboard();
        return saved;
      },
    }),
  );
}
export async function editFolder(id: string) {
  const reply = await ask(server.folder({ folder: id }), { coversPage: true });
  const folder = reply?.folders[0];
  if (!folder) return;
  // The reply has a row with classes only if the folder is for some classes. Its text is empty if all of them are of
  // another school year. Such a folder can be saved without a class, so that people can still rename it.
  const storedClasses = reply.classes[0]?.classes;
  const form = createFolderForm({ needsClass: storedClasses !== '' });
  form.openDraft(`folder ${id} details`, { ...folder, classes: storedClasses ?? '' });
  go(
    formScreen({
      title: 'Edit Folder',
      form,
      closesAfterSave: true,
      async save({ name, access, classes }) {
        const call = server.changeFolder({
          folder: id,
          name,
          access,
          classes: splitChoices(classes),
          changed: form.changed(),
        });
        const saved = await ask(call, { successText: texts.updated });
        if (saved) await refreshDashboard();
        return saved;
      },
    }),
  );
}

export function addFiles(folderId: string, folderName: string) {
  const composer = composerFor(`folder ${folderId}`, {
    module: 'DRVE',
    maxFiles: 10,
    nothingToSend: moduleTexts.nothingToPost,
    tooMany: moduleTexts.tooManyFiles,
  });
  async function save() {
    if (!(await composer.isReady())) return;
    const { files } = composer;
    // The server reads only the text in `files`, which also has the ids and names.
    const call = server.addFiles(
      {
        folder: folderId,
        ids: files.map(file => file.id),
        names: files.map(toNameAndSize),
        files: composer.filesText(),
      },
      composer,
    );
    if (!(await ask(call, { successText: 'Files Saved Successfully' }))) return;
    composer.reset();
    await refreshDashboard();
  }
  go({
    title: 'Add Files',
    hidesMenu: true,
    actions: () => [{ label: 'Save', run: save }],
    view: () => html`<div class="form"><p>To the folder <b>${folderName}</b></p>${composer.view()}</div>`,
  });
}

/** `key` is the key of the file's entry in the folder. */
export async function removeFile(key: string, { id, name }: Attachment) {
  if (!(await askSure(`Delete: ${name}`, { danger: true }))) return;
  if (await ask(server.removeFile({ file: key }), { successText: texts.deleted }))
    await Promise.all([forgetCopy(id), refreshDrive()]);
}
