/** The portal has cookies of its own, so that signing in or out there changes nothing for the app in the same browser. */

/** The window of the institute's site, when that shows the portal in a frame. */
export const site = window.parent === window ? undefined : window.parent;

/** The cookie lasts until the browser is closed; without a value it is removed. */
export function writeCookie(name: string, value = '') {
  const sharing = site ? 'samesite=none; secure; partitioned' : 'samesite=lax';
  // biome-ignore lint/suspicious/noDocumentCookie: the other way is not in every browser
  document.cookie = `${name}=${value}; path=/portal; ${sharing}${value ? '' : '; max-age=0'}`;
}
