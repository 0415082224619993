/**
 * Folders of the device, in the origin private file system. The data root holds the installed app, the media root what
 * people capture and fetch. Plain functions without state: windows and workers use them alike.
 */

export async function folder(parts: readonly string[], create: boolean) {
  let at = await navigator.storage.getDirectory();
  for (const part of parts) at = await at.getDirectoryHandle(part, { create });
  return at;
}
/** A path is its folders and a name, joined by "/". */
const split = (path: string) => {
  const parts = path.split('/').filter(Boolean);
  return { name: parts.pop() ?? '', parts };
};

export async function write(path: string, data: Blob | Uint8Array<ArrayBuffer> | string) {
  const { parts, name } = split(path);
  const out = await (await (await folder(parts, true)).getFileHandle(name, { create: true })).createWritable();
  // Closing replaces the file in one step: nobody ever reads half of it.
  await out.write(data);
  await out.close();
}
export async function read(path: string): Promise<File | undefined> {
  const { parts, name } = split(path);
  try {
    return await (await (await folder(parts, false)).getFileHandle(name)).getFile();
  } catch {
    return undefined;
  }
}
export async function remove(path: string) {
  const { parts, name } = split(path);
  await (await folder(parts, false)).removeEntry(name, { recursive: true });
}
export const makeFolder = async (path: string) => {
  await folder(path.split('/').filter(Boolean), true);
};
/** Names in a folder; none when it is not there. */
export async function names(path: string): Promise<string[]> {
  const found: string[] = [];
  try {
    for await (const name of (await folder(path.split('/').filter(Boolean), false)).keys()) found.push(name);
  } catch {}
  return found;
}
