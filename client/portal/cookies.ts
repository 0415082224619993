/** Cookies of the portal's own: it opens and closes nothing of the app in the same browser. */

/** The institute's site, when it shows the portal in a frame: nothing for the pages to ask. */
export const site = window.parent === window ? undefined : window.parent;

/** Lasts until the browser is closed; without a value it goes. */
export function writeCookie(name: string, value = '') {
  const across = site ? 'samesite=none; secure; partitioned' : 'samesite=lax';
  // biome-ignore lint/suspicious/noDocumentCookie: the other way is not in every browser
  document.cookie = `${name}=${value}; path=/portal; ${across}${value ? '' : '; max-age=0'}`;
}
