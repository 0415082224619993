/** Scales pictures down and turns them into JPEG files. */
import type { FileKind } from '../../contract/files.ts';

async function toJpeg(
  source: ImageBitmap | HTMLVideoElement,
  width: number,
  height: number,
  maxSide: number,
  quality: number,
) {
  const scale = Math.min(1, maxSide / Math.max(width, height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  const context = canvas.getContext('2d')!;
  // A JPEG has no transparent parts: without a white background they would turn black.
  context.fillStyle = '#fff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(source, 0, 0, canvas.width, canvas.height);
  return new Promise<Blob | undefined>(done => canvas.toBlob(blob => done(blob ?? undefined), 'image/jpeg', quality));
}

/** Scales a picture to at most `maxSide` pixels in width and height. Undefined when the file is no picture. */
export async function fitPicture(file: Blob, maxSide: number, quality: number) {
  const bitmap = await createImageBitmap(file).catch(() => undefined);
  if (!bitmap) return undefined;
  const fitted = await toJpeg(bitmap, bitmap.width, bitmap.height, maxSide, quality);
  bitmap.close();
  return fitted;
}
/** Makes a picture of what a video shows at this moment, at most `maxSide` pixels wide and high. */
export const fitFrame = (video: HTMLVideoElement, maxSide: number, quality: number) =>
  toJpeg(video, video.videoWidth, video.videoHeight, maxSide, quality);

/** A small picture of a picture or video, which people see until the whole file has loaded. */
export async function previewOf(file: Blob, kind: FileKind) {
  const maxSide = 400;
  const quality = 0.7;
  if (kind === 'image') return fitPicture(file, maxSide, quality);
  if (kind !== 'video') return undefined;
  const video = Object.assign(document.createElement('video'), { muted: true, src: URL.createObjectURL(file) });
  const loaded = await new Promise<boolean>(done => {
    // Many videos begin with a black picture, so the preview shows a later one.
    video.onloadeddata = () => {
      video.currentTime = Math.min(1, video.duration / 2);
    };
    video.onseeked = () => done(true);
    video.onerror = () => done(false);
    setTimeout(done, 5000, false);
  });
  const picture = loaded ? await fitFrame(video, maxSide, quality) : undefined;
  URL.revokeObjectURL(video.src);
  return picture;
}
