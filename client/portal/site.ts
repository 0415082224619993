/**
 * Learns for which institute the portal is shown in a frame. The institute's site sends the institute's id again and
 * again, until the portal answers "CLEARINTERVAL". The message can be trusted: only sites that are named in the
 * server's settings can show this page in a frame.
 */
import { siteWindow, writeCookie } from './cookies.ts';

const instituteCookie = 'lstOrgId';
/** The id of the institute whose site shows the portal; empty when the portal is a page of its own. */
export const siteInstitute = () => (siteWindow ? window.getCookie(instituteCookie) : '');

window.addEventListener('message', ({ source, origin, data }) => {
  // A site that is for all institutes sends "-1".
  if (!siteWindow || source !== siteWindow || !/^-?\d+$/.test(String(data))) return;
  writeCookie(instituteCookie, String(data));
  siteWindow.postMessage('CLEARINTERVAL', origin);
});
