/** Lets people pick files, take photos and record sound or video. */
import * as keys from './keys.ts';
import { fitFrame } from './pictures.ts';
import { storage } from './storage.ts';

/** Creates an element and sets its properties. */
const createElement = <Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  fields: Partial<HTMLElementTagNameMap[Tag]>,
): HTMLElementTagNameMap[Tag] => Object.assign(document.createElement(tag), fields);

/**
 * File extensions by media type or by its last word, such as "sheet" in "application/vnd.[...].spreadsheetml.sheet".
 * Types whose last word is the extension, such as "image/png", need no line.
 */
const extensions: Record<string, string> = {
  plain: 'txt',
  msword: 'doc',
  document: 'docx',
  'ms-excel': 'xls',
  sheet: 'xlsx',
  'ms-powerpoint': 'ppt',
  presentation: 'pptx',
  'audio/mpeg': 'mp3',
  '3gpp': '3gp',
  quicktime: 'mov',
};
/**
 * Adds a missing extension to a file name. Some documents on phones have none, and other devices couldn't open them.
 */
export function withExtension(file: File) {
  const { name, type } = file;
  const lastWord = type.split(/[/.]/).pop()!;
  const extension = extensions[type] ?? extensions[lastWord] ?? lastWord;
  // Types such as "application/octet-stream" don't tell the extension.
  const isExtension = /^\w+$/.test(extension);
  if (name.includes('.') || !isExtension) return file;
  return new File([file], `${name}.${extension}`, { type });
}

export interface PickOptions {
  /** The media types to choose from, as in `<input accept>`: "image/*". */
  accept?: string;
  multiple?: boolean;
  /** Opens the phone's camera in place of its files. */
  camera?: boolean;
}
/** Notes on the device that the person picks files, until `endPicking` is called. */
function notePicking() {
  try {
    storage.writeText(keys.isPickingFiles, '1');
  } catch {
    // A full device has no room for the note, but the person can still pick files.
  }
  // Some browsers don't tell when people pick nothing. But they can only tap on the page after that.
  window.addEventListener('pointerdown', endPicking, { once: true });
}
const endPicking = () => storage.remove(keys.isPickingFiles);
/** Whether the browser has ended the page while somebody was picking files. Only the first call after that says so. */
export function wasPickingInterrupted() {
  const wasPicking = !!storage.readText(keys.isPickingFiles);
  if (wasPicking) endPicking();
  return wasPicking;
}

/** Lets the person pick files. Returns an empty list when they pick nothing. */
export function pickFiles({ accept = '', multiple = false, camera = false }: PickOptions = {}): Promise<File[]> {
  const input = createElement('input', { type: 'file', accept, multiple });
  if (camera) input.capture = 'environment';
  // Computers don't end a page while its file window is open. The app in the same browser would read the note.
  if (!WEB) notePicking();
  return new Promise<File[]>(done => {
    input.onchange = () => done([...(input.files ?? [])].map(withExtension));
    input.oncancel = () => done([]);
    input.click();
  }).finally(endPicking);
}

/**
 * A computer's camera. Undefined on phones, whose own camera app takes better pictures, and when there is no camera or
 * the person doesn't allow it.
 */
export async function cameraStream(wanted: MediaStreamConstraints) {
  const isPhone = /Android|iPhone|iPad/.test(navigator.userAgent);
  return isPhone ? undefined : navigator.mediaDevices?.getUserMedia(wanted).catch(() => undefined);
}

/**
 * Shows what the camera sees, and a button that calls `take`. Returns the result of `take`; undefined after "Cancel".
 * `take` gets the button too, so that it can make a second tap end a recording.
 */
export async function showCamera<T>(
  stream: MediaStream,
  buttonLabel: string,
  take: (video: HTMLVideoElement, button: HTMLButtonElement) => Promise<T>,
): Promise<T | undefined> {
  const dialog = createElement('dialog', { className: 'camera', ariaLabel: 'Camera' });
  const video = createElement('video', { srcObject: stream, autoplay: true, muted: true, playsInline: true });
  // The button works as soon as the camera delivers a picture.
  const shoot = createElement('button', { textContent: buttonLabel, disabled: true });
  video.onloadeddata = () => {
    shoot.disabled = false;
  };
  const cancel = createElement('button', { textContent: 'Cancel' });
  dialog.append(video, cancel, shoot);
  document.body.append(dialog);
  dialog.showModal();
  const taken = await new Promise<T | undefined>(done => {
    shoot.onclick = () => {
      void take(video, shoot).then(done);
    };
    cancel.onclick = dialog.oncancel = () => done(undefined);
    // The Escape key closes only the camera. The screen below would close too if it heard of the key.
    dialog.onkeydown = event => event.stopPropagation();
  });
  for (const track of stream.getTracks()) track.stop();
  dialog.remove();
  return taken;
}
/** Takes a photo. Without a `cameraStream` the phone's camera app takes it, or the person picks a picture. */
export async function takePhoto(): Promise<Blob | undefined> {
  const stream = await cameraStream({ video: { facingMode: 'environment', width: 1280 } });
  if (!stream) return (await pickFiles({ accept: 'image/*', camera: true }))[0];
  const maxSide = 1000;
  const bestQuality = 1;
  return showCamera(stream, 'Take photo', video => fitFrame(video, maxSide, bestQuality));
}

export interface Recording {
  extension: string;
  stop(): Promise<Blob>;
}
/** Formats of recordings, the preferred one first. The last one is used when the browser says it can write none. */
type Formats = readonly (readonly [type: string, extension: string])[];
/** Starts to record a stream. `stop` also switches the camera and the microphone off. */
export function recordStream(stream: MediaStream, formats: Formats, quality: MediaRecorderOptions): Recording {
  const [type, extension] = formats.find(([type]) => MediaRecorder.isTypeSupported(type)) ?? formats.at(-1)!;
  const recorder = new MediaRecorder(stream, { mimeType: type, ...quality });
  const parts: Blob[] = [];
  recorder.ondataavailable = ({ data }) => parts.push(data);
  const ended = new Promise<Blob>(done => {
    recorder.onstop = () => done(new Blob(parts, { type }));
  });
  const partMs = 1000;
  recorder.start(partMs);
  return {
    extension,
    stop() {
      if (recorder.state !== 'inactive') recorder.stop();
      for (const track of stream.getTracks()) track.stop();
      return ended;
    },
  };
}

const soundFormats: Formats = [
  ['audio/mp4', 'm4a'],
  ['audio/ogg', 'ogg'],
  ['audio/webm', 'weba'],
];
/** Starts to record speech. Fails when there is no microphone or the person doesn't allow it. */
export async function recordSound() {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1, sampleRate: 16_000 } });
  return recordStream(stream, soundFormats, { audioBitsPerSecond: 32_000 });
}
