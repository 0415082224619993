/**
 * The portal has cookies of its own, so that signing in or out there changes nothing for the app in the same browser.
 */

/**
 * The window of the institute's site that shows the portal in a frame; undefined when the portal is a page of its own.
 */
export const siteWindow = window.parent === window ? undefined : window.parent;

/** Sets a cookie that lasts until the browser is closed. */
export function writeCookie(name: string, value: string) {
  // In a frame of another site, browsers can refuse a cookie that lacks one of these attributes.
  const attributes = siteWindow ? 'samesite=none; secure; partitioned' : 'samesite=lax';
  // biome-ignore lint/suspicious/noDocumentCookie: some browsers have no `cookieStore`
  document.cookie = `${name}=${value}; path=/portal; ${attributes}${value ? '' : '; max-age=0'}`;
}
export const removeCookie = (name: string) => writeCookie(name, '');
