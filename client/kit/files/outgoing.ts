/** A file that somebody attaches to a form: it is copied on the device and uploaded. Uploads can be retried. */
import { type Attachment, readStoredList, toStoredList } from '../../../contract/attachments.ts';
import { extensionOf, fileKind } from '../../../contract/files.ts';
import { isRefused, sizeLimit } from '../../../contract/uploads.ts';
import { keepMedia, type MediaFolder, readMedia } from '../../device/media.ts';
import { previewOf } from '../../device/pictures.ts';
import { isConnectionLost } from '../../device/transfer.ts';
import { connection } from '../../frame/server.ts';
import { store, wait } from '../draw.ts';
import { say } from '../messages.ts';
import { previewAddress } from './addresses.ts';
import { addCopy, findCopyPaths, removeCopy, setServerId } from './register.ts';
import { badConnection, FileRefused, isUploadDeleted, removeUploaded, upload } from './transfers.ts';

/** The three lists in which a form shows its files. Recordings are in `media`. */
export type Group = 'pictures' | 'media' | 'documents';

export interface Outgoing extends Attachment {
  /** Tells the files of this page apart. The server's `id` is empty until the file is uploaded. */
  key: number;
  group: Group;
  /** A form is sent when all its files are "sent". */
  state: 'recording' | 'uploading' | 'stopped' | 'sent';
  /** The uploaded part of the file, from 0 to 1. */
  progress: number;
  /** The address from which this page shows or plays the file. */
  address: string;
  data?: Blob;
  /** A saved record has the file already. If the person removes it here, the record loses it when it is saved again. */
  stored?: boolean;
  /** The path of the copy on this device; empty without a copy. */
  path: string;
  /** Cancels the upload. */
  uploadController?: AbortController;
  /** An upload of this file has failed before. Students in an exam need not wait for the next try. */
  hasFailed?: boolean;
  /** Ends the recording. */
  stop?(): void;
  /** Ends the recording when its row leaves the page. The row passes this function to lit-html's `ref`. */
  endWithoutRow?(element?: Element): void;
  /** The person has removed the file from the form. */
  removed: boolean;
}

const folders: Record<Group, MediaFolder> = { pictures: 'Images', media: 'Audio', documents: 'Documents' };
let newestKey = 0;
export const newOutgoing = (group: Group, name: string): Outgoing =>
  store<Outgoing>({
    key: ++newestKey,
    group,
    id: '',
    name,
    size: 0,
    duration: '',
    state: 'uploading',
    progress: 0,
    address: '',
    path: '',
    removed: false,
  });

/** Files of all other kinds, also videos, are documents. */
const groupsByKind: Partial<Record<string, Group>> = { image: 'pictures', audio: 'media' };
/** The address of a file that is only on the server. Recordings and documents are downloaded when somebody opens them. */
const addressOnServer = ({ id, name }: Pick<Attachment, 'id' | 'name'>) =>
  fileKind(name) === 'image' ? previewAddress(id) : '';
/** Makes the entry of a file that a record has already, for the form in which people change that record. */
export function storedFile({ id, name, size, duration }: Attachment): Outgoing {
  const group = groupsByKind[fileKind(name)] ?? 'documents';
  const address = addressOnServer({ id, name });
  return Object.assign(newOutgoing(group, name), { id, size, duration, address, state: 'sent', stored: true } as const);
}

/** Why a file can't be attached; undefined when it can. */
export function problemOf({ size }: Blob, name: string) {
  if (isRefused(name)) return 'File type not supported.';
  if (size >= sizeLimit) return 'Upload Size Limit - 25MB';
  return size ? undefined : 'This file is empty.';
}

/**
 * Copies the file into the media folders, where it stays after it was sent, and uploads it. `module` tells the server
 * what the file is for, as "NOTICE". `remember` is called after the copy and after the upload, so that the form can note
 * in its draft how far the file has come.
 */
export async function addFile(file: Outgoing, data: Blob, module: string, remember = () => {}) {
  Object.assign(file, { data, size: data.size, address: URL.createObjectURL(data) });
  try {
    const path = await keepMedia(folders[file.group], extensionOf(file.name), data);
    // The copy is uploaded: the picked file may be changed or deleted before a retry.
    file.data = (await readMedia(path)) ?? data;
    if (!file.removed) {
      // The draft has the copy before the database is ready, because the browser may end the page at any moment.
      file.path = path;
      remember();
    }
    await addCopy({ serverId: '', name: file.name, size: data.size, path, duration: file.duration });
    if (file.removed) return removeCopy(path);
  } catch {
    // The device has no room for a copy. The file is uploaded all the same.
  }
  await send(file, module);
  remember();
}

