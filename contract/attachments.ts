/**
 * Writes and reads the texts in which attached files are stored and sent. A record stores "f12@plan.pdf@2048@," for
 * each file: id, name, size and duration. Where the id travels in a field of its own, the text beside it has only name,
 * size and duration: "plan.pdfkq@ov2048kq@ov". Entries without a well-formed id are skipped.
 */
import { isFileId } from './files.ts';

export interface Attachment {
  /** The id on the file server. */
  id: string;
  name: string;
  /** The size in bytes. */
  size: number;
  /** The length of a recording as "mm:ss"; empty for other files. */
  duration: string;
}

export const joiner = 'kq@ov';

/** Escapes only "%", "@" and ",", because the other signs of a name can't be mistaken for the end of an entry. */
export const escapeName = (name: string) => name.replace(/[%@,]/g, sign => encodeURIComponent(sign));
/**
 * Turns back only what `escapeName` escapes. Lists from older apps have names that were never escaped, as "100%20.pdf".
 */
export const unescapeName = (name: string) => name.replace(/%(25|40|2C)/gi, sign => decodeURIComponent(sign));

export const toFileText = ({ id, name, size, duration }: Attachment) =>
  [id, escapeName(name), size, duration].join('@');
/** Joins the entries into one text. Each ends in ",". */
export const toStoredList = (files: readonly Attachment[]) => files.map(file => `${toFileText(file)},`).join('');
export const toNameAndSize = ({ name, size, duration }: Omit<Attachment, 'id'>) =>
  [escapeName(name), size, duration].join(joiner);

/** Reads the stored text, or a list of its entries. Null, "" and "[]" give an empty list. */
export function readStoredList(list: string | readonly string[] | null | undefined): Attachment[] {
  const text = typeof list === 'string' ? list : (list ?? []).join(',');
  // A list is joined and split again, because a forged entry can hide a second file behind a ",". Here this file gets an
  // entry of its own, so callers check it like the others.
  const entries = text.split(',');
  return entries.flatMap(entry => {
    const [id = '', name = '', size = '', duration = ''] = entry.split('@');
    return isFileId(id) ? [{ id, name: unescapeName(name), size: Number(size) || 0, duration }] : [];
  });
}
export function readNameAndSize(id: string, text: string): Attachment {
  const [name = '', size = '', duration = ''] = text.split(joiner);
  return { id, name: unescapeName(name), size: Number(size) || 0, duration };
}

/** The files of an item in the feed: "f12kq@ovplan.pdfkq@ov2048", and for recordings also the duration. */
export const toFeedList = (files: readonly Attachment[]) =>
  files
    .map(({ id, name, size, duration }) => [id, escapeName(name), size, ...(duration ? [duration] : [])].join(joiner))
    .join(',');
export const readFeedList = (list: string | null | undefined) =>
  (list ?? '').split(',').flatMap(entry => {
    const [id, ...rest] = entry.split(joiner);
    return id && isFileId(id) ? [readNameAndSize(id, rest.join(joiner))] : [];
  });

/** The files of a row in a list, without their durations: "f12@@plan.pdfkq@ov2048". */
export const toRowList = (files: readonly Attachment[]) =>
  files.map(({ id, name, size }) => `${id}@@${escapeName(name)}${joiner}${size}`).join(',');
export const readRowList = (list: string | null) =>
  (list ?? '').split(',').flatMap(entry => {
    const [id, rest] = entry.split('@@');
    return id && isFileId(id) && rest ? [readNameAndSize(id, rest)] : [];
  });
