/** A group's pictures in the shell's gallery. */
import { tell } from '../frame/shell.ts';
import type { Received } from './received.ts';
import { touch } from './register.ts';
import { fileAddress } from './transfers.ts';

/** Its size, as soon as it is known; the gallery opens without it. */
function measure(src: string) {
  const image = new Image();
  return new Promise<{ src: string; w: number; h: number }>(done => {
    const answer = () => done({ src, w: image.naturalWidth, h: image.naturalHeight });
    image.onload = image.onerror = answer;
    setTimeout(answer, 1000);
    image.src = src;
  });
}

let latest: Received | undefined;
export async function openPictures(pictures: readonly Received[], first: Received) {
  latest = first;
  void touch(first.file.id);
  const shown = pictures.filter(({ state }) => state !== 'missing');
  const measured = await Promise.all(shown.map(({ address, file }) => measure(address || fileAddress(file.id))));
  // Of quick taps on several pictures the last one counts.
  if (latest === first) tell('launchGal', measured, shown.indexOf(first));
}
