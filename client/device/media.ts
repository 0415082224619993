/** Stores the files that people capture, pick or download. */
import { read, remove, write } from './files.ts';

export const mediaRoot = 'media/Orvellium';
/** The folder of downloads that are not complete. */
export const mediaParts = `${mediaRoot}/Parts`;
export type MediaFolder = 'Audio' | 'Video' | 'Images' | 'Documents';

let nameCount = 0;
/** A new file name, made of a running number and the time: "120270401073000000.jpg". */
export const newName = (extension: string) =>
  `${++nameCount}${new Date().toISOString().replace(/\D/g, '')}.${extension.toLowerCase()}`;

const newPathIn = (folder: MediaFolder, extension: string) => `${mediaRoot}/Orvellium ${folder}/${newName(extension)}`;

/** Stores a file and returns its path. */
export async function keepMedia(folder: MediaFolder, extension: string, data: Blob) {
  const path = newPathIn(folder, extension);
  await write(path, data).catch(async error => {
    // The failed write may have left an empty file.
    await remove(path).catch(() => {});
    throw error;
  });
  return path;
}
export const readMedia = read;
export const removeMedia = (path: string) => remove(path).catch(() => {});
/** Whether storing has failed because the device has no space left. */
export const isDeviceFull = (error: unknown) => error instanceof DOMException && error.name === 'QuotaExceededError';
