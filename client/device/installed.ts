/**
 * Which unpacked folder serves each module. The whole record is one small file, so that a module, or the whole app,
 * changes from old to new in one step. The service worker and the installer share it.
 */
import { read, write } from './files.ts';

/** The data root as addresses name it: the device's folder, then the app's own. */
export const dataRoot = '/device/Orvellium/Orvellium Documents/';
/** Where the shell begins. The package that leads there says its versions, as a store would know them. */
export const shellAddress = `${dataRoot}app/login?android=1.9&ios=1.1`;
/** Module folder to the folder of its live version. */
export type Installed = Record<string, string>;

const place = 'data/installed.json';
/** The live versions; with a key only when archives signed by it were installed. */
export async function installed(key?: string): Promise<Installed | undefined> {
  try {
    const record = JSON.parse((await (await read(place))?.text()) ?? 'null');
    return key && record?.key !== key ? undefined : record?.modules;
  } catch {
    return undefined;
  }
}
export const setInstalled = (key: string, modules: Installed) => write(place, JSON.stringify({ key, modules }));
export const versionPath = (version: string) => `data/versions/${version}`;
