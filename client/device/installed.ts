/**
 * Which unpacked folder serves each module. The whole record is one small file, so that a module, or the whole app,
 * changes from old to new in one step. The service worker and the installer share it.
 */
import { read, write } from './files.ts';

/** The data root as addresses name it: the device's folder, then the app's own. */
export const dataRoot = '/device/Orvellium/Orvellium Documents/';
export const shellPage = 'app/login';
/** Where the shell begins. The package that leads there says its versions, as a store would know them. */
export const shellAddress = `${dataRoot}${shellPage}?android=1.9&ios=1.1`;
/** Module folder to the folder of its live version. */
export type Installed = Record<string, string>;

const place = 'data/installed.json';
/** The live versions, and the key that signed their archives. */
export async function installed(): Promise<{ key: string; modules: Installed } | undefined> {
  try {
    return JSON.parse((await (await read(place))?.text()) ?? 'null') ?? undefined;
  } catch {
    return undefined;
  }
}

/** What the installer tells the service worker, which answers when it has let go of the versions before. */
export const versionsChanged = 'switched';
const workerAnswerMs = 2000;

/** Switches the live versions. Once it settles, every page that opens is of the new ones. */
export async function setInstalled(key: string, modules: Installed) {
  await write(place, JSON.stringify({ key, modules }));
  const { active } = await navigator.serviceWorker.ready;
  await new Promise(heard => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = heard;
    active?.postMessage(versionsChanged, [port2]);
    // A worker that is being replaced may not answer; the next one reads the record anew.
    setTimeout(heard, workerAnswerMs);
  });
}
export const versionPath = (version: string) => `data/versions/${version}`;
