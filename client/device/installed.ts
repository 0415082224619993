/**
 * Stores which unpacked version of each module is the live one. The installer writes this record and the service worker
 * reads it. It is one small file, so that an update of several modules takes effect in one step.
 */
import { read, write } from './files.ts';

/** The address below which the service worker serves the installed app. */
export const dataRoot = '/device/Orvellium/Orvellium Documents/';
export const shellPage = 'app/login';
/** The address that opens the app. Its parameters are the versions of the app's packages in the stores. */
export const shellAddress = `${dataRoot}${shellPage}?android=1.9&ios=1.1`;
/** The folder of the live version for each module's folder: `{ chat: 'chat-m1x2' }`. */
export type LiveVersions = Record<string, string>;

const recordPath = 'data/installed.json';
/** The live versions, and the public key with which their archives were verified. */
export async function readInstalled(): Promise<{ key: string; modules: LiveVersions } | undefined> {
  try {
    const record = await read(recordPath);
    return record && JSON.parse(await record.text());
  } catch {
    return undefined;
  }
}

/** With this message the installer tells the service worker to forget the old versions. The worker answers it. */
export const versionsChanged = 'switched';
const workerAnswerMs = 2000;

/**
 * Makes these versions the live ones. Pages that open after this call has ended come from them. `publicKey` is the key
 * with which their archives were verified.
 */
export async function writeInstalled(publicKey: string, modules: LiveVersions) {
  await write(recordPath, JSON.stringify({ key: publicKey, modules }));
  const { active } = await navigator.serviceWorker.ready;
  await new Promise(done => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = done;
    active?.postMessage(versionsChanged, [port2]);
    // A service worker that is just being replaced may not answer. The new service worker reads the new record anyway.
    setTimeout(done, workerAnswerMs);
  });
}
/** The folder with all unpacked versions, the live ones and older ones. */
export const versionsRoot = 'data/versions';
export const versionPath = (version: string) => `${versionsRoot}/${version}`;
