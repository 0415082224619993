/**
 * The files that people attach. Their ids can't be guessed and travel only with the records that hold them; beyond that,
 * a file is for the institute in which it was uploaded. The database notes which record uses which file (`file_use`):
 * what no record uses any more goes by itself.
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
import type { Caller } from './accounts.ts';
import { dayLength, hour, now } from './clock.ts';
import { refuse } from './refusals.ts';
import type { Session } from './signin.ts';

export interface StoredFile {
  id: string;
  account: number;
  organisation: number;
  /** Where it was attached, as "CHAT" or "NOTICE". */
  module: string;
  name: string;
  type: string;
  size: number;
  preview: number;
}
/** People's pictures stand in lists of accounts: everybody who has signed in may see them. */
const modulesForAll: readonly string[] = [uploadModules.staffPhoto, uploadModules.studentPhoto];

const filesFolder = () => join(settings.data, 'files');
const arrivingFolder = () => join(filesFolder(), 'arriving');
export const pathOf = (id: string, preview = false) =>
  join(filesFolder(), id.slice(1, 3), preview ? `${id}.preview` : id);

/** Removes what transfers that were cut off have left; not the newest, which another server may be receiving just now. */
export async function openFiles() {
  await mkdir(arrivingFolder(), { recursive: true });
  for (const name of await readdir(arrivingFolder())) {
    const path = join(arrivingFolder(), name);
    const found = await stat(path).catch(() => undefined);
    if (found && found.mtimeMs < Date.now() - hour) await rm(path, { recursive: true, force: true });
  }
}

/** A file's id begins with a letter, unlike all other ids, and has none of the signs that join lists. */
export const newFileId = () => `f${randomBytes(14).toString('hex')}`;

/** In a feed the kind of institute and of record stands in front of a file's id, as "Sle-f12": that is left away. */
export const fileOf = (id: string) =>
  store.one<StoredFile>('select * from file where id = ?', id.replace(/^[A-Z]?(hw|le)-/, ''));

/** Stores bytes that come in: nobody sees them before `keepFile`. */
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

export async function keepFile(
  { id, path, size }: ArrivedFile,
  caller: Caller,
  about: { name: string; type: string; module: string; preview?: Buffer; sent?: string },
) {
  const target = pathOf(id);
  await mkdir(join(target, '..'), { recursive: true });
  if (about.preview) await writeFile(pathOf(id, true), about.preview, { mode: 0o600 });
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
    sent: about.sent || null,
  });
  if (isNew) return id;
  // The same upload was sent twice, and the other one was kept first.
  for (const preview of [false, true]) await rm(pathOf(id, preview), { force: true });
  return arrivedAs(caller, about.sent!)!;
}

/** The id of an upload that has arrived before, when its sender did not hear of that and sends it again. */
export const arrivedAs = ({ account }: Caller, sent: string) =>
  store.one<{ id: string }>('select id from file where account = ? and sent = ?', account, sent)?.id;

export function mayRead(session: Session | undefined, { module, organisation }: StoredFile) {
  if (!session) return false;
  return (
    modulesForAll.includes(module) ||
    !!store.one(
      `select 1 from person p join account a on a.person = p.id join branch b on b.id = a.branch
       where p.phone = ? and a.active = 1 and b.organisation = ?`,
      session.phone,
      organisation,
    )
  );
}
/** Whoever uploaded the file, and the administrators of its institute. */
export const mayRemove = (caller: Caller, { account, organisation }: StoredFile) =>
  (caller.admin && caller.organisation === organisation) ||
  !!store.one('select 1 from account where id = ? and person = ?', account, caller.person);

/** Removes a file with its record, once that is saved. The caller of this function has checked that it may go. */
export function removeFile(id: string) {
  const file = fileOf(id);
  if (!file) return;
  store.run('delete from file where id = ?', file.id);
  store.afterCommit(() => {
    for (const preview of [false, true]) rmSync(pathOf(file.id, preview), { force: true });
  });
}

/** Whether any record holds it: then it stays, whoever uploaded it. */
export const isFileUsed = ({ id }: Pick<StoredFile, 'id'>) => !!store.one('select 1 from file_use where file = ?', id);
/** Why no record uses a file: the last one has let go of it, or none has come yet. It stands in the column "freed". */
const letGo = 1;
const neverUsed = 2;
/** Removes the files that records have let go of. Some use others, which are let go with them: so it looks again. */
export function removeUnusedFiles() {
  const find = () =>
    store.all<{ id: string }>(
      `select id from file where freed = ${letGo} and not exists (select 1 from file_use where file = file.id)`,
    );
  for (let found = find(); found.length; found = find()) {
    store.transaction(() => {
      for (const { id } of found) {
        if (!isFileUsed({ id })) removeFile(id);
      }
    });
  }
}

const week = 7 * dayLength;
/** Removes uploads that no record came to use. What a phone has still to send may have waited for some days. */
export function removeForgotten() {
  const old = now() - week;
  const found = store.all<{ id: string }>(
    `select id from file where freed = ${neverUsed} and time < ? limit 1000`,
    old,
  );
  store.transaction(() => {
    for (const { id } of found) {
      if (!isFileUsed({ id })) removeFile(id);
    }
  });
}

/** Somebody has removed the file while the text that it belongs to was still on its way. */
export const missingFile = refuse('A file is not there any more. Please attach it again.');
/** Attached files as they are stored, or nothing when there are too many or some are not the writer's own. */
export function ownFiles(caller: Caller, list: string | readonly string[], most = Number.POSITIVE_INFINITY) {
  const files = readStoredList(list);
  const areOwn = files.every(({ id, name }) => fileOf(id)?.account === caller.account && !isRefused(name));
  return areOwn && files.length <= most ? toStoredList(files) : undefined;
}
