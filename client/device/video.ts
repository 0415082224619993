/** Records short videos: the page does it on computers, and the camera app on phones. */
import { cameraStream, pickFiles, recordStream, showCamera } from './capture.ts';
import { newName } from './media.ts';

const longestClipMs = 60_000;
const frameSize = { width: 640, height: 640 };

/** Records a video. On a computer it ends after a minute at the latest. Undefined when the person cancels. */
export async function takeVideo(): Promise<File | undefined> {
  const stream = await cameraStream({ video: { facingMode: 'environment', ...frameSize }, audio: true });
  // On a phone its camera app records the video.
  if (!stream) return (await pickFiles({ accept: 'video/*', camera: true }))[0];
  return showCamera(stream, 'Record', async (_, button) => {
    const formats = [
      ['video/mp4', 'mp4'],
      ['video/webm', 'webm'],
    ] as const;
    // At these rates, a video of one minute has about 8 MB.
    const { extension, stop } = recordStream(stream, formats, {
      videoBitsPerSecond: 951_000,
      audioBitsPerSecond: 97_000,
    });
    button.textContent = 'Stop';
    await new Promise(end => {
      button.onclick = end;
      setTimeout(end, longestClipMs);
    });
    return new File([await stop()], newName(extension));
  });
}
