/** One file on its way into a form: taken in, copied, uploaded; retried, cancelled or removed. */
import type { Attachment } from '../../../contract/attachments.ts';
import { extensionOf, fileKind } from '../../../contract/files.ts';
import { isRefused, sizeLimit } from '../../../contract/uploads.ts';
import { keepMedia, type MediaFolder, readMedia } from '../../device/media.ts';
import { previewOf } from '../../device/pictures.ts';
import { isCut } from '../../device/transfer.ts';
import { connection } from '../../frame/server.ts';
import { store, wait } from '../draw.ts';
import { say } from '../messages.ts';
import { previewAddress } from './addresses.ts';
import { addCopy, removeCopy, setServerId } from './register.ts';
import { badLine, isGone, NotTaken, removeUploaded, upload } from './transfers.ts';

/** The three lists of a form. */
export type Group = 'pictures' | 'media' | 'documents';

export interface Outgoing extends Attachment {
  key: number;
  group: Group;
  /** A form is sent when all its files are "sent". */
  state: 'recording' | 'uploading' | 'stopped' | 'sent';
  part: number;
  /** Shows or plays it. */
  address: string;
  data?: Blob;
  /** Belongs to what was sent before: only the server may remove it, when the change is saved. */
  stored?: boolean;
  /** Where its local copy lies. */
  path: string;
  control?: AbortController;
  /** The line was cut: the file arrives later, and nobody waits for it. */
  late?: boolean;
  /** Ends its recording. */
  stop?(): void;
  /** Hears when the row comes into the page and when it leaves. */
  row?(element?: Element): void;
  removed: boolean;
}

const folders: Record<Group, MediaFolder> = { pictures: 'Images', media: 'Audio', documents: 'Documents' };
let keys = 0;
export const newOutgoing = (group: Group, name: string): Outgoing =>
  store<Outgoing>({
    key: ++keys,
    group,
    id: '',
    name,
    size: 0,
    duration: '',
    state: 'uploading',
    part: 0,
    address: '',
    path: '',
    removed: false,
  });

const groupsByKind: Partial<Record<string, Group>> = { image: 'pictures', audio: 'media' };
/** A file that was sent before, in a form that changes what it belongs to. */
export function storedItem({ id, name, size, duration }: Attachment): Outgoing {
  const kind = fileKind(name);
  const group = groupsByKind[kind] ?? 'documents';
  const address = kind === 'image' ? previewAddress(id) : '';
  return Object.assign(newOutgoing(group, name), { id, size, duration, address, state: 'sent', stored: true } as const);
}

/** Why a file can't be attached; nothing when it can. */
export function problemOf({ size }: Blob, name: string) {
  if (isRefused(name)) return 'File type not supported.';
  if (size >= sizeLimit) return 'Upload Size Limit - 25MB';
  return size ? undefined : 'This file is empty.';
}

/** Copies the file into the media folders, where it stays when it was sent, and uploads it. `copied` hears of both. */
export async function addFile(file: Outgoing, data: Blob, module: string, copied = () => {}) {
  Object.assign(file, { data, size: data.size, address: URL.createObjectURL(data) });
  try {
    const path = await keepMedia(folders[file.group], extensionOf(file.name), data);
    // What was picked may change or go before a retry.
    file.data = (await readMedia(path)) ?? data;
    await addCopy({ serverId: '', name: file.name, size: data.size, path, duration: file.duration });
    if (file.removed) return removeCopy(path);
    file.path = path;
    copied();
  } catch {
    // Without room for a copy it is sent all the same.
  }
  await send(file, module);
  copied();
}

/** What an earlier run of the page knew of a file: enough to go on with it. */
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
/** Answers false when its copy is gone from this device. */
export async function restoreFile(file: Outgoing, left: DraftFile, module: string) {
  Object.assign(file, left);
  const data = await readMedia(left.path);
  if (!data || file.removed) return false;
  Object.assign(file, { data, address: URL.createObjectURL(data) });
  if (left.id && !(await isGone(left.id))) file.state = 'sent';
  else await send(file, module);
  return true;
}

/** Settles when it was sent, refused or removed: what a bad line stopped is tried again, also without a tap. */
export async function send(file: Outgoing, module: string, pause = 5000): Promise<void> {
  if (!file.data || file.removed) return;
  const control = new AbortController();
  Object.assign(file, { state: 'uploading', part: 0, control });
  const isFirst = pause === 5000;
  try {
    const preview = await previewOf(file.data, fileKind(file.name));
    const id = await upload(
      file.data,
      { name: file.name, module, preview, sent: file.path },
      {
        signal: control.signal,
        onProgress: part => {
          file.part = part;
        },
        onRetry() {
          if (isFirst) say(badLine, 'note');
        },
      },
    );
    Object.assign(file, { id, state: 'sent' });
    if (file.path) void setServerId(file.path, id);
  } catch (error) {
    Object.assign(file, { state: 'stopped', late: true });
    // Whoever has cancelled it or taken it out knows.
    if (control.signal.aborted || file.removed) return;
    if (isFirst) say(error instanceof NotTaken ? error.message : 'Upload Failed. Please retry');
    if (!isCut(error)) return;
    // The person may be quicker.
    const waits = () => file.control === control && !file.removed;
    do await wait(pause);
    while (waits() && !(await connection.check()));
    if (waits()) await send(file, module, Math.min(pause * 2, 60_000));
  }
}

/** Removes it from this device and from the server. */
export function forget(file: Outgoing) {
  file.removed = true;
  file.control?.abort();
  if (file.address) URL.revokeObjectURL(file.address);
  if (file.path) void removeCopy(file.path);
  if (file.id) void removeUploaded(file.id);
}
