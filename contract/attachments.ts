/**
 * Attached files as texts. Records store a list, "id@name@size@duration," for each file; where the id stands beside, the text
 * is "name kq@ov size kq@ov duration". An entry without a well-formed id is no file, and is left out.
 */
import { isFileId } from './files.ts';

export interface Attachment {
  /** The file server's id. */
  id: string;
  name: string;
  /** Bytes. */
  size: number;
  /** "mm:ss" of a recording, else empty. */
  duration: string;
}

export const joiner = 'kq@ov';

/** Only the signs that join lists are escaped, and only their escapes are read: names of older lists stay as they are. */
export const escapeName = (name: string) => name.replace(/[%@,]/g, sign => encodeURIComponent(sign));
export const readName = (name: string) => name.replace(/%(25|40|2C)/gi, sign => decodeURIComponent(sign));

export const toEntry = ({ id, name, size, duration }: Attachment) => [id, escapeName(name), size, duration].join('@');
/** One text, with a "," behind every entry. */
export const toStoredList = (files: readonly Attachment[]) => files.map(file => `${toEntry(file)},`).join('');
export const toNameAndSize = ({ name, size, duration }: Omit<Attachment, 'id'>) =>
  [escapeName(name), size, duration].join(joiner);

/** Reads one text or a list of entries; null, "" and "[]" hold none. */
export function readStoredList(list: string | readonly string[] | null | undefined): Attachment[] {
  const entries = typeof list === 'string' ? list.split(',') : (list ?? []);
  return entries.flatMap(entry => {
    const [id = '', name = '', size = '', duration = ''] = entry.replace(/,$/, '').split('@');
    return isFileId(id) ? [{ id, name: readName(name), size: Number(size) || 0, duration }] : [];
  });
}
export function readNameAndSize(id: string, text: string): Attachment {
  const [name = '', size = '', duration = ''] = text.split(joiner);
  return { id, name: readName(name), size: Number(size) || 0, duration };
}

/** The files of a feed item: id, name, size and, for a recording, the duration. */
export const toFeedList = (files: readonly Attachment[]) =>
  files
    .map(({ id, name, size, duration }) => [id, escapeName(name), size, ...(duration ? [duration] : [])].join(joiner))
    .join(',');
export const readFeedList = (list: string | null | undefined) =>
  (list ?? '').split(',').flatMap(entry => {
    const [id, ...rest] = entry.split(joiner);
    return id && isFileId(id) ? [readNameAndSize(id, rest.join(joiner))] : [];
  });

/** Files beside a row of a list: id, "@@", then name and size. */
export const toRowList = (files: readonly Attachment[]) =>
  files.map(({ id, name, size }) => `${id}@@${escapeName(name)}${joiner}${size}`).join(',');
export const readRowList = (list: string | null) =>
  (list ?? '').split(',').flatMap(entry => {
    const [id, rest] = entry.split('@@');
    return id && isFileId(id) && rest ? [readNameAndSize(id, rest)] : [];
  });
