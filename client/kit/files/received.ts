/** Files that others have attached: finds their copies on this device, or fetches them from the server. */
import type { Attachment } from '../../../contract/attachments.ts';
import { extensionOf } from '../../../contract/files.ts';
import { isDeviceFull, keepMedia, readMedia } from '../../device/media.ts';
import { connection } from '../../frame/server.ts';
import { tell } from '../../frame/shell.ts';
import { store, wait } from '../draw.ts';
import { say } from '../messages.ts';
import { fileAddress } from './addresses.ts';
import { addCopy, findCopyPaths, noteOpened } from './register.ts';
import { badConnection, download } from './transfers.ts';

export interface Received {
  file: Attachment;
  /** 'searching': the page looks for a copy on this device. 'missing': the server has no such file. */
  state: 'searching' | 'notFetched' | 'fetching' | 'ready' | 'missing';
  /** How much of the file is fetched, from 0 to 1. */
  progress: number;
  /** The address from which this page shows or plays the file; empty until it is on this device. */
  address: string;
  /** The copy on this device, or in the memory of this page. */
  local?: File;
  /** The file is in view, or will be soon, so it is fetched without a tap. */
  isNear: boolean;
  /** The copy is gone from this device, or fetching failed: only a tap fetches the file again. */
  needsTap: boolean;
  /** Cancels the download. */
  control?: AbortController;
}

const receivedFiles = new Map<string, Received>();
let notLookedUp: Received[] = [];

/** Returns the state of a file, which stays up to date. The first call looks for a copy on this device. */
export function receivedFile(file: Attachment): Received {
  let received = receivedFiles.get(file.id);
  if (!received) {
    received = store<Received>({
      file: { ...file },
      state: 'searching',
      progress: 0,
      address: '',
      isNear: false,
      needsTap: false,
    });
    receivedFiles.set(file.id, received);
    if (!notLookedUp.length) queueMicrotask(lookUp);
    notLookedUp.push(received);
  }
  // The office may have renamed the file since.
  received.file.name = file.name;
  return received;
}

/** Looks for the copies of all files that were drawn at the same time, with a single query. */
async function lookUp() {
  const files = notLookedUp;
  notLookedUp = [];
  const copies = await findCopyPaths(files.map(({ file }) => file.id)).catch(() => new Map<string, string>());
  await Promise.all(
    files.map(async received => {
      const path = copies.get(received.file.id);
      const local = path && (await readMedia(path));
      if (local) return markAsReady(received, local);
      // A copy was stored at this path, but it is no longer there.
      received.needsTap = !!path;
      received.state = 'notFetched';
      if (received.isNear) void fetchFile(received);
    }),
  );
}
function markAsReady(received: Received, local: File) {
  Object.assign(received, { local, address: URL.createObjectURL(local), state: 'ready' });
}

let isWaitingForConnection = false;
/** Waits for a connection, and then fetches the files that are in view. */
async function fetchWhenOnline() {
  if (isWaitingForConnection) return;
  isWaitingForConnection = true;
  while (!connection.online) await wait(2000);
  isWaitingForConnection = false;
  for (const received of receivedFiles.values()) {
    if (received.isNear) void fetchFile(received);
  }
}

async function keepOnDevice(file: Attachment, data: Blob) {
  const path = await keepMedia('Documents', extensionOf(file.name), data);
  const local = await readMedia(path);
  if (local) await addCopy({ ...file, serverId: file.id, path });
  return local;
}
/**
 * Keeps a file only until the page closes. The web edition stores no copies, because the browser caches what it has
 * fetched until Log Out.
 */
const keepInMemory = async ({ name }: Attachment, data: Blob) =>
  new File([await data.arrayBuffer()], name, { type: data.type });

/** A file that is missing, or could not be fetched before, is fetched again only when the person asks for it. */
function canFetch({ state, needsTap }: Received, wanted: boolean) {
  if (wanted) return state === 'notFetched' || state === 'missing';
  return state === 'notFetched' && !needsTap;
}
/**
 * Fetches the file. `wanted` says that the person has tapped it and waits. Files that are in view, or soon will be, are
 * fetched without a tap.
 */
export async function fetchFile(received: Received, { wanted = false } = {}) {
  if (!canFetch(received, wanted)) return;
  if (!wanted && !connection.online) {
    void fetchWhenOnline();
    return;
  }
  const { file } = received;
  const control = new AbortController();
  Object.assign(received, { state: 'fetching', progress: 0, control });
  try {
    const onProgress = (progress: number) => {
      received.progress = progress;
    };
    const onRetry = () => {
      if (wanted) say(badConnection, 'note');
    };
    const keep = (data: Blob) => (WEB ? keepInMemory(file, data) : keepOnDevice(file, data));
    const local = await download(file, wanted, { signal: control.signal, onProgress, onRetry }, keep);
    if (local) markAsReady(received, local);
    // `download` returns nothing when the server has no such file.
    else received.state = 'missing';
  } catch (error) {
    received.state = 'notFetched';
    received.needsTap = true;
    if (control.signal.aborted) return;
    if (isDeviceFull(error)) await showWithoutCopy(received, control.signal);
    else if (wanted && !(await connection.check())) say('No internet connection.');
    else say('Download Failed. Please retry');
  }
}
/** Returns the file's copy on this device. Without one, the file is fetched first. Undefined when that fails. */
export async function localCopyOf(received: Received) {
  while (received.state === 'searching' || received.state === 'fetching') await wait(50);
  // Without a network, half a minute of messages about bad connections would follow when there are many files.
  if (connection.online) await fetchFile(received, { wanted: true });
  return received.local;
}
/** Fetches files before they come into view, so that they are there when the network is lost. */
export function fetchAhead(files: readonly Attachment[]) {
  for (const received of files.map(receivedFile)) {
    received.isNear = true;
    void fetchFile(received);
  }
}
/** Shows a file for whose copy the device has no room. The file is lost when the page closes. */
async function showWithoutCopy(received: Received, signal: AbortSignal) {
  const answer = await fetch(fileAddress(received.file.id), { credentials: 'include', signal }).catch(() => undefined);
  const data = answer?.ok && (await answer.blob().catch(() => undefined));
  if (data) markAsReady(received, await keepInMemory(received.file, data));
  else say('There is no room on this device for this file.');
}
export const cancelFetch = ({ control }: Received) => control?.abort();

/** Opens the file in the viewer or app that the device has for its kind. */
export function openLocal({ file, local }: Received) {
  if (!local) return;
  void noteOpened(file.id);
  tell('openFile', local, file.name, file.id);
}
