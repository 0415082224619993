/** Opens pictures in the full-screen gallery, whose code (`gallery-page.ts`) is loaded with the first picture. */
import { getVersion } from './version.ts';

export interface Picture {
  src: string;
  /** Width and height in pixels. Pages that don't know them leave them out. */
  w?: number;
  h?: number;
  /** The file's name when somebody saves the picture. */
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
    const styles = Object.assign(document.createElement('link'), {
      rel: 'stylesheet',
      href: `gallery.css${getVersion('css-gallery')}`,
    });
    const script = Object.assign(document.createElement('script'), {
      src: `gallery.js${getVersion('js-gallery')}`,
      onload: done,
      onerror: fail,
    });
    document.head.append(styles, script);
  });
  // After a failure, the next tap loads the gallery again.
  loading.catch(() => {
    loading = undefined;
  });
  return loading;
}

/** Adds the picture's size, which the gallery needs. The gallery doesn't wait for it longer than a second. */
function measure(picture: Picture) {
  if (picture.w && picture.h) return picture;
  const image = new Image();
  return new Promise<Picture>(done => {
    const finish = () => done({ ...picture, w: image.naturalWidth, h: image.naturalHeight });
    image.onload = image.onerror = finish;
    setTimeout(finish, 1000);
    image.src = picture.src;
  });
}

/** The pictures of the last tap, until the gallery has opened. */
let opening: readonly Picture[] | undefined;
/**
 * Opens the gallery with the picture at `index`, or with the first one if `index` is -1. After several quick taps only
 * the last one counts.
 */
export async function showInGallery(pictures: readonly Picture[], index: number) {
  opening = pictures;
  try {
    const measuring = Promise.all(pictures.map(measure));
    await load();
    const measured = await measuring;
    if (opening === pictures) window.gallery?.open(measured, Math.max(0, index));
  } finally {
    if (opening === pictures) opening = undefined;
  }
}
/** Closes the gallery, even while it is opening. Returns false when there was none. */
export function closeGallery() {
  const wasOpening = !!opening;
  opening = undefined;
  return window.gallery?.close() || wasOpening;
}
