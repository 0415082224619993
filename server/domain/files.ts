/**
 * The files that people attach. Apart from photos of people, only the institute in which a file was uploaded can
 * download it. That also needs the file's id, which nobody can guess: people get it with the record that uses the file.
 * The table `file_use` says which record uses which file, and files that no record uses any more are deleted.
 */
import { randomBytes } from 'node:crypto';
import { createWriteStream, rmSync } from 'node:fs';
import { mkdir, readdir, rename, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { readStoredList, toStoredList } from '../../contract/attachments.ts';
import { uploadModules } from '../../contract/files.ts';
import { isRefused } from '../../contract/uploads.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { type Caller, mayOpenSql } from './accounts.ts';
import { dayLength, hour, now } from './clock.ts';
import { refuse } from './refusals.ts';
import type { Session } from './signin.ts';

export interface StoredFile {
  id: string;
  /** The account that uploaded the file. */
  account: number;
  organisation: number;
  /** The part of the app in which the file was attached, such as "CHAT" or "NOTICE". */
  module: string;
  name: string;
  type: string;
  size: number;
  /** 1 if a preview picture is stored beside the file. */
  preview: number;
}
/** The types of pictures that a page may show. */
export const pictureType = /^image\/(jpeg|png|gif|webp)$/;
/** Uploads of photos of people. Lists of accounts show them, so everybody who is signed in can download them. */
const modulesForAll: readonly string[] = [uploadModules.staffPhoto, uploadModules.studentPhoto];

const filesFolder = () => join(settings.data, 'files');
/** The folder for uploads that have not arrived completely. */
const arrivingFolder = () => join(filesFolder(), 'arriving');
/** The files are spread over folders, which are named after the first two characters behind the "f" of an id. */
export const pathOf = (id: string) => join(filesFolder(), id.slice(1, 3), id);
export const previewPathOf = (id: string) => `${pathOf(id)}.preview`;

/**
 * Makes the folders for files, and removes what is left of uploads that were cut off. Uploads of the last hour stay,
 * since another server process may be receiving them now.
 */
export async function prepareFileFolders() {
  await mkdir(arrivingFolder(), { recursive: true });
  for (const name of await readdir(arrivingFolder())) {
    const path = join(arrivingFolder(), name);
    // Another server process may have moved or removed the upload since.
    const upload = await stat(path).catch(() => undefined);
    // `now()` can be ahead or behind in a demo, but the times of files are those of the computer.
    if (upload && upload.mtimeMs < Date.now() - hour) await rm(path, { recursive: true, force: true });
  }
}

/**
 * Makes an id such as "f3a9...". The "f" distinguishes it from the number of a record. It contains none of the
 * characters that separate the files of a list.
 */
export const newFileId = () => `f${randomBytes(14).toString('hex')}`;

/** Finds a file by its id. Some ids begin with the kind of the record, as "Shw-f12" for homework. That is ignored. */
export const fileOf = (id: string) =>
  store.one<StoredFile>('select * from file where id = ?', id.replace(/^[A-Z]?(hw|le)-/, ''));

/**
 * Saves the bytes of an upload while they arrive. Nobody can download the file before `keepFile` has made its record.
 */
export async function receiveFile(data: Readable) {
  const id = newFileId();
  const path = join(arrivingFolder(), id);
  const discard = () => rm(path, { force: true });
  try {
    await pipeline(data, createWriteStream(path, { flags: 'wx', mode: 0o600 }));
    const { size } = await stat(path);
    return { id, path, size, discard };
  } catch (error) {
    await discard();
    throw error;
  }
}
export type ArrivedFile = Awaited<ReturnType<typeof receiveFile>>;

/**
 * Makes an uploaded file available, and returns its id. `about.uploadId` is the id that the device gave to the
 * upload. It stays the same when the device sends the file again.
 */
export async function keepFile(
  { id, path, size }: ArrivedFile,
  caller: Caller,
  about: { name: string; type: string; module: string; preview?: Buffer; uploadId?: string },
) {
  const target = pathOf(id);
  await mkdir(join(target, '..'), { recursive: true });
  if (about.preview) await writeFile(previewPathOf(id), about.preview, { mode: 0o600 });
  await rename(path, target);
  const isNew = store.addIfMissing('file', {
    id,
    account: caller.account,
    organisation: caller.organisation,
    module: about.module,
    name: about.name,
    type: about.type,
    size,
    preview: about.preview ? 1 : 0,
    time: now(),
    sent: about.uploadId || null,
  });
  if (isNew) return id;
  // The device has sent this upload twice, and the other copy was saved first.
  for (const unneeded of [pathOf(id), previewPathOf(id)]) await rm(unneeded, { force: true });
  return findArrivedUpload(caller, about.uploadId!)!;
}

/**
 * The id of the file that an earlier try of the same upload has stored. The device may not have got the reply to it.
 */
export const findArrivedUpload = ({ account }: Caller, uploadId: string) =>
  store.one<{ id: string }>('select id from file where account = ? and sent = ?', account, uploadId)?.id;

export function mayRead(session: Session | undefined, { module, organisation }: StoredFile) {
  if (!session) return false;
  return (
    modulesForAll.includes(module) ||
    !!store.one(
      `select 1 from person join account a on a.person = person.id join branch on branch.id = a.branch
       where person.phone = ? and branch.organisation = ? and ${mayOpenSql}`,
      session.phone,
      organisation,
    )
  );
}
/** A file can be removed by the person who uploaded it, and by the administrators of its institute. */
export const mayRemove = (caller: Caller, { account, organisation }: StoredFile) =>
  (caller.admin && caller.organisation === organisation) ||
  !!store.one('select 1 from account where id = ? and person = ?', account, caller.person);

/** Removes a file: its row now, its bytes after the commit. Callers have to check first that nothing uses the file. */
export function removeFile(id: string) {
  const file = fileOf(id);
  if (!file) return;
  store.run('delete from file where id = ?', file.id);
  store.afterCommit(() => {
    for (const path of [pathOf(file.id), previewPathOf(file.id)]) rmSync(path, { force: true });
  });
}

/** Whether any record uses the file. Then nobody can remove it, not even the person who uploaded it. */
export const isFileUsed = ({ id }: Pick<StoredFile, 'id'>) => !!store.one('select 1 from file_use where file = ?', id);

// The triggers of `store/files.ts` set the column "freed" of a file to these values.
/** A record has stopped using the file. Other records may still use it. */
const released = 1;
/** No record has ever used the file. */
const neverUsed = 2;
function removeIfUnused(files: readonly { id: string }[]) {
  store.transaction(() => {
    for (const { id } of files) {
      // Since the files were searched for, a record may have begun to use one of them.
      if (!isFileUsed({ id })) removeFile(id);
    }
  });
}
/**
 * Removes the files that no record uses any more. This can release further files: a student's photo is no longer needed
 * once the teacher's drawing on it is removed. So the search is repeated until it finds nothing.
 */
export function removeUnusedFiles() {
  const findReleased = () =>
    store.all<{ id: string }>(
      `select id from file where freed = ${released} and not exists (select 1 from file_use where file = file.id)`,
    );
  for (let files = findReleased(); files.length; files = findReleased()) removeIfUnused(files);
}

const week = 7 * dayLength;
/**
 * Removes uploads that no record has ever used, but only after a week: the message with the file may still wait on a
 * phone that has no network.
 */
export function removeUnusedUploads() {
  const weekAgo = now() - week;
  const files = store.all<{ id: string }>(
    `select id from file where freed = ${neverUsed} and time < ? limit 1000`,
    weekAgo,
  );
  removeIfUnused(files);
}

/** The refusal for a text whose file was removed before the text arrived. */
export const missingFile = refuse('A file is not there any more. Please attach it again.');
/**
 * The text in which a record stores its attached files. Undefined when there are more than `most`, when the caller has
 * not uploaded all of them, or when a name has an extension that is not allowed, such as "exe".
 */
export function ownFiles(caller: Caller, list: string | readonly string[], most = Number.POSITIVE_INFINITY) {
  const files = readStoredList(list);
  const areOwn = files.every(({ id, name }) => fileOf(id)?.account === caller.account && !isRefused(name));
  return areOwn && files.length <= most ? toStoredList(files) : undefined;
}
