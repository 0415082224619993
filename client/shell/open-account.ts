/** Opening an account: signed in at its server, recorded for the module pages, its modules loaded. */
import type { Account } from '../../contract/records.ts';
import { active } from '../../contract/tables.ts';
import { keepOpenAccount } from '../device/accounts.ts';
import { device } from '../device/device.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { store, wait } from '../kit/draw.ts';
import { endOperation, holdCover, showError, startOperation, switchCover } from './chrome.ts';
import { openDatabase } from './database.ts';
import {
  blankFrames,
  focusPage,
  followDues,
  lastModule,
  leftModule,
  state as menu,
  openModule,
  prepareFrames,
  showModules,
  showPage,
} from './menu.ts';
import { type Module, modules } from './modules.ts';
import { personOf } from './people.ts';
import { view } from './screens.ts';
import { connection } from './server.ts';
import { goToSite, isSiteOf } from './sites.ts';
import { saveRows } from './tables.ts';

export const opened = store({
  account: undefined as Account | undefined,
  /** The account whose row is marked: the open one, or the one that is being opened. */
  marked: '',
  /** Signed in at its server; false while it was opened without a network. */
  signedIn: false,
  /** The cookies of the login address; uploads take their key from them. */
  cookies: '',
  /** Held back for dues, as the login said. */
  owes: false,
});

function loginAddress({ type, role, loginId, loginKey, boxServer }: Account) {
  if (!/^[\w-]+(\.[\w-]+)*$/.test(boxServer)) throw new Error('This account has no server.');
  const context = { S: 'School', C: 'Coaching' }[type];
  return [
    window.OVConfig.serverAt(boxServer),
    context,
    'admin',
    ...[role, loginId, loginId, loginKey].map(encodeURIComponent),
  ].join('/');
}

type Login = 'signed in' | 'offline' | 'refused';
/** Who asks again while an account is being opened hears the same answer. */
let asked: { id: string; answer: Promise<Login> } | undefined;
function signIn(account: Account) {
  if (asked?.id === account.id) return asked.answer;
  recordServers(account);
  const own = { id: account.id, answer: askServer(account) };
  asked = own;
  void own.answer.finally(() => {
    if (asked === own) asked = undefined;
  });
  return own.answer;
}
async function askServer(account: Account): Promise<Login> {
  try {
    const answer = await device.signInAt(loginAddress(account));
    if (!answer) return 'refused';
    opened.cookies = answer.cookies;
    opened.owes = answer.text === 'dues';
    return 'signed in';
  } catch {
    return (await connection.check()) ? 'refused' : 'offline';
  }
}

/** Closes what was open. Pages that serve a person, not an account, upload as the student. */
export async function lendLogin(student: Account | undefined) {
  latest++;
  Object.assign(opened, { account: undefined, marked: '', cookies: '' });
  if (student) await signIn(student);
}

/** What pages know of the account since they were loaded. */
const known = ['id', 'firstName', 'lastName', 'class', 'className', 'section', 'sectionName', 'access'] as const;
/** After a move, at the turn of the year, or with other rights they are loaded anew. */
const isOpen = (account: Account) => known.every(name => opened.account?.[name] === account[name]);
let latest = 0;
/** Another number after each time that an account was opened or closed. */
export const opening = () => latest;
export async function openAccount(account: Account) {
  if (isOpen(account)) {
    latest++;
    showModules();
    menu.active = menu.left || 'Community';
    return focusPage();
  }
  const turn = ++latest;
  startOperation();
  prepareFrames();
  Object.assign(opened, { account: undefined, marked: account.id, owes: false });
  blankFrames();
  const answer = signIn(account);
  // A site's pages come meanwhile. What they ask too early waits until the account is open.
  const early = WEB && isSiteOf(account);
  if (early) void enter(account, true);
  const login = await answer;
  // Another row was tapped meanwhile: the last tap wins.
  if (turn !== latest) return;
  endOperation();
  // Without a network an account that was open here before shows what the device kept of it.
  if (login === 'signed in' || (!WEB && login === 'offline' && wasOpened(account))) {
    if (!early) return enter(account, login === 'signed in');
    // Nothing stands on the first page yet: what it asks waits for the same answer.
    noteDues(true);
    return followDues();
  }
  opened.marked = '';
  if (early) closeAccount();
  showError(
    login === 'offline' ? 'No internet connection.' : 'This account could not be opened. Please refresh and try again.',
  );
}
function closeAccount() {
  latest++;
  opened.account = undefined;
  view.inModules = false;
  blankFrames();
}

