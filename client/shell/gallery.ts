/** The full-screen gallery. Its code is loaded with the first picture. */
export interface Picture {
  src: string;
  w: number;
  h: number;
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
    const sheet = Object.assign(document.createElement('link'), { rel: 'stylesheet', href: 'gallery.css' });
    const script = Object.assign(document.createElement('script'), { src: 'gallery.js', onload: done, onerror: fail });
    document.head.append(sheet, script);
  });
  loading.catch(() => {
    loading = undefined;
  });
  return loading;
}

/** Opens the pictures, the one at `index` first. */
export async function launchGal(pictures: readonly Picture[], index: number) {
  await load();
  window.gallery?.open(pictures, Math.max(0, index));
}
export const closeGallery = () => window.gallery?.close() ?? false;
