/**
 * Installs signed archives of the app. An archive is downloaded, verified and unpacked beside the live version, and
 * then replaces it in one step.
 */
import { entryNames, remove, write } from './files.ts';
import { type LiveVersions, readInstalled, versionPath, versionsRoot, writeInstalled } from './installed.ts';
import { download, ErrorAnswer, keepTrying, removeOldParts } from './transfer.ts';
import { holdLock } from './windows.ts';

/** Thrown when an archive can't be installed. People read its message. */
export class ArchiveError extends Error {}

/** The folder of downloads that are not complete. */
const partsRoot = 'data/parts';
/**
 * Downloads an archive and checks its signature. The parts of an interrupted download may be of an older archive with
 * the same name: if the check fails then, the whole archive is downloaded again.
 */
async function fetchSigned(
  url: string,
  publicKey: string,
  onProgress: (fraction: number) => void,
  isSecondTry = false,
): Promise<Uint8Array<ArrayBuffer>> {
  const folder = `${partsRoot}/${url.slice(url.lastIndexOf('/') + 1)}`;
  const hadParts = (await entryNames(folder)).length > 0;
  const data = await download(url, folder, { onProgress }).catch(error => {
    throw error instanceof ErrorAnswer ? new ArchiveError('The download failed.') : error;
  });
  const zip = new Uint8Array(await data.arrayBuffer());
  // The parts stay until the check is over. If the app is closed meanwhile, it needn't download them again.
  const isGood = await isSigned(zip, url, publicKey);
  await remove(folder).catch(() => {});
  if (isGood) return zip;
  if (hadParts && !isSecondTry) return fetchSigned(url, publicKey, onProgress, true);
  throw new ArchiveError('The download is damaged.');
}

/** The download of the small signature file can't be cancelled. */
const neverAborted = new AbortController().signal;
async function isSigned(zip: Uint8Array<ArrayBuffer>, url: string, publicKey: string) {
  const signature = await keepTrying(async ({ signal }) => {
    const response = await fetch(`${url}.sig`, { cache: 'no-store', signal });
    return response.ok ? response.arrayBuffer() : undefined;
  }, neverAborted);
  if (!signature) return false;
  const algorithm = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' };
  const key = await crypto.subtle.importKey(
    'spki',
    Uint8Array.from(atob(publicKey), letter => letter.charCodeAt(0)),
    algorithm,
    false,
    ['verify'],
  );
  return crypto.subtle.verify(algorithm, key, signature, zip);
}

/** Refuses names such as "../app/login.js", which would lead out of the archive's own folder. */
const isSafe = (name: string) =>
  !name.includes('\\') && name.split('/').every(part => part !== '' && part !== '.' && part !== '..');

async function unpack(zip: Uint8Array) {
  // The archive library is loaded here because it is slow to load, and the first screen would wait for it.
  const { unzipSync } = await import('./unzip.ts');
  let files: Record<string, Uint8Array>;
  try {
    // The library's asynchronous `unzip` would never end: it starts workers, which the pages' security policy forbids.
    files = unzipSync(zip);
  } catch {
    throw new ArchiveError('The download is damaged.');
  }
  const entries = Object.entries(files).filter(([name]) => !name.endsWith('/'));
  if (!entries.length || !entries.every(([name]) => isSafe(name))) throw new ArchiveError('The download is damaged.');
  return entries as [string, Uint8Array<ArrayBuffer>][];
}

export interface ArchiveSource {
  url: string;
  publicKey: string;
  /** The folder of the one module that the archive holds. Without it the archive has a folder for each module. */
  module?: string;
  /** Called with the fraction of the archive that has arrived, from 0 to 1. */
  onProgress?: (fraction: number) => void;
  onDownloaded?: () => void;
}

/** Held by the window that is installing an archive or deleting old versions. */
const installLock = 'orvellium.install';
/** Installs an archive whole or not at all. Windows that install at the same time take turns. */
export async function installArchive({ url, publicKey, module, onProgress = () => {}, onDownloaded }: ArchiveSource) {
  const zip = await fetchSigned(url, publicKey, onProgress);
  onDownloaded?.();
  const files = await unpack(zip);
  await navigator.locks.request(installLock, async () => {
    // The time makes the folders' names unique: "chat-m1x2".
    const suffix = Date.now().toString(36);
    const liveVersions = (await readInstalled())?.modules ?? {};
    // A single module can only be added to an installed app. Alone it would make the app count as installed.
    if (module && !Object.keys(liveVersions).length) throw new ArchiveError('The app is not installed any more.');
    const newVersions: LiveVersions = {};
    // All files are written at the same time: one after the other takes three times as long.
    const written = await Promise.allSettled(
      files.map(([name, data]) => {
        const folder = module ?? name.slice(0, name.indexOf('/'));
        const pathInFolder = module ? name : name.slice(folder.length + 1);
        newVersions[folder] ??= `${folder}-${suffix}`;
        return write(`${versionPath(newVersions[folder])}/${pathInFolder}`, data);
      }),
    );
    const failed = written.find(result => result.status === 'rejected');
    if (failed) {
      // The files that were written are deleted: the device may be out of space.
      for (const version of Object.values(newVersions)) await remove(versionPath(version)).catch(() => {});
      throw failed.reason;
    }
    await writeInstalled(publicKey, { ...liveVersions, ...newVersions });
  });
}

/** Every window of the app holds this shared lock until it closes, so that the windows can be counted. */
const windowLock = 'orvellium.window';
/**
 * Deletes old versions of the modules when the app starts. Does nothing while another window is open, because its pages
 * may still load files of an old version.
 */
export async function removeOldVersions() {
  await holdLock(windowLock, { mode: 'shared' });
  const { held = [] } = await navigator.locks.query();
  if (held.filter(({ name }) => name === windowLock).length > 1) return;
  await removeOldParts(partsRoot);
  await navigator.locks.request(installLock, async () => {
    const live = Object.values((await readInstalled())?.modules ?? {});
    // Without the record of live versions every version would be deleted, the live ones too.
    if (!live.length) return;
    for (const version of await entryNames(versionsRoot)) {
      if (!live.includes(version)) await remove(versionPath(version)).catch(() => {});
    }
  });
}
