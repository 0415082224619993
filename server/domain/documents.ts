/** Photos and documents of people. `files.ts` removes a file from the disk when no record uses it any more. */
import { type DocumentType, documentTypeNames } from '../../contract/services/people.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { fileOf, isFileUsed, type StoredFile } from './files.ts';
import { tellPeople } from './news.ts';
import { findManaged, type Member } from './people.ts';

/** Finds a file that the caller has uploaded and that no record uses yet. */
export function uploadOf({ person }: Caller, id: string) {
  const file = fileOf(id);
  if (!file || isFileUsed(file)) return undefined;
  const isOwn = store.one('select 1 from account where id = ? and person = ?', file.account, person);
  return isOwn ? file : undefined;
}
interface Document {
  file: string;
  /** The account of the person whom the document is about, not of the colleague who uploaded it. */
  account: number;
  name: string;
}
/** Finds a document, if the caller manages the person whom it is about. */
export function documentOf(caller: Caller, id: string) {
  const document = store.one<Document>('select file, account, name from document where file = ?', id);
  return document && findManaged(caller, String(document.account)) ? document : undefined;
}

/** The digit that the table stores for each type of document. */
const typeDigits = { addressProof: '1', idProof: '2', marksheet: '3', other: '4' } as const;
const typeOf = (digit: string) =>
  (Object.keys(typeDigits) as DocumentType[]).find(type => typeDigits[type] === digit) ?? 'other';
export const documentsOf = ({ id }: Pick<Member, 'id'>) =>
  store
    .all<{ file: string; name: string; type: string }>(
      'select file, name, type from document where account = ? order by time, file',
      id,
    )
    .map(document => ({ ...document, type: typeOf(document.type) }));

/** Files a document about a person, who hears of it in the feed. */
export function addDocument(
  { account: author }: Caller,
  { id }: Member,
  { id: file, size }: StoredFile,
  name: string,
  type: DocumentType,
) {
  store.addWithoutId('document', { file, account: id, name, type: typeDigits[type], time: now() });
  const files = [{ id: file, name, size, duration: '' }];
  tellPeople('Document', [id], {
    text: `Filed by the office: ${documentTypeNames[type]}`,
    files,
    record: file,
    author,
  });
}
export const setDocumentType = ({ file }: Pick<Document, 'file'>, type: DocumentType) =>
  store.change('document', { file }, { type: typeDigits[type] });

/** Changes a person's photo. Returns false when the file is not a picture. */
export function setPhoto({ id }: { id: number }, { id: photo, type }: StoredFile) {
  if (!type.startsWith('image/')) return false;
  store.change('account', id, { photo });
  return true;
}
/**
 * Deletes a document, which may have been filed for the wrong person. In that person's feed, the item with the file is
 * replaced by one that says that the document was removed.
 */
export function removeDocument({ account: author }: Caller, { file, account, name }: Document) {
  store.run('delete from document where file = ?', file);
  const text = `Removed by the office: ${name}`;
  tellPeople('Document', [account], { text, lockScreenText: 'Document removed', record: file, author });
}