const before = () => storage.read<string[]>(keys.openedAccounts) ?? [];
const wasOpened = ({ id }: Account) => before().includes(id);
/** Log Out forgets that accounts were open here: else the server has signed somebody out. */
export const isSignedOut = () => before().length > 0;

/** Where every page that is loaded next finds its servers, also one that serves a person and no account. */
function recordServers({ fileServer, boxServer }: Account) {
  storage.set(keys.fileServer, fileServer ?? '');
  storage.set(keys.boxServer, boxServer);
}
/** Where module pages look for the account that they serve. */
function record(account: Account) {
  recordServers(account);
  storage.set(keys.firstName, (account.firstName ?? '').toLowerCase());
  storage.set(keys.lastName, (account.lastName ?? '').toLowerCase());
  keepOpenAccount(account);
}

/** Where the modules' folders lie. */
export const appRoot = () => (!WEB && storage.get(keys.appRoot)) || '../';

let firstIsReady = () => {};
let firstIsFilled = () => {};
/** A module page has drawn its first screen. */
export function pageReady(frame: string) {
  if (frame === first.frame?.id) firstIsReady();
}
/** It shows what the server has, or has none of it to show. At a desk the database and the other modules wait for that. */
export function pageFilled(frame: string) {
  if (frame === first.frame?.id) firstIsFilled();
}
/** The module that an account opens with. Who is held back has the Activity page alone. */
function firstModule() {
  const named = (wanted: string | null) => modules.find(({ name, frame }) => frame && name === wanted);
  if (opened.owes) return named('Activity')!;
  return (WEB && named(sessionStorage.getItem(lastModule))) || named('Community')!;
}
let first = firstModule();

/** Without a login the Activity page knows better: it has kept what the last one said. */
function noteDues(signedIn: boolean) {
  if (signedIn) storage.set(keys.isLetIn, opened.owes ? 'N' : 'Y');
  else storage.remove(keys.isLetIn);
}

async function enter(account: Account, signedIn: boolean) {
  record(account);
  if (WEB && goToSite(account)) return;
  storage.write(keys.openedAccounts, [...new Set([...before(), account.id])]);
  noteDues(signedIn);
  first = firstModule();
  const person = personOf(account);
  if (person) {
    const firstName = storage.get(keys.firstName) ?? '';
    const lastName = storage.get(keys.lastName) ?? '';
    saveRows(active, [{ ...person, firstName, lastName }]);
  }
  Object.assign(opened, { account, signedIn });
  menu.left = '';

  const ready = new Promise<void>(done => {
    firstIsReady = done;
  });
  const filled = new Promise<void>(done => {
    firstIsFilled = done;
  });
  // The page's address says whose it is, so that the server can tell a late call from a new one.
  const load = ({ name, folder, pages }: Module) => {
    // Another window may have opened another account since.
    if (WEB) record(account);
    showPage(name, `${appRoot()}${folder}/${pages[account.type]}?account=${account.id}`);
  };
  // Whoever taps the same row again still wants all of it.
  const isLeft = () => opened.account?.id !== account.id;
  // All pages share one thread: the first is there in half the time when the others follow it.
  if (WEB) {
    // On view from the start, it asks for its news at once.
    showFirst();
    load(first);
    await Promise.race([filled, leftModule(), wait(2000)]);
    if (isLeft()) return;
    // On a shared computer nothing lies in it that a first screen would wait for.
    openDatabase();
  } else {
    switchCover('ov');
    holdCover(true);
    load(first);
    await Promise.race([ready, wait(2000)]);
    holdCover(false);
    switchCover('none');
    if (isLeft()) return;
    showFirst();
  }
  for (const module of modules) {
    if (module.frame && module !== first) load(module);
  }
}
function showFirst() {
  showModules();
  openModule(first.name);
}

/** Back on the network, or back from another window, whose account may have taken this one's place. */
export async function signInAgain() {
  const { account } = opened;
  if (!account || view.leaving) return;
  record(account);
  opened.signedIn = (await signIn(account)) === 'signed in';
}
