/**
 * Opens a stored file as the phone would. A browser shows some kinds in a window of their own and saves the others
 * under their name. Only what can't run is shown: a page that somebody sent would act as a page of the app.
 */
import { mediaTypeOf } from './media-types.ts';

/** Phones have no place for documents in a browser window. */
const canShow = (type: string) => shown.test(type) && (type !== 'application/pdf' || navigator.pdfViewerEnabled);
const shown = /^(application\/pdf|text\/plain|image\/(jpeg|png|gif|bmp)|(audio|video)\/.+)$/;

export function openFile(file: Blob, name: string) {
  const type = mediaTypeOf(name);
  const text = type === 'text/plain' ? ';charset=utf-8' : '';
  const address = URL.createObjectURL(file.slice(0, file.size, type + text));
  if (!canShow(type) || !window.open(address, '_blank'))
    Object.assign(document.createElement('a'), { href: address, download: name }).click();
  setTimeout(() => URL.revokeObjectURL(address), 60_000);
}
