/** The media root: a folder of its own, beside the data root that holds the app. */
import { read, remove, write } from './files.ts';

export const mediaRoot = 'media/Orvellium';
/** What has come of files that are still on their way. */
export const mediaParts = `${mediaRoot}/Parts`;
export type MediaFolder = 'Audio' | 'Video' | 'Images' | 'Documents';

let names = 0;
/** A fresh local name: a running number, the time to the millisecond, the ending. */
export const newName = (extension: string) =>
  `${++names}${new Date().toISOString().replace(/\D/g, '')}.${extension.toLowerCase()}`;

const pathIn = (folder: MediaFolder, extension: string) => `${mediaRoot}/Orvellium ${folder}/${newName(extension)}`;

/** Stores a file and answers where it lies. */
export async function keepMedia(folder: MediaFolder, extension: string, data: Blob) {
  const path = pathIn(folder, extension);
  await write(path, data).catch(async error => {
    await remove(path).catch(() => {});
    throw error;
  });
  return path;
}
export const readMedia = read;
export const removeMedia = (path: string) => remove(path).catch(() => {});
export const isFull = (error: unknown) => error instanceof DOMException && error.name === 'QuotaExceededError';
