/** What a person picks or records. Nothing picked is an empty list. */
import { fitFrame } from './pictures.ts';

export interface Picking {
  accept?: string;
  multiple?: boolean;
  /** The phone's camera in place of its files. */
  camera?: boolean;
}
export function pickFiles({ accept = '', multiple = false, camera = false }: Picking = {}): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple });
  if (camera) input.capture = 'environment';
  return new Promise(done => {
    input.onchange = () => done([...(input.files ?? [])]);
    input.oncancel = () => done([]);
    input.click();
  });
}

/** A phone's own camera is better than a picture of its stream. */
const hasCameraApp = () => /Android|iPhone|iPad/.test(navigator.userAgent);

/** One photo. Without a camera that a page may use, a picture is picked instead. */
export async function takePhoto(): Promise<Blob | undefined> {
  const stream = hasCameraApp()
    ? undefined
    : await navigator.mediaDevices
        ?.getUserMedia({ video: { facingMode: 'environment', width: 1280 } })
        .catch(() => undefined);
  if (!stream) return (await pickFiles({ accept: 'image/*', camera: true }))[0];
  const dialog = document.createElement('dialog');
  dialog.className = 'camera';
  dialog.setAttribute('aria-label', 'Camera');
  const video = Object.assign(document.createElement('video'), {
    srcObject: stream,
    autoplay: true,
    muted: true,
    playsInline: true,
  });
  const button = (label: string) =>
    Object.assign(document.createElement('button'), { textContent: label, type: 'button' });
  const [shoot, cancel] = [button('Take photo'), button('Cancel')];
  dialog.append(video, cancel, shoot);
  document.body.append(dialog);
  dialog.showModal();
  const photo = await new Promise<Blob | undefined>(done => {
    shoot.onclick = () => void (video.videoWidth && fitFrame(video, 1000, 1).then(done));
    cancel.onclick = () => done(undefined);
    dialog.oncancel = () => done(undefined);
    // Escape closes the camera, not the screen below.
    dialog.onkeydown = event => event.stopPropagation();
  });
  for (const track of stream.getTracks()) track.stop();
  dialog.remove();
  return photo;
}

/** Speech needs no more; the endings name what each browser can write. */
const sound = { channelCount: 1, sampleRate: 16_000 };
const formats = [
  ['audio/mp4', 'm4a'],
  ['audio/ogg', 'ogg'],
  ['audio/webm', 'weba'],
] as const;

export interface Recording {
  extension: string;
  stop(): Promise<Blob>;
}
/** Starts recording; fails when there is no microphone or the person does not allow it. */
export async function record(): Promise<Recording> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: sound });
  const [type, extension] = formats.find(([type]) => MediaRecorder.isTypeSupported(type)) ?? formats[2];
  const recorder = new MediaRecorder(stream, { mimeType: type, audioBitsPerSecond: 32_000 });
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
