/**
 * The web edition's pages: one to sign in and to choose an account, and a site for each kind of institute, where the
 * account's modules are. They can lie on hosts of their own, which share the cookies alone: a site that doesn't know its
 * account asks the server. Hosts are settings; a window goes to no other.
 */
import { type Account, type OrgType, toKeptAccount, toKeptPerson } from '../../contract/records.ts';
import { peopleOf } from '../device/accounts.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { endForgetting, finishForgetting } from './forget.ts';
import { endPages } from './menu.ts';
import { acceptPerson, people } from './people.ts';
import { view } from './screens.ts';
import { accountsService, quietly, signInArguments } from './server.ts';
import { goToAccounts } from './ways-out.ts';

const sites = { S: 'school', C: 'coaching' } as const satisfies Record<OrgType, string>;
const addressOf = (type: OrgType) => `${window.OVConfig[sites[type]]}/${sites[type]}`;
const here = () => location.origin + location.pathname;
export const isSite = () => Object.values(sites).some(site => location.pathname === `/${site}`);
export const isSiteOf = ({ type }: Account) => here() === addressOf(type);

const cookieDays = 365;
const readCookie = (name: string) => window.getCookie(name).replaceAll('"', '');
const removeCookie = (name: string) => window.setCookie(name, '', -1);

/** The address of the site that was open last: the server leads whoever comes back there. */
const siteCookie = 'autourl';
export const forgetSite = () => window.setCookie(siteCookie, '', cookieDays);

/** What pages of others read about the account that was opened last. */
const accountCookies = ['wcookie', 'usrcookie', 'tpcscookie', 'bxid', 'fsid'] as const;
/**
 * Every page of the domain can read these cookies: the keys that open an account, and those by which a PIN is asked for, stay
 * out.
 */
function writeAccountCookies(account: Account) {
  const { phone, role, type, fileServer, boxServer } = account;
  const { cookie: _, ...openAccount } = toKeptAccount(account);
  const users = peopleOf(account, people.users)
    .slice(0, 2)
    .map(person => {
      const { euserid: _, ...user } = toKeptPerson(person);
      return user;
    });
  const values: Record<(typeof accountCookies)[number], string> = {
    wcookie: JSON.stringify({
      phone,
      fname: (account.firstName ?? '').toLowerCase(),
      lname: (account.lastName ?? '').toLowerCase(),
      userid: users[0]?.userid,
      role,
      org: type,
      obj: JSON.stringify(openAccount),
      fsid: fileServer,
      bxid: boxServer,
    }),
    usrcookie: JSON.stringify({ users }),
    tpcscookie: JSON.stringify({ topics: storage.read(keys.accountTopics) ?? [] }),
    bxid: boxServer,
    fsid: fileServer ?? '',
  };
  for (const name of accountCookies) {
    // A browser drops a cookie that is too long: without this the one of another account would stay.
    removeCookie(name);
    window.setCookie(name, values[name], cookieDays);
  }
}

/** Under this name each window keeps its own account, also over a reload. */
const accountOfWindow = 'account';
/** Leaves for the site of an account; false when this window is there already. */
export function goToSite(account: Account) {
  const address = addressOf(account.type);
  writeAccountCookies(account);
  window.setCookie(siteCookie, address, cookieDays);
  if (isSiteOf(account)) return false;
  location.replace(`${address}#${account.id}`);
  return true;
}

/** The id of the account that was opened last in any window. */
function lastOpened() {
  try {
    // A cookie holds a text, this text a record, and the record the account as another text.
    const text: string = JSON.parse(window.getCookie('wcookie'));
    const record: { obj: string } = JSON.parse(text);
    const account: { accountid: string } = JSON.parse(record.obj);
    return account.accountid;
  } catch {
    return undefined;
  }
}
/** The account of this window, as its address, its memory or another window names it. */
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
/** The account of this window; nothing when it is none of the person who has signed in. */
export async function ownAccount() {
  const id = ownId();
  const find = () => people.accounts.find(one => one.id === id && one.phone === people.number && isSiteOf(one));
  const found = find();
  if (found || !id) return found;
  // A site on a host of its own has no accounts stored: the server says who has signed in.
  const reply = await quietly(accountsService.signIn, signInArguments(''));
  return reply && acceptPerson(reply) ? find() : undefined;
}

/** Without this cookie all windows of a browser close: whoever logs out in one has left them all. */
const signedInCookie = 'login';
export function leaveSites() {
  forgetSite();
  sessionStorage.clear();
  for (const name of accountCookies) removeCookie(name);
  window.setCookie(signedInCookie, '', cookieDays);
}
export function watchSession() {
  window.setCookie(signedInCookie, '1', cookieDays);
  endForgetting();
  async function check() {
    // Somebody else may have signed in since.
    const isOpen = readCookie(signedInCookie) && storage.get(keys.signedInNumber) === people.number;
    // The window that logs out has its own way there, once everything is cleared.
    if (isOpen || view.leaving) return;
    view.leaving = true;
    endPages();
    // The pages of this window may have stored something since the Log Out: that goes too.
    await finishForgetting();
    goToAccounts();
  }
  setInterval(check, 1000);
  // A browser slows the timers of a hidden window.
  window.addEventListener('focus', check);
}

/**
 * Each host has a store of its own, and clears it itself. So whoever logs out is led from host to host, whose addresses count
 * them ("/logout#2"), and at last to the page where the next one signs in.
 */
export function leaveNextHost(forgets: boolean) {
  const { account, school, coaching } = window.OVConfig;
  const hosts = [...new Set([account, school, coaching])];
  const clearedHosts = Number(location.hash.slice(1)) + 1;
  const next = hosts[(hosts.indexOf(location.origin) + 1) % hosts.length];
  location.replace(forgets && clearedHosts < hosts.length ? `${next}/logout#${clearedHosts}` : `${account}/login`);
}

/** The cookie names the build that this browser saw last: with a new one everybody signs in once more. */
const buildCookie = 'edate';
export function isNewBuild() {
  const edate = document.querySelector<HTMLMetaElement>('meta[name=edate]')?.content ?? '';
  if (readCookie(buildCookie) === edate) return false;
  window.setCookie(buildCookie, edate, cookieDays);
  // Where a browser keeps no cookies, every page would begin with a Log Out.
  return readCookie(buildCookie) === edate;
}
