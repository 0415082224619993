/**
 * Transfers on bad lines. One that stands still counts as cut, and what was cut is tried again; a download goes on where
 * it stopped, also after the page was closed, because what has come lies in parts on this device.
 */
import { names, read, remove, write } from './files.ts';

/** Nothing moved for this long. */
export const standstillMs = 15_000;
const pausesMs = [1000, 2000, 4000];
const partBytes = 1_000_000;

/** The line, not the server, is why it failed. */
export class Cut extends Error {}

/** A fetch that finds no server, or loses it, ends in a "TypeError". */
export const isCut = (error: unknown) => error instanceof Cut || error instanceof TypeError;

export interface Line {
  signal: AbortSignal;
  /** Something has moved: the line stands still only after another while. */
  moved(longest?: number): void;
  /** What has come is kept, so the next cut counts as the first. */
  gained(): void;
}
/** Tries until it works, or the line fails several times in a row. `onRetry` hears of each cut. */
export async function keepTrying<T>(
  work: (line: Line) => Promise<T>,
  signal: AbortSignal,
  onRetry: () => unknown = () => {},
): Promise<T> {
  for (let cuts = 0; ; ) {
    const still = new AbortController();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const moved = (longest = standstillMs) => {
      clearTimeout(timer);
      timer = setTimeout(() => still.abort(new Cut('The line stands still')), longest);
    };
    const stop = () => still.abort(signal.reason);
    signal.addEventListener('abort', stop);
    moved();
    try {
      signal.throwIfAborted();
      const gained = () => {
        cuts = 0;
      };
      return await work({ signal: still.signal, moved, gained });
    } catch (error) {
      if (signal.aborted || !(isCut(error) || still.signal.aborted) || cuts === pausesMs.length) throw error;
    } finally {
      clearTimeout(timer);
      signal.removeEventListener('abort', stop);
    }
    onRetry();
    await new Promise<void>(done => {
      setTimeout(done, pausesMs[cuts++]);
      signal.addEventListener('abort', () => done(), { once: true });
    });
  }
}

interface Download {
  signal?: AbortSignal;
  progress?(part: number): void;
  onRetry?(): unknown;
  credentials?: RequestCredentials;
  /** What comes is kept by the caller, unless the browser is to do so. */
  cache?: RequestCache;
}
/** The server has an answer of its own, which another try would only repeat. */
export class Answered extends Error {
  readonly status: number;
  constructor(status: number) {
    super(`The server answered ${status}`);
    this.status = status;
  }
}
/** The whole file. Its parts lie in `folder` until the caller has put it in its place, and removes them. */
export function download(address: string, folder: string, options: Download = {}): Promise<Blob> {
  const {
    signal = new AbortController().signal,
    progress = () => {},
    onRetry,
    credentials,
    cache = 'no-store',
  } = options;
  async function fetchRest(line: Line) {
    const found = await Promise.all((await names(folder)).sort().map(name => read(`${folder}/${name}`)));
    let parts = found.filter(part => part !== undefined);
    let size = new Blob(parts).size;
    const headers: HeadersInit = size ? { Range: `bytes=${size}-` } : {};
    const answer = await fetch(address, {
      headers,
      signal: line.signal,
      cache,
      ...(credentials && { credentials }),
    });
    if (size && answer.status !== 206) {
      // All of it had come already, or the file is another one by now.
      if (answer.headers.get('Content-Range') === `bytes */${size}`) return new Blob(parts);
      await remove(folder);
      parts = [];
      size = 0;
      if (answer.status === 416) throw new Cut('It begins anew');
    }
    if (answer.status >= 502) throw new Cut('The server is not there just now');
    if (!answer.ok || !answer.body) throw new Answered(answer.status);
    const total = size + Number(answer.headers.get('Content-Length'));

    let fresh: Uint8Array<ArrayBuffer>[] = [];
    let waiting = 0;
    let count = parts.length;
    const keep = async () => {
      if (!waiting) return;
      const part = new Blob(fresh);
      fresh = [];
      waiting = 0;
      const place = `${folder}/${String(count).padStart(6, '0')}`;
      count++;
      await write(place, part);
      parts.push((await read(place))!);
    };
    const reader = answer.body.getReader();
    try {
      for (let next = await reader.read(); !next.done; next = await reader.read()) {
        line.moved();
        fresh.push(next.value);
        waiting += next.value.length;
        size += next.value.length;
        progress(total ? Math.min(1, size / total) : 1);
        if (waiting < partBytes) continue;
        await keep();
        line.gained();
      }
    } catch (error) {
      await keep();
      throw error;
    }
    return new Blob([...parts, ...fresh], { type: answer.headers.get('Content-Type') ?? '' });
  }
  // Two pages may want the same file.
  return navigator.locks.request(`orvellium.download ${folder}`, () =>
    keepTrying(fetchRest, signal, onRetry).catch(async error => {
      // A device without room for it needs no beginning of it.
      if (!signal.aborted && !isCut(error)) await remove(folder).catch(() => {});
      throw error;
    }),
  );
}

const weekMs = 7 * 86_400_000;
/** Removes what nobody has gone on with. */
export async function removeOldParts(place: string) {
  for (const name of await names(place)) {
    const [first] = await names(`${place}/${name}`);
    const part = first && (await read(`${place}/${name}/${first}`));
    if (!part || part.lastModified < Date.now() - weekMs) await remove(`${place}/${name}`).catch(() => {});
  }
}
