/** The full-screen gallery. Its code is loaded with the first picture. */
import { getVersion } from './version.ts';

export interface Picture {
  src: string;
  w?: number;
  h?: number;
  /** What the picture is called when it is saved. */
  name?: string;
}
interface Gallery {
  open(pictures: readonly Picture[], index: number): void;
  close(): boolean;
}
declare global {
  interface Window {
    gallery?: Gallery;
  }
}

let loading: Promise<void> | undefined;
function load() {
  loading ??= new Promise<void>((done, fail) => {
    const sheet = Object.assign(document.createElement('link'), {
      rel: 'stylesheet',
      href: `gallery.css${getVersion('css-gallery')}`,
    });
    const script = Object.assign(document.createElement('script'), {
      src: `gallery.js${getVersion('js-gallery')}`,
      onload: done,
      onerror: fail,
    });
    document.head.append(sheet, script);
  });
  loading.catch(() => {
    loading = undefined;
  });
  return loading;
}

/** A picture with its size, as soon as that is known; the gallery opens without it. */
function measure(picture: Picture) {
  if (picture.w && picture.h) return picture;
  const image = new Image();
  return new Promise<Picture>(done => {
    const answer = () => done({ ...picture, w: image.naturalWidth, h: image.naturalHeight });
    image.onload = image.onerror = answer;
    setTimeout(answer, 1000);
    image.src = picture.src;
  });
}

/** The pictures of the last tap, until the gallery has opened. */
let opening: readonly Picture[] | undefined;
/** Opens the pictures, the one at `index` first. Of quick taps on several the last one counts. */
export async function launchGal(pictures: readonly Picture[], index: number) {
  opening = pictures;
  try {
    const [measured] = await Promise.all([Promise.all(pictures.map(measure)), load()]);
    if (opening === pictures) window.gallery?.open(measured, Math.max(0, index));
  } finally {
    if (opening === pictures) opening = undefined;
  }
}
/** Closes the gallery, also one that is still opening. Answers false when there is none. */
export function closeGallery() {
  const wasOpening = !!opening;
  opening = undefined;
  return window.gallery?.close() || wasOpening;
}
