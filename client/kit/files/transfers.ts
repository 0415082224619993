/** Files between this device and the file server. At most three travel at once; what a person waits for goes first. */
import { keepStream } from '../../device/media.ts';
import { shell } from '../../frame/shell.ts';
import { removalAddress } from './addresses.ts';

const most = 3;
let running = 0;
const waiting: { start(): void; urgent: boolean }[] = [];

function next() {
  if (running >= most || !waiting.length) return;
  const at = Math.max(
    0,
    waiting.findIndex(one => one.urgent),
  );
  running++;
  waiting.splice(at, 1)[0]!.start();
}
async function inTurn<T>(work: () => Promise<T>, signal: AbortSignal, urgent: boolean): Promise<T> {
  await new Promise<void>((start, fail) => {
    const own = { start, urgent };
    waiting.push(own);
    signal.addEventListener('abort', () => {
      const at = waiting.indexOf(own);
      if (at >= 0) waiting.splice(at, 1);
      if (at >= 0) fail(signal.reason);
    });
    next();
  });
  try {
    signal.throwIfAborted();
    return await work();
  } finally {
    running--;
    next();
  }
}

export interface Transfer {
  signal: AbortSignal;
  /** From 0 to 1. */
  onProgress(part: number): void;
}
/** The server's own words about a file that it does not take. */
export class NotTaken extends Error {}

const loginKey = () =>
  /(?:^|; *)ovUserLoginKey=([^;]*)/.exec(shell.loginCookieString ?? '')?.[1]?.replaceAll('"', '') ?? '';

/** Sends a file and answers its id on the server. */
export function upload(
  file: Blob,
  about: { name: string; module: string; preview?: Blob },
  { signal, onProgress }: Transfer,
): Promise<string> {
  const form = new FormData();
  form.append('module', about.module);
  form.append('ovUserLoginKey', loginKey());
  if (about.preview) form.append('preview', about.preview, 'preview.jpg');
  form.append('file', file, about.name);
  const send = () =>
    new Promise<string>((done, fail) => {
      const request = new XMLHttpRequest();
      request.upload.onprogress = ({ loaded, total }) => onProgress(total ? loaded / total : 1);
      request.onload = () => {
        const { fileIdListBean: [id] = [], message } = readReply(request.responseText);
        if (id) done(id);
        else fail(message ? new NotTaken(message) : new Error('No id'));
      };
      request.onerror = request.onabort = () => fail(new Error('The transfer was cut'));
      signal.addEventListener('abort', () => request.abort());
      request.open('POST', `${window.OVConfig.fs}AppUpload`);
      request.withCredentials = true;
      request.send(form);
    });
  return inTurn(send, signal, true);
}
function readReply(text: string): { fileIdListBean?: string[]; message?: string } {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}

/** Fetches a file into the media folders and answers its path; nothing when the server has no such file. */
export function download(
  address: string,
  extension: string,
  urgent: boolean,
  { signal, onProgress }: Transfer,
): Promise<string | undefined> {
  const fetchIt = async () => {
    const answer = await fetch(address, { credentials: 'include', signal });
    if (answer.status === 404) return undefined;
    if (!answer.ok || !answer.body) throw new Error(`The server answered ${answer.status}`);
    const total = Number(answer.headers.get('Content-Length'));
    let received = 0;
    const counted = answer.body.pipeThrough(
      new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
        transform(chunk, control) {
          received += chunk.length;
          onProgress(total ? received / total : 1);
          control.enqueue(chunk);
        },
        flush() {
          if (!received) throw new EmptyFile();
        },
      }),
    );
    return keepStream('Documents', extension, counted).catch(error => {
      if (error instanceof EmptyFile) return undefined;
      throw error;
    });
  };
  return inTurn(fetchIt, signal, urgent);
}
/** An empty answer is the server's way of saying that there is no file. */
class EmptyFile extends Error {}

/** Never by reading an address: a picture or a link in a text would do it too. */
export const removeUploaded = (id: string) =>
  fetch(removalAddress(id), { method: 'POST', credentials: 'include' }).catch(() => {});
