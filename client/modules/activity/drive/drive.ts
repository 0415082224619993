/** The institute's drive: folders in folders, and files that open in place. */
import { html, type TemplateResult } from 'lit-html';
import { type Attachment, readNameAndSize } from '../../../../contract/attachments.ts';
import { connection } from '../../../frame/server.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { hueStyle } from '../../../kit/avatar.ts';
import { icon } from '../../../kit/icons.ts';
import { noRowsYet, notLoaded } from '../../../kit/no-rows.ts';
import { may } from '../institute.ts';
import { currentFolder, type DriveRow, drive, type Folder, isFile, openFolder } from './open-folder.ts';

/**
 * Only the folders on the top level can be edited: they are on view while the path has nothing but the root. The folders
 * in them come from the institute's file.
 */
const mayEditFolders = () => drive.path.length === 1 && may('drive');
/** The forms for folders and files are loaded when somebody needs them. */
const loadForms = () => import('./folders.ts');
const addFolder = async () => (await loadForms()).addFolder();
const editFolder = async ({ id }: Folder) => (await loadForms()).editFolder(id);
const addFiles = async ({ id, name }: Folder) => (await loadForms()).addFiles(id, name);
const removeFile = async (key: string, file: Attachment) => (await loadForms()).removeFile(key, file);

const folderRow = (folder: DriveRow) =>
  html`<li class="record"><button class="row" @click=${() => openFolder([...drive.path, folder])}>
    <span class="kind tone" style=${hueStyle(folder.name)}>${icon('folder')}</span>
    <span class="text"><b>${folder.name}</b></span>
    ${icon('next')}</button>${
      mayEditFolders()
        ? html`<button class="tool" aria-label="Edit ${folder.name}" @click=${() => editFolder(folder)}>
              ${icon('edit')}</button>
            <button class="tool" aria-label="Add files to ${folder.name}" @click=${() => addFiles(folder)}>
              ${icon('upload')}</button>`
        : ''
    }</li>`;

const removeButton = (file: Attachment) => {
  const key = may('drive') && drive.removableKeys.get(file.id);
  return key
    ? html`<button class="tool" aria-label="Delete ${file.name}" @click=${() => removeFile(key, file)}>
        ${icon('bin')}</button>`
    : '';
};

function emptyFolder() {
  if (drive.failed && connection.online) return notLoaded(() => openFolder(drive.path));
  const isLoaded = !!drive.rows;
  // Without a connection, `noRowsYet` says so.
  return noRowsYet('folder', isLoaded, { hint: 'Files that your institute shares appear here.' });
}

/** The path to the open folder. Each folder but the last can be opened from here. */
const trail = (path: typeof drive.path) =>
  html`<nav class="trail" aria-label="Folders">${path.map((folder, index) =>
    folder === currentFolder()
      ? html`<b aria-current="location">${folder.name}</b>`
      : html`<button @click=${() => openFolder(path.slice(0, index + 1))}>${folder.name}</button>${icon('next')}`,
  )}</nav>`;
const addFolderButton = () => html`<button class="add-folder" @click=${addFolder}>${icon('plus')}Add Folder</button>`;
const addFilesButton = () =>
  html`<button class="add-folder" @click=${() => addFiles(currentFolder())}>${icon('upload')}Add Files</button>`;

export function driveView(): TemplateResult {
  const { path, rows = [] } = drive;
  // The top level has only folders.
  const canAddFilesHere = path.length > 1 && may('drive');
  const folders = rows.filter(row => !isFile(row));
  const files = rows.filter(isFile).map(({ id, name }) => readNameAndSize(id, name));
  return html`
    ${path.length > 1 ? trail(path) : ''}
    ${mayEditFolders() ? addFolderButton() : ''}
    ${canAddFilesHere ? addFilesButton() : ''}
    ${folders.length ? html`<ul class="list" aria-label="Folders">${folders.map(folderRow)}</ul>` : ''}
    ${files.length ? html`<div class="drive-files">${showAttachments(files, { tools: removeButton })}</div>` : ''}
    ${rows.length ? '' : emptyFolder()}`;
}
