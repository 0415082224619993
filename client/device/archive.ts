/** Signed archives: download, verify, unpack aside, switch in one step. Nothing of a refused archive ever runs. */
import { names, remove, write } from './files.ts';
import { type Installed, installed, setInstalled, versionPath } from './installed.ts';

export class ArchiveError extends Error {}

/** Nothing came for this long: the download has failed. No archive keeps others waiting for longer. */
const patience = 30_000;
async function download(url: string, progress: (part: number) => void) {
  const stalled = new AbortController();
  let timer = setTimeout(() => stalled.abort(), patience);
  const response = await fetch(url, { cache: 'no-store', signal: stalled.signal });
  if (!response.ok || !response.body) throw new ArchiveError('The download failed.');
  const total = Number(response.headers.get('Content-Length'));
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  for await (const chunk of response.body as unknown as AsyncIterable<Uint8Array<ArrayBuffer>>) {
    clearTimeout(timer);
    timer = setTimeout(() => stalled.abort(), patience);
    chunks.push(chunk);
    size += chunk.length;
    if (total) progress(Math.min(1, size / total));
  }
  clearTimeout(timer);
  return new Uint8Array(await new Blob(chunks).arrayBuffer());
}

async function isSigned(zip: Uint8Array<ArrayBuffer>, url: string, publicKey: string) {
  const response = await fetch(`${url}.sig`, { cache: 'no-store', signal: AbortSignal.timeout(patience) });
  if (!response.ok) return false;
  const algorithm = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' };
  const key = await crypto.subtle.importKey(
    'spki',
    Uint8Array.from(atob(publicKey), letter => letter.charCodeAt(0)),
    algorithm,
    false,
    ['verify'],
  );
  return crypto.subtle.verify(algorithm, key, await response.arrayBuffer(), zip);
}

const isSafe = (name: string) =>
  !name.includes('\\') && name.split('/').every(part => part !== '' && part !== '.' && part !== '..');

async function unpack(zip: Uint8Array) {
  // Its tables take time to build: the first screen does not wait for them.
  const { unzipSync } = await import('./unzip.ts');
  let files: Record<string, Uint8Array>;
  try {
    // Its other way starts workers for large files, which the pages' policy forbids: it would never end.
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
  const zip = await download(url, progress);
  unpacking?.();
  if (!(await isSigned(zip, url, publicKey))) throw new ArchiveError('The download is damaged.');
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

/** Frees the space of earlier versions. Only at the start: pages that are open load parts of theirs until they close. */
export const removeOldVersions = () =>
  navigator.locks.request('orvellium.install', async () => {
    const live = Object.values((await installed())?.modules ?? {});
    // A record that could not be read says nothing about what is old.
    if (!live.length) return;
    for (const version of await names(versionPath('')))
      if (!live.includes(version)) await remove(versionPath(version)).catch(() => {});
  });
