/** Uploads and downloads files. At most three are transferred at once; those that a person waits for go first. */
import { mediaParts, removeMedia } from '../../device/media.ts';
import {
  type Attempt,
  ConnectionLost,
  ErrorAnswer,
  download as fetchInParts,
  keepTrying,
  standstillMs,
} from '../../device/transfer.ts';
import { shell } from '../../frame/shell.ts';
import { wait } from '../draw.ts';
import { arrivalAddress, fileAddress, removalAddress } from './addresses.ts';

const mostTransfers = 3;
let running = 0;
/** Transfers that wait for their turn. Somebody waits for the `urgent` ones. */
const waiting: { start(): void; urgent: boolean }[] = [];

/** Starts the transfer that a person waits for, or else the one that has waited longest. */
function startNext() {
  const next = waiting.find(({ urgent }) => urgent) ?? waiting[0];
  if (!next || running >= mostTransfers) return;
  waiting.splice(waiting.indexOf(next), 1);
  running++;
  next.start();
}
/** Runs a transfer when its turn comes. Throws when it is cancelled before that. */
async function inTurn<T>(
  work: () => Promise<T>,
  { signal, urgent }: { signal: AbortSignal; urgent: boolean },
): Promise<T> {
  await new Promise<void>((start, fail) => {
    const turn = { start, urgent };
    waiting.push(turn);
    signal.addEventListener('abort', () => {
      const index = waiting.indexOf(turn);
      const hasStarted = index < 0;
      if (hasStarted) return;
      waiting.splice(index, 1);
      fail(signal.reason);
    });
    startNext();
  });
  try {
    signal.throwIfAborted();
    return await work();
  } finally {
    running--;
    startNext();
  }
}

export const badConnection = 'The connection is bad. Trying again ...';
export interface Transfer {
  signal: AbortSignal;
  /** Called with the transferred part of the file, from 0 to 1. */
  onProgress(progress: number): void;
  /** Called when the connection was lost and another try follows. */
  onRetry(): unknown;
}
/** The server refuses a file. The message is the server's reason in words. */
export class FileRefused extends Error {}

/** The key of the sign-in, which the shell has in its cookies. Uploads send it along. */
const loginKey = () =>
  /(?:^|; *)ovUserLoginKey=([^;]*)/.exec(shell.loginCookieString ?? '')?.[1]?.replaceAll('"', '') ?? '';

/**
 * Asks the server how many bytes of an upload have arrived. Behind some proxies the server can't tell. Returns undefined
 * when no answer came.
 */
async function askForArrival(tryId: string, signal: AbortSignal) {
  const answer = await fetch(arrivalAddress(tryId), { credentials: 'include', signal }).catch(() => undefined);
  if (!answer) return undefined;
  const arrived = answer.ok ? await answer.json().catch(() => undefined) : undefined;
  return { bytes: 0, complete: false, ...arrived, isUnknown: answer.status === 404 };
}
const slowestBytesPerMs = 20;
/**
 * Keeps a slow upload from being cancelled. The browser reports a photo as sent long before the server has all its
 * bytes. So the server is asked how many bytes have arrived, and the upload may go on as long as their number grows.
 * When the server can't tell, the upload gets as much time as a very slow connection needs.
 */
async function followArrival(tryId: string, size: number, attempt: Attempt, isOpen: () => boolean) {
  let isFirstAnswer = true;
  let bytesBefore = 0;
  for (;;) {
    // Most uploads take less time than this, so the server need not be asked about them.
    await wait(2000);
    if (!isOpen()) return;
    const arrival = await askForArrival(tryId, attempt.signal);
    if (!isOpen()) return;
    if (!arrival) continue;
    if (arrival.complete || arrival.bytes > bytesBefore) attempt.moved();
    // Only the first answer does this, because the time is enough for the whole upload.
    else if (isFirstAnswer && arrival.isUnknown) attempt.allow(standstillMs + size / slowestBytesPerMs);
    isFirstAnswer = false;
    bytesBefore = arrival.bytes;
  }
}

