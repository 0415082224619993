/** What a file's id and name say about it, and how its size and length are written. */

/** An id may have a prefix that names its kind or its server. Whatever else a text gives for one is none. */
export const isFileId = (text: string) => /^[\w-]{1,100}$/.test(text);

/**
 * What follows the last ".", or the whole name without one, up to a "?": names that were addresses have more behind it.
 * Some systems drop blanks and dots at a name's end.
 */
export const extensionOf = (name: string) =>
  name
    .replace(/\?[^.]*$/, '')
    .replace(/[. ]+$/, '')
    .split('.')
    .pop()!
    .toLowerCase();
/** A name and what follows its last dot, which people leave alone when they rename a file. */
export function nameParts(full: string) {
  const dot = full.lastIndexOf('.');
  return dot > 0 ? { name: full.slice(0, dot), extension: full.slice(dot + 1) } : { name: full, extension: '' };
}
export const joinName = (name: string, extension: string) => (extension ? `${name}.${extension}` : name);

/** What the file server calls the places where files of people are uploaded. */
export const uploadModules = {
  studentPhoto: 'STUDP',
  staffPhoto: 'EMPDP',
  studentDocuments: 'STUDOCS',
  staffDocuments: 'EMPDOCS',
} as const;

export type Kind = 'image' | 'audio' | 'video' | 'file';
const kinds: [Kind, RegExp][] = [
  ['image', /(jpg|jpeg|png)$/],
  ['audio', /(wav|mp3|aac|ogg|wma|alac|m4a|weba)$/],
  ['video', /(mov|mp4|wmv|flv|avi)$/],
];
export const fileKind = (name: string): Kind =>
  kinds.find(([, ending]) => ending.test(extensionOf(name)))?.[0] ?? 'file';

/** Bytes as people read them; a text that has its unit stays. */
export function sizeText(size: string | number) {
  if (!Number(size)) return String(size || '');
  const bytes = Number(size);
  if (bytes < 100) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(2)} KB`;
  if (bytes < 1024 ** 3) return `${(bytes / 1024 ** 2).toFixed(2)} MB`;
  return `${(bytes / 1024 ** 3).toFixed(2)} GB`;
}

const two = (number: number) => String(number).padStart(2, '0');
/** Whole seconds as "mm:ss". */
export const durationText = (seconds: number) => `${two(Math.floor(seconds / 60))}:${two(seconds % 60)}`;
/** Seconds of "mm:ss"; nothing when there is none. */
export function durationOf(text: string) {
  const [minutes, seconds] = text.split(':').map(Number);
  return text && Number.isFinite(seconds) ? minutes! * 60 + seconds! : undefined;
}
