/** The only function that the app needs from the archive library: importing it here keeps the rest out of the build. */
export { unzipSync } from 'fflate';
