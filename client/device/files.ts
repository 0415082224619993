/**
 * Reads and writes files on the device, in the browser's origin private file system. The folder "data" holds the
 * installed app, the folder "media" what people record and download. Windows and workers can both use these functions.
 */

export async function openFolder(parts: readonly string[], { create = false } = {}) {
  let folder = await navigator.storage.getDirectory();
  for (const part of parts) folder = await folder.getDirectoryHandle(part, { create });
  return folder;
}
/** Splits "media/Photos/1.jpg" into the name "1.jpg" and the folders before it. */
const splitPath = (path: string) => {
  const parts = path.split('/').filter(Boolean);
  return { name: parts.pop() ?? '', parts };
};

export async function write(path: string, data: Blob | Uint8Array<ArrayBuffer> | string) {
  const { parts, name } = splitPath(path);
  const folder = await openFolder(parts, { create: true });
  const file = await folder.getFileHandle(name, { create: true });
  const stream = await file.createWritable();
  await stream.write(data);
  // Only closing replaces the old file, in one step, so nobody ever reads a half-written one.
  await stream.close();
}
export async function read(path: string): Promise<File | undefined> {
  const { parts, name } = splitPath(path);
  try {
    return await (await (await openFolder(parts)).getFileHandle(name)).getFile();
  } catch {
    return undefined;
  }
}
export async function remove(path: string) {
  const { parts, name } = splitPath(path);
  await (await openFolder(parts)).removeEntry(name, { recursive: true });
}
export const makeFolder = async (path: string) => {
  await openFolder(path.split('/').filter(Boolean), { create: true });
};
/** The names of the files and folders in a folder; an empty list when the folder doesn't exist. */
export async function entryNames(path: string): Promise<string[]> {
  const found: string[] = [];
  try {
    for await (const name of (await openFolder(path.split('/').filter(Boolean))).keys()) found.push(name);
  } catch {}
  return found;
}
