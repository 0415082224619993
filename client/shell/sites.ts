/**
 * The web edition's pages: one to sign in and to choose an account, and a site for each kind of institute, where the
 * account's modules are. They can lie on hosts of their own, which share the cookies alone: a site that doesn't know its
 * account asks the server. Hosts are settings; a window goes to no other.
 */
import { type Account, type OrgType, toKeptAccount, toKeptPerson } from '../../contract/records.ts';
import { peopleOf } from '../device/accounts.ts';
import { device } from '../device/device.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { endForgetting, finishForgetting } from './forget.ts';
import { endPages } from './menu.ts';
import { acceptPerson, people } from './people.ts';
import { view } from './screens.ts';
import { accountsService, quietly } from './server.ts';

const sites = { S: 'school', C: 'coaching' } as const satisfies Record<OrgType, string>;
const addressOf = (type: OrgType) => `${window.OVConfig[sites[type]]}/${sites[type]}`;
const here = () => location.origin + location.pathname;
export const isSite = () => Object.values(sites).some(site => location.pathname === `/${site}`);
export const isSiteOf = ({ type }: Account) => here() === addressOf(type);

const days = 365;
const read = (name: string) => window.getCookie(name).replaceAll('"', '');
const removeCookie = (name: string) => window.setCookie(name, '', -1);

/** Whoever comes back to sign in goes on at the site that was open last: the server reads this. */
const last = 'autourl';
export const forgetSite = () => window.setCookie(last, '', days);

/** What pages of others read about the account that was opened last. */
const told = ['wcookie', 'usrcookie', 'tpcscookie', 'bxid', 'fsid'];
/** Every page of the domain can read them, so the keys that open an account or ask for a PIN stay out. */
function tell(account: Account) {
  const { phone, role, type, fileServer, boxServer } = account;
  const { cookie: _, ...obj } = toKeptAccount(account);
  const [fname, lname] = [account.firstName, account.lastName].map(name => (name ?? '').toLowerCase());
  const users = peopleOf(account, people.users)
    .slice(0, 2)
    .map(person => {
      const { euserid: _, ...user } = toKeptPerson(person);
      return user;
    });
  const values = [
    JSON.stringify({
      phone,
      fname,
      lname,
      userid: users[0]?.userid,
      role,
      org: type,
      obj: JSON.stringify(obj),
      fsid: fileServer,
      bxid: boxServer,
    }),
    JSON.stringify({ users }),
    JSON.stringify({ topics: storage.read(keys.topics) ?? [] }),
    boxServer,
    fileServer ?? '',
  ];
  for (const [at, name] of told.entries()) {
    // A browser drops a cookie that is too long: then the one of another account must not stay.
    removeCookie(name);
    window.setCookie(name, values[at], days);
  }
}

/** Each window has an account of its own, also after a reload. */
const accountOfWindow = 'account';
/** Leaves for the site of an account; false when this window is there already. */
export function goToSite(account: Account) {
  const address = addressOf(account.type);
  tell(account);
  window.setCookie(last, address, days);
  if (isSiteOf(account)) return false;
  location.replace(`${address}#${account.id}`);
  return true;
}

/** The id of the account that was opened last in any window. */
function lastOpened() {
  try {
    return JSON.parse(JSON.parse(JSON.parse(window.getCookie(told[0]!))).obj).accountid as string;
  } catch {
    return undefined;
  }
}
function ownId() {
  const chosen = /^#(\d+)$/.exec(location.hash)?.[1];
  if (chosen) {
    history.replaceState(history.state, '', location.pathname);
    // Where somebody was in another account says nothing about this one.
    sessionStorage.clear();
  }
  const id = chosen ?? sessionStorage.getItem(accountOfWindow) ?? lastOpened();
  if (id) sessionStorage.setItem(accountOfWindow, id);
  return id;
}
/** The account of this window; nothing when the person who has signed in has no such one. */
export async function ownAccount() {
  const id = ownId();
  const find = () => people.accounts.find(one => one.id === id && one.phone === people.number && isSiteOf(one));
  const found = find();
  if (found || !id) return found;
  const { uuid, model } = device.info;
  const reply = await quietly(accountsService.signIn, { person: '', uuid, model, token: 'token', pin: null });
  return reply && acceptPerson(reply) ? find() : undefined;
}

/** Whoever signs out in one window has left them all. */
const signedIn = 'login';
export function leaveSites() {
  forgetSite();
  sessionStorage.clear();
  for (const name of told) removeCookie(name);
  window.setCookie(signedIn, '', days);
}
export function watchSession() {
  window.setCookie(signedIn, '1', days);
  endForgetting();
  async function check() {
    // Somebody else may have signed in since.
    const isOpen = read(signedIn) && storage.get(keys.signedInNumber) === people.number;
    // The window that logs out has its own way there, once everything is cleared.
    if (isOpen || view.leaving) return;
    view.leaving = true;
    endPages();
    // What they wrote since then goes too.
    await finishForgetting();
    window.cmnLogOut();
  }
  setInterval(check, 1000);
  // A hidden window looks less often.
  window.addEventListener('focus', check);
}

/** Each host keeps what was done there: who wants to leave passes them all, and ends where the next one signs in. */
export function leaveNext(forgets: boolean) {
  const { account, school, coaching } = window.OVConfig;
  const hosts = [...new Set([account, school, coaching])];
  const left = Number(location.hash.slice(1)) + 1;
  const next = hosts[(hosts.indexOf(location.origin) + 1) % hosts.length];
  location.replace(forgets && left < hosts.length ? `${next}/logout#${left}` : `${account}/login`);
}

/** A new build asks everybody to sign in once more: the cookie names the one that was seen last. */
const seenBuild = 'edate';
export function isNewBuild() {
  const edate = document.querySelector<HTMLMetaElement>('meta[name=edate]')?.content ?? '';
  if (read(seenBuild) === edate) return false;
  window.setCookie(seenBuild, edate, days);
  // Where no cookie stays, each page would begin with a Log Out.
  return read(seenBuild) === edate;
}
