/**
 * Which unpacked folder serves each module. The whole record is one small file, so that a module, or the whole app,
 * changes from old to new in one step. The service worker and the installer share it.
 */
import { read, write } from './files.ts';

/** The data root as addresses name it: the device's folder, then the app's own. */
export const dataRoot = '/device/Orvellium/Orvellium Documents/';
/** Module folder to the folder of its live version. */
export type Installed = Record<string, string>;

const place = 'data/installed.json';
export async function installed(): Promise<Installed | undefined> {
  const file = await read(place);
  if (!file) return undefined;
  try {
    return JSON.parse(await file.text());
  } catch {
    return undefined;
  }
}
export const setInstalled = (modules: Installed) => write(place, JSON.stringify(modules));
export const versionPath = (version: string) => `data/versions/${version}`;
