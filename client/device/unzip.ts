/** What the installer needs of its archive library: a page that loads the whole of it opens later. */
export { unzipSync } from 'fflate';
