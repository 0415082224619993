/** Signed archives: download, verify, unpack aside, switch in one step. Nothing of a refused archive ever runs. */
import { names, remove, write } from './files.ts';
import { type Installed, installed, setInstalled, versionPath } from './installed.ts';
import { Answered, download, keepTrying, removeOldParts } from './transfer.ts';

export class ArchiveError extends Error {}

const parts = 'data/parts';
/** Parts that had come before may be of an earlier archive of the same name: then the archive is fetched anew. */
async function fetchSigned(url: string, publicKey: string, progress: (part: number) => void) {
  const folder = `${parts}/${url.slice(url.lastIndexOf('/') + 1)}`;
  const before = (await names(folder)).length > 0;
  const data = await download(url, folder, { progress }).catch(error => {
    throw error instanceof Answered ? new ArchiveError('The download failed.') : error;
  });
  const zip = new Uint8Array(await data.arrayBuffer());
  // A line that is cut now costs no second download.
  const isGood = await isSigned(zip, url, publicKey);
  await remove(folder).catch(() => {});
  if (isGood) return zip;
  if (before) return fetchSigned(url, publicKey, progress);
  throw new ArchiveError('The download is damaged.');
}

async function isSigned(zip: Uint8Array<ArrayBuffer>, url: string, publicKey: string) {
  const signature = await keepTrying(async ({ signal }) => {
    const response = await fetch(`${url}.sig`, { cache: 'no-store', signal });
    return response.ok ? response.arrayBuffer() : undefined;
  }, new AbortController().signal);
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

const isSafe = (name: string) =>
  !name.includes('\\') && name.split('/').every(part => part !== '' && part !== '.' && part !== '..');

async function unpack(zip: Uint8Array) {
  // The archive library builds tables when it is loaded: the first screen does not wait for that.
  const { unzipSync } = await import('./unzip.ts');
  let files: Record<string, Uint8Array>;
  try {
    // The library's other function starts workers for large files, which the pages' policy forbids: it would never end.
    files = unzipSync(zip);
  } catch {
    throw new ArchiveError('The download is damaged.');
  }
  const found = Object.entries(files).filter(([name]) => !name.endsWith('/'));
  if (!found.length || !found.every(([name]) => isSafe(name))) throw new ArchiveError('The download is damaged.');
  return found as [string, Uint8Array<ArrayBuffer>][];
}

export interface ArchiveSource {
  url: string;
  publicKey: string;
  /** The one module whose folder the archive fills; without it the archive holds a folder for each module. */
  module?: string;
  progress?: (part: number) => void;
  /** The download is complete, unpacking begins. */
  unpacking?: () => void;
}

/** Installs an archive whole or not at all. Windows that install at the same time take turns. */
export async function installArchive({ url, publicKey, module, progress = () => {}, unpacking }: ArchiveSource) {
  const zip = await fetchSigned(url, publicKey, progress);
  unpacking?.();
  const files = await unpack(zip);
  await navigator.locks.request('orvellium.install', async () => {
    const stamp = Date.now().toString(36);
    const before = (await installed())?.modules ?? {};
    // A record with this module alone would pass for an installed app that can't start.
    if (module && !Object.keys(before).length) throw new ArchiveError('The app is not installed any more.');
    const fresh: Installed = {};
    // Side by side: one after the other they take three times as long.
    const written = await Promise.allSettled(
      files.map(([name, data]) => {
        const folder = module ?? name.slice(0, name.indexOf('/'));
        fresh[folder] ??= `${folder}-${stamp}`;
        return write(`${versionPath(fresh[folder])}/${module ? name : name.slice(folder.length + 1)}`, data);
      }),
    );
    const failed = written.find(one => one.status === 'rejected');
    if (failed) {
      // A device without space gets back what was taken.
      for (const version of Object.values(fresh)) await remove(versionPath(version)).catch(() => {});
      throw failed.reason;
    }
    await setInstalled(publicKey, { ...before, ...fresh });
  });
}

const openWindow = 'orvellium.window';
/**
 * Frees the space of earlier versions, when the app starts and no other window is open: pages load parts of their own
 * version until they close.
 */
export async function removeOldVersions() {
  const isHeld = new Promise<void>(held => {
    // Until this window closes.
    void navigator.locks.request(openWindow, { mode: 'shared' }, () => new Promise(() => held()));
  });
  await isHeld;
  const { held = [] } = await navigator.locks.query();
  if (held.filter(({ name }) => name === openWindow).length > 1) return;
  await removeOldParts(parts);
  await navigator.locks.request('orvellium.install', async () => {
    const live = Object.values((await installed())?.modules ?? {});
    // A record that could not be read says nothing about what is old.
    if (!live.length) return;
    for (const version of await names(versionPath(''))) {
      if (!live.includes(version)) await remove(versionPath(version)).catch(() => {});
    }
  });
}
