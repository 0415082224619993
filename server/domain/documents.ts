/** Photos and documents of people. What was uploaded becomes theirs; what is replaced or deleted leaves the disk. */
import { type DocumentType, documentTypeNames } from '../../contract/services/people.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { fileOf, isFileUsed, type StoredFile } from './files.ts';
import { tellPeople } from './news.ts';
import { findManaged, type Member } from './people.ts';

/** What the caller has uploaded and no record holds yet. */
export function uploadOf({ person }: Caller, id: string) {
  const file = fileOf(id);
  const isOwn = file && store.one('select 1 from account where id = ? and person = ?', file.account, person);
  return isOwn && !isFileUsed(file) ? file : undefined;
}
interface Document {
  file: string;
  account: number;
  name: string;
}
export function documentOf(caller: Caller, id: string) {
  const found = store.one<Document>('select file, account, name from document where file = ?', id);
  return found && findManaged(caller, String(found.account)) ? found : undefined;
}

/** How the table keeps the types. */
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

/** The person whom a document is about is told of it in the feed. */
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

/** Answers whether the file is a picture, as a photo must be. */
export function setPhoto({ id }: { id: number }, { id: photo, type }: StoredFile) {
  if (!type.startsWith('image/')) return false;
  store.change('account', id, { photo });
  return true;
}
/** A document that was filed for the wrong person must not stay in that person's feed. */
export function removeDocument({ account: author }: Caller, { file, account, name }: Document) {
  store.run('delete from document where file = ?', file);
  const text = `Removed by the office: ${name}`;
  tellPeople('Document', [account], { text, locked: 'Document removed', record: file, author });
}
