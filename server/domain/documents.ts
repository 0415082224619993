/** Photos and documents of people. What was uploaded becomes theirs; what is replaced or deleted leaves the disk. */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { fileOf, isFileUsed, type StoredFile } from './files.ts';
import { keptBy, type Member } from './people.ts';

/** What the caller has uploaded and no record holds yet. */
export function uploadOf({ person }: Caller, id: string) {
  const file = fileOf(id);
  const isOwn = file && store.one('select 1 from account where id = ? and person = ?', file.account, person);
  return isOwn && !isFileUsed(file) ? file : undefined;
}
export function documentOf(caller: Caller, id: string) {
  const found = store.one<{ file: string; account: number }>('select file, account from document where file = ?', id);
  return found && keptBy(caller, String(found.account)) ? found : undefined;
}

export const documentsOf = ({ id }: Pick<Member, 'id'>) =>
  store.all<{ file: string; name: string; type: string }>(
    'select file, name, type from document where account = ? order by time, file',
    id,
  );

export const addDocument = ({ id }: Member, { id: file }: StoredFile, name: string, type: string) =>
  store.run(
    'insert into document(file, account, name, type, time) values (?, ?, ?, ?, ?)',
    ...[file, id, name, type, now()],
  );
export const setDocumentType = ({ file }: { file: string }, type: string) =>
  store.run('update document set type = ? where file = ?', type, file);

/** Answers whether the file is a picture, as a photo must be. */
export function setPhoto({ id }: { id: number }, { id: photo, type }: StoredFile) {
  if (!type.startsWith('image/')) return false;
  store.run('update account set photo = ? where id = ?', photo, id);
  return true;
}
export const removeDocument = ({ file }: { file: string }) => store.run('delete from document where file = ?', file);
