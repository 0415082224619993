/**
 * Reads and writes files on the device, in the browser's origin private file system. The folder "data" holds the
 * installed app, the folder "media" what people record and download. Windows and workers can both use these functions.
 */

/** Opens the folder "media/Photos", for example, by the names `['media', 'Photos']`. */
export async function openFolder(names: readonly string[], { create = false } = {}) {
  let folder = await navigator.storage.getDirectory();
  for (const name of names) folder = await folder.getDirectoryHandle(name, { create });
  return folder;
}
/** Splits "media/Photos/1.jpg" into the name "1.jpg" and the folders before it. */
const splitPath = (path: string) => {
  const folders = path.split('/').filter(Boolean);
  const name = folders.pop() ?? '';
  return { folders, name };
};

export async function write(path: string, data: Blob | Uint8Array<ArrayBuffer> | string) {
  const { folders, name } = splitPath(path);
  const folder = await openFolder(folders, { create: true });
  const file = await folder.getFileHandle(name, { create: true });
  const stream = await file.createWritable();
  await stream.write(data);
  // Only closing replaces the old file, in one step, so nobody ever reads a half-written one.
  await stream.close();
}
export async function read(path: string): Promise<File | undefined> {
  const { folders, name } = splitPath(path);
  try {
    const folder = await openFolder(folders);
    const file = await folder.getFileHandle(name);
    return await file.getFile();
  } catch {
    return undefined;
  }
}
export async function remove(path: string) {
  const { folders, name } = splitPath(path);
  const folder = await openFolder(folders);
  await folder.removeEntry(name, { recursive: true });
}
export const makeFolder = async (path: string) => {
  await openFolder(path.split('/').filter(Boolean), { create: true });
};
/** The names of the files and folders in a folder; an empty list when the folder doesn't exist. */
export async function entryNames(path: string): Promise<string[]> {
  const names: string[] = [];
  try {
    const folder = await openFolder(path.split('/').filter(Boolean));
    for await (const name of folder.keys()) names.push(name);
  } catch {}
  return names;
}
