/** Reads file ids and file names, and writes sizes and durations as people read them. */

/** Some ids begin with the kind of the record or the number of a server: "Shw-f12". */
export const isFileId = (text: string) => /^[\w-]{1,100}$/.test(text);

/**
 * The extension in small letters, or the whole name when it has no dot. Old names can be web addresses, so the end of
 * "plan.pdf?12" is dropped, but not that of "Why?.pdf". Some systems save "run.exe. " as "run.exe", so blanks and dots at
 * the end are dropped too.
 */
export const extensionOf = (name: string) =>
  name
    .replace(/\?[^.]*$/, '')
    .replace(/[. ]+$/, '')
    .split('.')
    .pop()!
    .toLowerCase();
/** Splits "plan.pdf" into name and extension, for forms in which people change only the name. */
export function splitFileName(fileName: string) {
  const dot = fileName.lastIndexOf('.');
  if (dot <= 0) return { name: fileName, extension: '' };
  return { name: fileName.slice(0, dot), extension: fileName.slice(dot + 1) };
}
export const joinName = (name: string, extension: string) => (extension ? `${name}.${extension}` : name);

/** The names with which an upload says that the file is the photo or a document of a person. */
export const uploadModules = {
  studentPhoto: 'STUDP',
  staffPhoto: 'EMPDP',
  studentDocuments: 'STUDOCS',
  staffDocuments: 'EMPDOCS',
} as const;

export type FileKind = 'image' | 'audio' | 'video' | 'file';
const kinds: [FileKind, RegExp][] = [
  ['image', /(jpg|jpeg|png)$/],
  ['audio', /(wav|mp3|aac|ogg|wma|alac|m4a|weba)$/],
  ['video', /(mov|mp4|wmv|flv|avi)$/],
];
export const fileKind = (name: string): FileKind =>
  kinds.find(([, ending]) => ending.test(extensionOf(name)))?.[0] ?? 'file';

/**
 * A number of bytes as "1.50 KB". 100 bytes are already "0.10 KB". A text that has a unit is returned unchanged, and an
 * unknown size, which can be 0, has no text.
 */
export function sizeText(size: string | number) {
  if (!Number(size)) return String(size || '');
  const bytes = Number(size);
  if (bytes < 100) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(2)} KB`;
  if (bytes < 1024 ** 3) return `${(bytes / 1024 ** 2).toFixed(2)} MB`;
  return `${(bytes / 1024 ** 3).toFixed(2)} GB`;
}

const twoDigits = (number: number) => String(number).padStart(2, '0');
/** Writes a whole number of seconds as "mm:ss". */
export const durationText = (seconds: number) => `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`;
/** The seconds in a duration "mm:ss"; undefined for any other text. */
export function secondsOf(text: string) {
  const [minutes = Number.NaN, seconds = Number.NaN] = text.split(':').map(Number);
  const length = minutes * 60 + seconds;
  return Number.isNaN(length) ? undefined : length;
}