interface Upload {
  name: string;
  /** What the file is for, as "NOTICE". */
  module: string;
  preview?: Blob;
  /** Stays the same when an upload is tried again: so the server recognises a file that it already has. */
  uploadId: string;
}
function uploadForm(file: Blob, { name, module, preview, uploadId }: Upload) {
  const form = new FormData();
  // `sendForm` writes the id of each try into this field. It is the first one, because the server has to read it
  // before the file.
  form.append('try', '');
  form.append('module', module);
  form.append('page', location.pathname + location.search);
  form.append('ovUserLoginKey', loginKey());
  form.append('sent', uploadId);
  if (preview) form.append('preview', preview, 'preview.jpg');
  form.append('file', file, name);
  return form;
}
/** Sends the form once, and returns the file's id on the server. */
const sendForm = (form: FormData, attempt: Attempt, onProgress: Transfer['onProgress']) =>
  new Promise<string>((done, fail) => {
    // With this id, `followArrival` asks how many bytes have arrived.
    const tryId = crypto.randomUUID();
    form.set('try', tryId);
    const request = new XMLHttpRequest();
    const isOpen = () => request.readyState !== XMLHttpRequest.DONE && !attempt.signal.aborted;
    request.upload.onprogress = ({ loaded, total }) => {
      attempt.moved();
      onProgress(total ? loaded / total : 1);
    };
    request.upload.onload = ({ total }) => {
      void followArrival(tryId, total, attempt, isOpen);
    };
    request.onload = () => {
      const { fileIdListBean, message } = readReply(request.responseText);
      const id = fileIdListBean?.[0];
      if (id) done(id);
      else if (message) fail(new FileRefused(message));
      // A proxy answers in place of a server that is just starting again. The upload is then tried again.
      else if (request.status >= 502) fail(new ConnectionLost('The server is not there just now'));
      else fail(new Error('No id'));
    };
    request.onerror = request.onabort = () => fail(new ConnectionLost('The transfer was cut'));
    attempt.signal.addEventListener('abort', () => request.abort());
    request.open('POST', `${window.OVConfig.fs}AppUpload`);
    request.withCredentials = true;
    request.send(form);
  });
function readReply(text: string): { fileIdListBean?: string[]; message?: string } {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}
/** Sends a file and returns its id on the server. */
export function upload(file: Blob, about: Upload, { signal, onProgress, onRetry }: Transfer): Promise<string> {
  const form = uploadForm(file, about);
  const send = (attempt: Attempt) => sendForm(form, attempt, onProgress);
  return inTurn(() => keepTrying(send, signal, onRetry), { signal, urgent: true });
}

/** Fetches a file, and returns what `keep` makes of it. Returns undefined when the server has no such file. */
export function download<T>(
  file: { id: string },
  urgent: boolean,
  { signal, onProgress, onRetry }: Transfer,
  keep: (data: Blob) => Promise<T>,
): Promise<T | undefined> {
  const partsFolder = `${mediaParts}/${file.id}`;
  const fetchAndKeep = async () => {
    // Phones store the file themselves. The web edition has it only in memory, so the browser may cache it.
    const cache = WEB ? 'default' : 'no-store';
    const options = { signal, onRetry, onProgress, credentials: 'include', cache } as const;
    const data = await fetchInParts(fileAddress(file.id), partsFolder, options).catch(error => {
      if (error instanceof ErrorAnswer && error.status === 404) return undefined;
      throw error;
    });
    // An empty answer is the server's way of saying that there is no file.
    if (!data?.size) return undefined;
    try {
      return await keep(data);
    } finally {
      await removeMedia(partsFolder);
    }
  };
  return inTurn(fetchAndKeep, { signal, urgent });
}

/** Whether the server has deleted an upload, as it does after some days when nothing was sent or saved with it. */
export const isUploadDeleted = (id: string) =>
  fetch(fileAddress(id), { method: 'HEAD', credentials: 'include' }).then(
    ({ status }) => status === 404,
    () => false,
  );

/** Deletes an upload. It takes a POST: otherwise a picture or a link in somebody's text could delete files. */
export const removeUploaded = (id: string) =>
  fetch(removalAddress(id), { method: 'POST', credentials: 'include' }).catch(() => {});
