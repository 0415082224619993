/** What a person picks or records. Nothing picked is an empty list. */
import { fitFrame } from './pictures.ts';

const make = <Tag extends keyof HTMLElementTagNameMap>(tag: Tag, fields: Partial<HTMLElementTagNameMap[Tag]>) =>
  Object.assign<HTMLElement, object>(document.createElement(tag), fields) as HTMLElementTagNameMap[Tag];

/** The endings of names, where the last word of a type is another. */
const endings: Record<string, string> = {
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
/** Phones have documents whose names don't end in what they are: nobody could open them elsewhere. */
export function withEnding(file: File) {
  const { name, type } = file;
  const word = type.split(/[/.]/).pop()!;
  const ending = endings[type] ?? endings[word] ?? word;
  return name.includes('.') || !/^\w+$/.test(ending) ? file : new File([file], `${name}.${ending}`, { type });
}

export interface Picking {
  accept?: string;
  multiple?: boolean;
  /** The phone's camera in place of its files. */
  camera?: boolean;
}
export function pickFiles({ accept = '', multiple = false, camera = false }: Picking = {}): Promise<File[]> {
  const input = make('input', { type: 'file', accept, multiple });
  if (camera) input.capture = 'environment';
  return new Promise(done => {
    input.onchange = () => done([...(input.files ?? [])].map(withEnding));
    input.oncancel = () => done([]);
    input.click();
  });
}

/** A phone's own camera is better than what a page makes of its stream: there it has none. */
export const cameraStream = async (wanted: MediaStreamConstraints) =>
  /Android|iPhone|iPad/.test(navigator.userAgent)
    ? undefined
    : navigator.mediaDevices?.getUserMedia(wanted).catch(() => undefined);

/** Shows what the camera sees until `take`, which a button begins, has made something of it, or the person gives up. */
export async function showCamera<T>(
  stream: MediaStream,
  label: string,
  take: (video: HTMLVideoElement, button: HTMLButtonElement) => Promise<T>,
): Promise<T | undefined> {
  const dialog = make('dialog', { className: 'camera', ariaLabel: 'Camera' });
  const video = make('video', { srcObject: stream, autoplay: true, muted: true, playsInline: true });
  // There is nothing to take until the camera has woken up.
  const shoot = make('button', { textContent: label, disabled: true });
  video.onloadeddata = () => {
    shoot.disabled = false;
  };
  const cancel = make('button', { textContent: 'Cancel' });
  dialog.append(video, cancel, shoot);
  document.body.append(dialog);
  dialog.showModal();
  const taken = await new Promise<T | undefined>(done => {
    shoot.onclick = () => {
      void take(video, shoot).then(done);
    };
    cancel.onclick = dialog.oncancel = () => done(undefined);
    // Escape closes the camera, not the screen below.
    dialog.onkeydown = event => event.stopPropagation();
  });
  for (const track of stream.getTracks()) track.stop();
  dialog.remove();
  return taken;
}
/** One photo. Without a camera that a page may use, a picture is picked instead. */
export async function takePhoto(): Promise<Blob | undefined> {
  const stream = await cameraStream({ video: { facingMode: 'environment', width: 1280 } });
  return stream
    ? showCamera(stream, 'Take photo', video => fitFrame(video, 1000, 1))
    : (await pickFiles({ accept: 'image/*', camera: true }))[0];
}

export interface Recording {
  extension: string;
  stop(): Promise<Blob>;
}
/** The endings name what each browser can write; the last one is what all can. */
type Formats = readonly (readonly [type: string, extension: string])[];
export function recordStream(stream: MediaStream, formats: Formats, quality: MediaRecorderOptions): Recording {
  const [type, extension] = formats.find(([type]) => MediaRecorder.isTypeSupported(type)) ?? formats.at(-1)!;
  const recorder = new MediaRecorder(stream, { mimeType: type, ...quality });
  const parts: Blob[] = [];
  recorder.ondataavailable = ({ data }) => parts.push(data);
  const ended = new Promise<Blob>(done => {
    recorder.onstop = () => done(new Blob(parts, { type }));
  });
  recorder.start(1000);
  return {
    extension,
    stop() {
      if (recorder.state !== 'inactive') recorder.stop();
      for (const track of stream.getTracks()) track.stop();
      return ended;
    },
  };
}

const sounds: Formats = [
  ['audio/mp4', 'm4a'],
  ['audio/ogg', 'ogg'],
  ['audio/webm', 'weba'],
];
/** Starts recording; fails when there is no microphone or the person does not allow it. Speech needs no more. */
export const record = async () =>
  recordStream(await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1, sampleRate: 16_000 } }), sounds, {
    audioBitsPerSecond: 32_000,
  });
