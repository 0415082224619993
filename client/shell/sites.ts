/**
 * The web edition's pages: one to sign in and to choose an account, and a site for each kind of institute, where the
 * account's modules are. Hosts are settings; a window goes to no other.
 */
import { type Account, fromKeptAccount, type OrgType, toKeptAccount } from '../../contract/records.ts';
import { readOpenAccount } from '../device/accounts.ts';
import { view } from './screens.ts';

const sites = { S: 'school', C: 'coaching' } as const satisfies Record<OrgType, string>;
const addressOf = (type: OrgType) => `${window.OVConfig[sites[type]]}/${sites[type]}`;
const isHere = (address: string) => address === location.origin + location.pathname;
export const isSite = () => Object.values(sites).some(site => location.pathname === `/${site}`);

const days = 365;
const read = (name: string) => window.getCookie(name).replaceAll('"', '');

/** The site that was open last: whoever comes back to sign in goes on there. */
const last = 'autourl';
export function forgetSite() {
  window.setCookie(last, '', days);
  sessionStorage.clear();
}
export function goToLastSite() {
  const address = read(last);
  const known = (Object.keys(sites) as OrgType[]).map(addressOf).includes(address);
  if (known) location.replace(address);
  return known;
}

/** Each window has an account of its own, also after a reload. */
const own = 'account';
export function ownAccount(): Account | undefined {
  const found = JSON.parse(sessionStorage.getItem(own) ?? 'null');
  return found ? fromKeptAccount(found) : readOpenAccount();
}

/** Leaves for the site of an account; false when this window is there already. */
export function goToSite(account: Account) {
  sessionStorage.setItem(own, JSON.stringify(toKeptAccount(account)));
  const address = addressOf(account.type);
  if (isHere(address)) return false;
  window.setCookie(last, address, days);
  location.replace(address);
  return true;
}

/** Whoever signs out in one window has left them all. */
const signedIn = 'login';
export function leaveSites() {
  forgetSite();
  window.setCookie(signedIn, '', days);
}
export function watchSession() {
  window.setCookie(signedIn, '1', days);
  // The window that logs out has its own way there, once everything is cleared.
  setInterval(() => read(signedIn) || view.leaving || window.cmnLogOut(), 1000);
}
