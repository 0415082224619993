/**
 * Opens a file in a new window, or saves it when the browser can't show it. Web pages and SVG drawings are always
 * saved: their scripts would run with the rights of the app's own pages.
 */
import { mediaTypeOf } from './media-types.ts';

/** Media types that every browser can show, and that can't contain scripts. */
const safeTypes = /^(text\/plain|image\/(jpeg|png|gif|bmp)|(audio|video)\/.+)$/;
const canShow = (type: string) => (type === 'application/pdf' ? navigator.pdfViewerEnabled : safeTypes.test(type));

export function openFile(file: Blob, name: string) {
  const type = mediaTypeOf(name);
  const charset = type === 'text/plain' ? ';charset=utf-8' : '';
  // The browser goes by the type of the blob. `slice` copies the whole file with the right type.
  const address = URL.createObjectURL(file.slice(0, file.size, type + charset));
  const newWindow = canShow(type) ? window.open(address, '_blank') : null;
  if (!newWindow) Object.assign(document.createElement('a'), { href: address, download: name }).click();
  setTimeout(() => URL.revokeObjectURL(address), 60_000);
}
