/** Adds a version to the address of a file, so that the browser caches the file until it changes. */

/**
 * The version of a file that the build doesn't know: the present second, so that the file is always fetched again. At
 * 9:30:05 on 1 April 2027 it is "270401_9305". Nobody reads the time from it, so that has no leading zeros.
 */
function timeStamp() {
  const now = new Date();
  const twoDigits = (number: number) => String(number).padStart(2, '0');
  const day = [now.getFullYear() % 100, now.getMonth() + 1, now.getDate()].map(twoDigits).join('');
  return `${day}_${now.getHours()}${now.getMinutes()}${now.getSeconds()}`;
}
/** The hash that the build has made of the file. `key` is the file's kind and name: "js-gallery". */
function versionOf(key: string) {
  if (!FILE_HASHES[key]) console.log(`Missing file - ${key}`);
  return FILE_HASHES[key] ?? timeStamp();
}
/** "?ver=" and the version. Empty in the installed app, whose files are always updated together. */
export const getVersion = (key: string) => (WEB ? `?ver=${versionOf(key)}` : '');
