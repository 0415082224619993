/**
 * Transfers files over bad connections. A transfer that stops moving counts as interrupted, and is tried again. A
 * download continues where it stopped, even after the page was closed, because its parts are stored on this device.
 */
import { entryNames, read, remove, write } from './files.ts';

/** A transfer counts as interrupted when nothing has moved for this long. */
export const standstillMs = 15_000;
/** The pauses before the second, the third and the fourth try. */
const pausesMs = [1000, 2000, 4000];
const partBytes = 1_000_000;

/** Thrown when the connection was interrupted, so that another try may succeed. */
export class ConnectionLost extends Error {}

/** `fetch` throws a TypeError when it can't reach the server or loses the connection. */
export const isConnectionLost = (error: unknown) => error instanceof ConnectionLost || error instanceof TypeError;

/** One try of a transfer. `keepTrying` passes it to the function that transfers the data. */
export interface Attempt {
  /** Aborted when nothing moves any more, or when the caller has given up. */
  signal: AbortSignal;
  /** Has to be called whenever data has moved. More data then has to move within `standstillMs`. */
  moved(): void;
  /** Gives the attempt this much time, even if nothing moves. */
  allow(ms: number): void;
  /** Has to be called when a part is stored. The next interruption then counts as the first one. */
  partStored(): void;
}
/** Calls `work` until it succeeds or was interrupted four times in a row. `onRetry` is called before each new try. */
export async function keepTrying<T>(
  work: (attempt: Attempt) => Promise<T>,
  signal: AbortSignal,
  onRetry: () => unknown = () => {},
): Promise<T> {
  for (let interruptions = 0; ; ) {
    const attemptControl = new AbortController();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const allow = (ms: number) => {
      clearTimeout(timer);
      timer = setTimeout(() => attemptControl.abort(new ConnectionLost('The line stands still')), ms);
    };
    const moved = () => allow(standstillMs);
    const stop = () => attemptControl.abort(signal.reason);
    signal.addEventListener('abort', stop);
    moved();
    try {
      signal.throwIfAborted();
      const partStored = () => {
        interruptions = 0;
      };
      return await work({ signal: attemptControl.signal, moved, allow, partStored });
    } catch (error) {
      const wasInterrupted = isConnectionLost(error) || attemptControl.signal.aborted;
      if (signal.aborted || !wasInterrupted || interruptions === pausesMs.length) throw error;
    } finally {
      clearTimeout(timer);
      signal.removeEventListener('abort', stop);
    }
    onRetry();
    const pauseMs = pausesMs[interruptions];
    interruptions++;
    await new Promise<void>(done => {
      setTimeout(done, pauseMs);
      signal.addEventListener('abort', () => done(), { once: true });
    });
  }
}

interface DownloadOptions {
  signal?: AbortSignal;
  /** Called with the fraction of the file that has arrived, from 0 to 1. */
  onProgress?(fraction: number): void;
  onRetry?(): unknown;
  credentials?: RequestCredentials;
  /** "no-store" unless given: most callers store the file themselves. */
  cache?: RequestCache;
}
/** Thrown when the server has answered with an error, so that another try would not help. */
export class ErrorAnswer extends Error {
  readonly status: number;
  constructor(status: number) {
    super(`The server answered ${status}`);
    this.status = status;
  }
}
/** Reads the stored parts of a download. */
async function readParts(folder: string) {
  const names = (await entryNames(folder)).sort();
  const parts = await Promise.all(names.map(name => read(`${folder}/${name}`)));
  return parts.filter(part => part !== undefined);
}
const bytesOf = (parts: Blob[]) => new Blob(parts).size;

/** Downloads a file. Its parts stay in `folder` until the caller has stored the file and deletes them. */
export function download(address: string, folder: string, options: DownloadOptions = {}): Promise<Blob> {
  const {
    signal = new AbortController().signal,
    onProgress = () => {},
    onRetry,
    credentials,
    cache = 'no-store',
  } = options;

  /** Fetches what comes after the stored parts, and returns the whole file. */
  async function fetchRest(attempt: Attempt) {
    const storedParts = await readParts(folder);
    const storedBytes = bytesOf(storedParts);
    const headers: HeadersInit = storedBytes ? { Range: `bytes=${storedBytes}-` } : {};
    const answer = await fetch(address, {
      headers,
      signal: attempt.signal,
      cache,
      ...(credentials && { credentials }),
    });
    // A server that is just restarting still has the file, so the stored parts are kept.
    if (answer.status >= 502) throw new ConnectionLost('The server is not there just now');
    const isPartialContent = answer.status === 206;
    if (!storedBytes || isPartialContent) return receive(answer, storedParts, attempt);
    // The server has no more data after the stored parts, so they are the whole file.
    if (answer.headers.get('Content-Range') === `bytes */${storedBytes}`) return new Blob(storedParts);
    // The answer doesn't continue the stored parts, mostly because the file has changed.
    await remove(folder);
    // An answer with the status 416 has no data. The error makes `keepTrying` ask for the whole file.
    if (answer.status === 416) throw new ConnectionLost('The stored parts do not fit the file');
    return receive(answer, [], attempt);
  }
  /** Receives the data that comes after `parts`, stores it in further parts, and returns the whole file. */
  async function receive({ ok, status, headers, body }: Response, parts: Blob[], attempt: Attempt) {
    if (!ok || !body) throw new ErrorAnswer(status);
    let arrivedBytes = bytesOf(parts);
    const totalBytes = arrivedBytes + Number(headers.get('Content-Length'));
    /** The data that has arrived since the last part was stored. */
    let chunks: Uint8Array<ArrayBuffer>[] = [];
    let chunkBytes = 0;
    const storePart = async () => {
      if (!chunkBytes) return;
      const part = new Blob(chunks);
      chunks = [];
      chunkBytes = 0;
      const path = `${folder}/${String(parts.length).padStart(6, '0')}`;
      await write(path, part);
      // From now on the part is read from the device, so a large file doesn't have to fit into the memory.
      parts.push((await read(path))!);
    };
    const reader = body.getReader();
    try {
      for (let next = await reader.read(); !next.done; next = await reader.read()) {
        attempt.moved();
        chunks.push(next.value);
        chunkBytes += next.value.length;
        arrivedBytes += next.value.length;
        onProgress(totalBytes ? Math.min(1, arrivedBytes / totalBytes) : 1);
        if (chunkBytes < partBytes) continue;
        await storePart();
        attempt.partStored();
      }
    } catch (error) {
      await storePart();
      throw error;
    }
    return new Blob([...parts, ...chunks], { type: headers.get('Content-Type') ?? '' });
  }

  // Two pages that want the same file take turns, because they would write the same parts.
  return navigator.locks.request(`orvellium.download ${folder}`, () =>
    keepTrying(fetchRest, signal, onRetry).catch(async error => {
      // After an interruption the parts are needed again. After another error, as on a full device, they are deleted.
      if (!signal.aborted && !isConnectionLost(error)) await remove(folder).catch(() => {});
      throw error;
    }),
  );
}

const weekMs = 7 * 86_400_000;
/** Deletes the parts of downloads that began more than a week ago. `root` has a folder for each download. */
export async function removeOldParts(root: string) {
  for (const name of await entryNames(root)) {
    const folder = `${root}/${name}`;
    const [firstPart] = await readParts(folder);
    if (!firstPart || firstPart.lastModified < Date.now() - weekMs) await remove(folder).catch(() => {});
  }
}
