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
/** The account that is being opened at its server: who opens it a second time waits for the same answer. */
let signingIn: { id: string; answer: Promise<Login> } | undefined;
function signIn(account: Account) {
  if (signingIn?.id === account.id) return signingIn.answer;
  recordServers(account);
  const current = { id: account.id, answer: askServer(account) };
  signingIn = current;
  void current.answer.finally(() => {
    if (signingIn === current) signingIn = undefined;
  });
  return current.answer;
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
  openingNumber++;
  Object.assign(opened, { account: undefined, marked: '', cookies: '' });
  if (student) await signIn(student);
}

/** Pages read these once, when they are loaded. */
const fieldsThatPagesUse = [
  'id',
  'firstName',
  'lastName',
  'class',
  'className',
  'section',
  'sectionName',
  'access',
] as const;
/** False also after a move, at the turn of the year, or with other rights: then the pages have to be loaded anew. */
const isOpen = (account: Account) => fieldsThatPagesUse.every(name => opened.account?.[name] === account[name]);
/** Counts how often an account was opened or closed: whoever has waited can tell whether that happened meanwhile. */
let openingNumber = 0;
export const opening = () => openingNumber;
export async function openAccount(account: Account) {
  if (isOpen(account)) {
    openingNumber++;
    showModules();
    menu.active = menu.left || 'Community';
    return focusPage();
  }
  const ownNumber = ++openingNumber;
  startOperation();
  prepareFrames();
  Object.assign(opened, { account: undefined, marked: account.id, owes: false });
  blankFrames();
  const answer = signIn(account);
  // At a site the pages are loaded meanwhile. What they ask too early waits until the account is open.
  const isEntered = WEB && isSiteOf(account);
  if (isEntered) void enter(account, true);
  const login = await answer;
  // Another row was tapped meanwhile: the last tap wins.
  if (ownNumber !== openingNumber) return;
  endOperation();
  // Without a network an account that was open here before shows what the device kept of it.
  if (login === 'signed in' || (!WEB && login === 'offline' && wasOpened(account))) {
    if (!isEntered) return enter(account, login === 'signed in');
    // The first page is still empty: only now it is known whether the student is held back.
    noteDues(true);
    return followDues();
  }
  opened.marked = '';
  if (isEntered) closeAccount();
  showError(
    login === 'offline' ? 'No internet connection.' : 'This account could not be opened. Please refresh and try again.',
  );
}
function closeAccount() {
  openingNumber++;
  opened.account = undefined;
  view.inModules = false;
  blankFrames();
}

/** The ids of accounts whose pages have kept something on this device. */
const openedHere = () => storage.read<string[]>(keys.openedAccounts) ?? [];
const wasOpened = ({ id }: Account) => openedHere().includes(id);
/** Whether the server has ended the session: after a Log Out no opened accounts are remembered. */
export const isSignedOut = () => openedHere().length > 0;

/** Where every page that is loaded next finds its servers, also one that serves a person and no account. */
function recordServers({ fileServer, boxServer }: Account) {
  storage.set(keys.fileServer, fileServer ?? '');
  storage.set(keys.boxServer, boxServer);
}
/** Where module pages look for the account that they serve. */
function recordAccount(account: Account) {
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
  if (frame === firstModule.frame?.id) firstIsReady();
}
/**
 * A module page shows what the server has, or has nothing of it to show. At a desk the database and the other modules wait
 * until the first page has come so far.
 */
export function pageFilled(frame: string) {
  if (frame === firstModule.frame?.id) firstIsFilled();
}
/** The module that an account opens with. Who is held back has the Activity page alone. */
function chooseFirstModule() {
  const named = (wanted: string | null) => modules.find(({ name, frame }) => frame && name === wanted);
  if (opened.owes) return named('Activity')!;
  return (WEB && named(sessionStorage.getItem(lastModule))) || named('Community')!;
}
let firstModule = chooseFirstModule();

/** Offline nothing is noted: the Activity page has kept what the server said last. */
function noteDues(signedIn: boolean) {
  if (signedIn) storage.set(keys.isLetIn, opened.owes ? 'N' : 'Y');
  else storage.remove(keys.isLetIn);
}

async function enter(account: Account, signedIn: boolean) {
  recordAccount(account);
  if (WEB && goToSite(account)) return;
  storage.write(keys.openedAccounts, [...new Set([...openedHere(), account.id])]);
  noteDues(signedIn);
  firstModule = chooseFirstModule();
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
    if (WEB) recordAccount(account);
    showPage(name, `${appRoot()}${folder}/${pages[account.type]}?account=${account.id}`);
  };
  // By the account and not by the tap: whoever taps the same row again still wants all modules.
  const isLeft = () => opened.account?.id !== account.id;
  // All pages share one thread: the first is there in half the time when the others follow it.
  if (WEB) {
    // A page that is on view from the start asks for its news at once.
    showFirst();
    load(firstModule);
    await Promise.race([filled, leftModule(), wait(2000)]);
    if (isLeft()) return;
    // On a shared computer the database is empty: no first screen has to wait for it.
    openDatabase();
  } else {
    switchCover('ov');
    holdCover(true);
    load(firstModule);
    await Promise.race([ready, wait(2000)]);
    holdCover(false);
    switchCover('none');
    if (isLeft()) return;
    showFirst();
  }
  for (const module of modules) {
    if (module.frame && module !== firstModule) load(module);
  }
}
function showFirst() {
  showModules();
  openModule(firstModule.name);
}

/** Back on the network, or back from another window, whose account may have taken this one's place. */
export async function signInAgain() {
  const { account } = opened;
  if (!account || view.leaving) return;
  recordAccount(account);
  opened.signedIn = (await signIn(account)) === 'signed in';
}