/** The part of a file's state that a draft stores, so that the upload goes on when the page is opened again. */
export type DraftFile = Pick<Outgoing, 'group' | 'id' | 'name' | 'size' | 'duration' | 'path' | 'stored'>;
export const toDraft = ({ group, id, name, size, duration, path, stored }: Outgoing): DraftFile => ({
  group,
  id,
  name,
  size,
  duration,
  path,
  stored,
});
/**
 * Continues the upload of a file in a draft. Returns false if neither this device nor the server has the file any more,
 * and also if the person has removed it from the form meanwhile.
 */
export async function restoreFile(file: Outgoing, draftFile: DraftFile, module: string) {
  Object.assign(file, draftFile);
  const data = await readMedia(draftFile.path);
  if (file.removed) return false;
  Object.assign(file, { data, address: data ? URL.createObjectURL(data) : addressOnServer(draftFile) });
  if (draftFile.id && !(await isUploadDeleted(draftFile.id))) {
    file.state = 'sent';
    return true;
  }
  if (!data) return false;
  await send(file, module);
  return true;
}

/**
 * Uploads those files of an unsent message again that the server has deleted, as it does when nothing uses them for a
 * week. Returns the list of files with their new ids. Files without a copy on this device stay as they are.
 */
export async function restoreDeleted(list: string, module: string) {
  const files = readStoredList(list);
  const paths = await findCopyPaths(files.map(({ id }) => id));
  const restored = files.map(async file => {
    // No form shows this file, so any group will do.
    const outgoing = newOutgoing('documents', file.name);
    const draftFile = { ...file, group: outgoing.group, path: paths.get(file.id) ?? '' };
    // The file gets a new id only if it is uploaded again.
    await restoreFile(outgoing, draftFile, module);
    URL.revokeObjectURL(outgoing.address);
    return outgoing;
  });
  return toStoredList(await Promise.all(restored));
}

/** Uploads the file. Returns whether this has to be tried again, because the connection was lost. */
async function tryToSend(file: Outgoing, module: string, isFirstTry: boolean) {
  if (!file.data || file.removed) return false;
  const uploadController = new AbortController();
  Object.assign(file, { state: 'uploading', progress: 0, uploadController });
  try {
    const preview = await previewOf(file.data, fileKind(file.name));
    // By the `uploadId` the server recognises a file that it got in an earlier try.
    const about = { name: file.name, module, preview, uploadId: file.path };
    const id = await upload(file.data, about, {
      signal: uploadController.signal,
      onProgress: progress => {
        file.progress = progress;
      },
      onRetry() {
        if (isFirstTry) say(badConnection, 'note');
      },
    });
    Object.assign(file, { id, state: 'sent' });
    if (file.path) void setServerId(file.path, id);
    return false;
  } catch (error) {
    Object.assign(file, { state: 'stopped', hasFailed: true });
    // The person has cancelled the upload or removed the file, and needs no message.
    if (uploadController.signal.aborted || file.removed) return false;
    if (isFirstTry) say(error instanceof FileRefused ? error.message : 'Upload Failed. Please retry');
    return isConnectionLost(error);
  }
}
/** Waits until there is a connection. Returns false if the person has removed the file or tapped on "Retry" meanwhile. */
async function waitToRetry(file: Outgoing, pauseMs: number) {
  const { uploadController } = file;
  // "Retry" begins another upload, which has a controller of its own.
  const isStillStopped = () => file.uploadController === uploadController && !file.removed;
  do {
    await wait(pauseMs);
  } while (isStillStopped() && !(await connection.check()));
  return isStillStopped();
}
const firstPauseMs = 5000;
const longestPauseMs = 60_000;
/**
 * Uploads the file, and ends once it is sent, refused, cancelled or removed. After a lost connection the upload starts
 * again by itself, after longer and longer pauses.
 */
export async function send(file: Outgoing, module: string) {
  let pauseMs = firstPauseMs;
  let needsAnotherTry = await tryToSend(file, module, true);
  while (needsAnotherTry && (await waitToRetry(file, pauseMs))) {
    pauseMs = Math.min(pauseMs * 2, longestPauseMs);
    needsAnotherTry = await tryToSend(file, module, false);
  }
}

/** Removes the file from this device and from the server. */
export function forget(file: Outgoing) {
  file.removed = true;
  file.uploadController?.abort();
  if (file.address) URL.revokeObjectURL(file.address);
  if (file.path) void removeCopy(file.path);
  // The server keeps a file that a saved record uses.
  if (file.id) void removeUploaded(file.id);
}
