/**
 * An institute's site that shows the portal in a frame sends the id of its institute, again and again until it is answered.
 * Only sites that the server's settings name can show this page in a frame, so the sender is one of them.
 */
import { site, writeCookie } from './cookies.ts';

const name = 'lstOrgId';
/** The institute that the site belongs to. */
export const siteInstitute = () => (site ? window.getCookie(name) : '');

window.addEventListener('message', ({ source, origin, data }) => {
  if (!site || source !== site || !/^-?\d+$/.test(String(data))) return;
  writeCookie(name, String(data));
  site.postMessage('CLEARINTERVAL', origin);
});
