/** What a page adds to the address of a file that it loads later, so that the browser keeps it until it changes. */

/** Of a file that the build did not know: it is fetched anew each time. */
function getCurVerTime() {
  const now = new Date();
  const two = (number: number) => String(number).padStart(2, '0');
  const day = [now.getFullYear() % 100, now.getMonth() + 1, now.getDate()].map(two).join('');
  return `${day}_${now.getHours()}${now.getMinutes()}${now.getSeconds()}`;
}
/** A key is a file's kind and name, as "js-gallery". */
function getVer(key: string) {
  if (!STAMPS[key]) console.log(`Missing file - ${key}`);
  return STAMPS[key] ?? getCurVerTime();
}
/** The installed app changes as a whole. */
export const getVersion = (key: string) => (WEB ? `?ver=${getVer(key)}` : '');
