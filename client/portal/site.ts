/**
 * The institute's site around the portal: it sends the id of its institute, again and again until it is answered. The
 * server lets no other site than those of its settings show this page in a frame, so whoever sends is one of them.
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
