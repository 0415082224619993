/** What a page adds to the address of a file that it loads later, so that the browser keeps it until it changes. */

/** For a file that the build did not know: with the time in its address it is fetched anew. */
function timeStamp() {
  const now = new Date();
  const two = (number: number) => String(number).padStart(2, '0');
  const day = [now.getFullYear() % 100, now.getMonth() + 1, now.getDate()].map(two).join('');
  return `${day}_${now.getHours()}${now.getMinutes()}${now.getSeconds()}`;
}
/** `key`: the file's kind and name, as "js-gallery". */
function stampOf(key: string) {
  if (!STAMPS[key]) console.log(`Missing file - ${key}`);
  return STAMPS[key] ?? timeStamp();
}
/** Empty in the installed app, whose files change all together. */
export const getVersion = (key: string) => (WEB ? `?ver=${stampOf(key)}` : '');
