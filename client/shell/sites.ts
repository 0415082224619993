/**
 * Moves a window between the pages of the web edition. One page has the sign-in and the account list, and a site for
 * each kind of institute has the modules. These pages can lie on different hosts, which share only their cookies: a
 * site that doesn't know its account asks the server. The hosts are settings, and no window goes to any other host.
 */
import { type Account, type OrgType, toKeptAccount, toKeptPerson } from '../../contract/records.ts';
import { peopleOf } from '../device/accounts.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { endForgetting, finishForgetting } from './forget.ts';
import { removeFrames } from './menu.ts';
import { acceptPerson, people } from './people.ts';
import { view } from './screens.ts';
import { accountsService, quietly, signInArguments } from './server.ts';
import { goToAccounts } from './ways-out.ts';

/** The path of the site for each kind of institute. The setting with the site's host has the same name. */
const sites = { S: 'school', C: 'coaching' } as const satisfies Record<OrgType, string>;
const addressOf = (type: OrgType) => `${window.OVConfig[sites[type]]}/${sites[type]}`;
const currentAddress = () => location.origin + location.pathname;
export const isSite = () => Object.values(sites).some(site => location.pathname === `/${site}`);
export const isSiteOf = ({ type }: Account) => currentAddress() === addressOf(type);

const cookieDays = 365;
/** Reads a text. `setCookie` stores each value as JSON, so the text has quotation marks around it. */
const readCookie = (name: string) => window.getCookie(name).replaceAll('"', '');
const removeCookie = (name: string) => window.setCookie(name, '', -1);
/** Separately installed pages empty some cookies in place of deleting them. This does the same. */
const emptyCookie = (name: string) => window.setCookie(name, '', cookieDays);

/**
 * The cookie with the address of the site that was open last. When somebody who is still signed in opens "/login", the
 * server redirects to this site.
 */
const siteCookie = 'autourl';
export const forgetSite = () => emptyCookie(siteCookie);

/** The cookies in which separately installed pages read the account that was opened last. */
const accountCookies = ['wcookie', 'usrcookie', 'tpcscookie', 'bxid', 'fsid'] as const;
function writeAccountCookies(account: Account) {
  const { phone, role, type, fileServer, boxServer } = account;
  // Every page of the domain can read these cookies, so the secret keys of the account and its people are left out.
  const { cookie: _, ...openAccount } = toKeptAccount(account);
  // The pages that read these cookies expect at most two people.
  const users = peopleOf(account, people.persons)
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
    // A browser ignores a cookie that is too long. Without this line the cookie of another account would then stay.
    removeCookie(name);
    window.setCookie(name, values[name], cookieDays);
  }
}

/** Opens the site of an account. Returns false when this window is there already. */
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
    // `setCookie` stores each value as JSON, and this value was JSON already. Its `obj` is a text with the account.
    const text: string = JSON.parse(window.getCookie('wcookie'));
    const record: { obj: string } = JSON.parse(text);
    const account: { accountid: string } = JSON.parse(record.obj);
    return account.accountid;
  } catch {
    return undefined;
  }
}
/** The key under which `sessionStorage` has the id of this window's account, so that a reload opens it again. */
const accountKey = 'account';
/** The id of this window's account: from its address, from before a reload, or the account that was opened last. */
function accountIdOfWindow() {
  const chosen = /^#(\d+)$/.exec(location.hash)?.[1];
  if (chosen) {
    history.replaceState(history.state, '', location.pathname);
    // What the window has stored, such as the open module, belongs to the account before.
    sessionStorage.clear();
  }
  const id = chosen ?? sessionStorage.getItem(accountKey) ?? lastOpened();
  if (id) sessionStorage.setItem(accountKey, id);
  return id;
}
/** This window's account. Undefined when the person who has signed in has no such account. */
export async function accountOfWindow() {
  const id = accountIdOfWindow();
  const find = () =>
    people.accounts.find(account => account.id === id && account.phone === people.signedInNumber && isSiteOf(account));
  const account = find();
  if (account || !id) return account;
  // A site on a host of its own has no stored accounts. With an empty `numberKey`, `signIn` tells who has signed in.
  const reply = await quietly(accountsService.signIn, signInArguments(''));
  return reply && acceptPerson(reply) ? find() : undefined;
}

/** When somebody logs out in one window, this cookie is emptied, and all other windows of the browser log out too. */
const signedInCookie = 'login';
/** Deletes what the sites have stored about the account, and so logs the other windows out too. */
export function leaveSites() {
  forgetSite();
  sessionStorage.clear();
  for (const name of accountCookies) removeCookie(name);
  emptyCookie(signedInCookie);
}
/** Has to be called when somebody is signed in: from then on this window notices a Log Out in another one. */
export function watchSession() {
  window.setCookie(signedInCookie, '1', cookieDays);
  // From now on, what pages store belongs to the person who has signed in, and must not be deleted as a leftover of the
  // last Log Out.
  endForgetting();
  async function check() {
    // After a Log Out in another window somebody else may have signed in there.
    const isOpen = readCookie(signedInCookie) && storage.readText(keys.signedInNumber) === people.signedInNumber;
    // A window that is logging out itself opens the next page when everything is deleted.
    if (isOpen || view.isLoggingOut) return;
    view.isLoggingOut = true;
    removeFrames();
    // This window's pages may have stored something after the Log Out, which has to be deleted too.
    await finishForgetting();
    goToAccounts();
  }
  setInterval(check, 1000);
  // Browsers slow down the timers of hidden windows, so the window also checks when somebody returns to it.
  window.addEventListener('focus', check);
}

/**
 * Continues a Log Out on the next host, because each host has a `localStorage` that only its own pages can clear. The
 * number in the address ("/logout#2") counts the hosts that are done. After the last one the sign-in opens. It opens at
 * once when the Log Out deletes no data.
 */
export function leaveNextHost({ deletesData }: { deletesData: boolean }) {
  const { account, school, coaching } = window.OVConfig;
  const hosts = [...new Set([account, school, coaching])];
  const clearedHosts = Number(location.hash.slice(1)) + 1;
  // After the last host of the list comes the first: the Log Out can begin on any of them.
  const nextHost = hosts[(hosts.indexOf(location.origin) + 1) % hosts.length];
  const hasNext = deletesData && clearedHosts < hosts.length;
  location.replace(hasNext ? `${nextHost}/logout#${clearedHosts}` : `${account}/login`);
}

/** The cookie with the date of the build that this browser used last. After an update people have to sign in again. */
const buildCookie = 'edate';
/** Whether this browser runs the build for the first time. The next call returns false. */
export function isNewBuild() {
  const build = document.querySelector<HTMLMetaElement>('meta[name=edate]')?.content ?? '';
  if (readCookie(buildCookie) === build) return false;
  window.setCookie(buildCookie, build, cookieDays);
  // In a browser that stores no cookies every build would seem new, and every page would begin with a Log Out.
  return readCookie(buildCookie) === build;
}
