/**
 * The only function that the app needs from the archive library. `archive.ts` loads it with `import()`, which would load
 * the whole library without this file.
 */
export { unzipSync } from 'fflate';
