/** Opens an account: signs in at its server, stores the account for the modules' pages, and loads these pages. */
import type { Account } from '../../contract/records.ts';
import { activeUser } from '../../contract/tables.ts';
import { keepOpenAccount, readOpenAccount } from '../device/accounts.ts';
import { device } from '../device/device.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { store, wait } from '../kit/draw.ts';
import { endOperation, holdCover, showToast, startOperation, switchCover } from './chrome.ts';
import { openDatabase } from './database.ts';
import { closeGallery } from './gallery.ts';
import {
  blankFrames,
  focusPage,
  followDues,
  state as menu,
  openAccountList,
  openModule,
  openModuleKey,
  prepareFrames,
  showModules,
  showPage,
  untilModuleIsLeft,
} from './menu.ts';
import { type Module, modules } from './modules.ts';
import { leavePersonBefore, people, personOf } from './people.ts';
import { view } from './screens.ts';
import { connection } from './server.ts';
import { goToSite, isSiteOf } from './sites.ts';
import { saveRows } from './tables.ts';
import { goToAccounts } from './ways-out.ts';

export const accountIsClosed = 'This account is closed.';

export const opened = store({
  account: undefined as Account | undefined,
  /** The id of the account whose row is marked: the open one, or the one that is being opened. */
  marked: '',
  /** Whether the account is signed in at its server. False when it was opened without a network. */
  signedIn: false,
  /** Whether the server has refused to sign the open account in again, for example because the student has left. */
  isRefused: false,
  /** The cookies that the login has set. Uploads read their key from them. */
  cookies: '',
  /** Whether the student owes fees, as the login said. */
  owes: false,
});

/** The address that signs an account in. It is on the "box server", which also answers the calls of the modules. */
function loginAddress({ type, role, loginId, loginKey, boxServer }: Account) {
  if (!/^[\w-]+(\.[\w-]+)*$/.test(boxServer)) throw new Error('This account has no server.');
  const context = { S: 'School', C: 'Coaching' }[type];
  // The server expects the login's id twice.
  return [
    window.OVConfig.serverAt(boxServer),
    context,
    'admin',
    ...[role, loginId, loginId, loginKey].map(encodeURIComponent),
  ].join('/');
}

/** "failed" means that there was no answer to the login, although the device has a network. */
type Login = 'signed in' | 'offline' | 'refused' | 'failed';
/** The sign-in that is on its way. A second sign-in of the same account waits for the same answer. */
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
    return (await connection.check()) ? 'failed' : 'offline';
  }
}

/** The fields of an account that a module's page reads only while it loads. */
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
/** Whether the account is open and unchanged. With a new class or new rights its pages have to be loaded again. */
const isOpen = (account: Account) => fieldsThatPagesUse.every(name => opened.account?.[name] === account[name]);
/** Grows whenever an account is opened or closed, so that code can tell whether that happened while it was waiting. */
let openingNumber = 0;
export const currentOpening = () => openingNumber;

/**
 * Closes the open account and signs a student in, in whose name the worksheets upload files. `student` is undefined if
 * the person has no account of a student in a school. Then nobody is signed in.
 */
export async function signInForUploads(student: Account | undefined) {
  openingNumber++;
  Object.assign(opened, { account: undefined, marked: '', cookies: '' });
  if (student) await signIn(student);
}

/** Opens an account, and in it the module with the name `wanted`, if there is one. */
export async function openAccount(account: Account, wanted?: string) {
  if (isOpen(account)) {
    openingNumber++;
    // The pages are still loaded.
    showModules();
    // The server may have refused the account since: the office can end a student's account by mistake, and take it back.
    if (!opened.signedIn) void signInAgain();
    if (wanted) return openModule(wanted);
    // The person comes back to the module that was open before the account list.
    menu.active = menu.moduleBefore || 'Community';
    return focusPage();
  }
  const thisOpening = ++openingNumber;
  startOperation();
  prepareFrames();
  Object.assign(opened, { account: undefined, marked: account.id, owes: false });
  blankFrames();
  const answer = signIn(account);
  // In the web edition the pages load during the sign-in, as if it had already succeeded. Only their first calls wait
  // for it. If the sign-in fails, `closeAccount` removes the pages.
  const arePagesLoading = WEB && isSiteOf(account);
  if (arePagesLoading) void loadPages(account, { signedIn: true });
  const login = await answer;
  // The person has tapped another account meanwhile: the last tap wins.
  if (thisOpening !== openingNumber) return;
  endOperation();
  // Without a network, an account that was open here before shows the data that is stored on the device.
  const hasStoredData = !WEB && login === 'offline' && wasOpened(account);
  if (login === 'signed in' || hasStoredData) {
    if (!arePagesLoading) return loadPages(account, { signedIn: login === 'signed in', wanted });
    // The pages are loading already, and only now it is known whether the student owes fees.
    noteDues({ signedIn: true });
    return followDues();
  }
  opened.marked = '';
  if (arePagesLoading) closeAccount();
  showToast(
    login === 'offline' ? 'No internet connection.' : 'This account could not be opened. Please refresh and try again.',
  );
}
function closeAccount() {
  openingNumber++;
  Object.assign(opened, { account: undefined, marked: '' });
  view.inModules = false;
  blankFrames();
}
/**
 * Has to be called when the accounts were loaded again. If the open one is gone, because its institute has ended it, its
 * pages close too: they would go on showing what they have stored, and take messages that nobody gets.
 */
export function leaveEndedAccount() {
  const { account } = opened;
  if (!account || people.accounts.some(({ id }) => id === account.id)) return;
  if (WEB) return goToAccounts();
  if (view.inModules) {
    closeGallery();
    openAccountList();
    showToast(accountIsClosed);
  }
  closeAccount();
}

/** The ids of the accounts that were opened on this device since the last Log Out. */
const openedHere = () => storage.read<string[]>(keys.openedAccounts) ?? [];
const wasOpened = ({ id }: Account) => openedHere().includes(id);
/**
 * Tells the sign-in screen whether people were signed out without asking for it. When they choose Log Out themselves,
 * the list of opened accounts is deleted.
 */
export const wasSignedOut = () => openedHere().length > 0;

/** Stores the account's servers, where every page that loads after this finds them. */
function recordServers({ fileServer, boxServer }: Account) {
  storage.writeText(keys.fileServer, fileServer ?? '');
  storage.writeText(keys.boxServer, boxServer);
}
/** Stores the account, where the modules' pages look for it while they load. */
function recordAccount(account: Account) {
  recordServers(account);
  // Separately installed pages expect the names in lower case.
  storage.writeText(keys.firstName, (account.firstName ?? '').toLowerCase());
  storage.writeText(keys.lastName, (account.lastName ?? '').toLowerCase());
  keepOpenAccount(account);
}

/** The address of the folder that has the modules' folders. */
export const appRoot = () => (!WEB && storage.readText(keys.appRoot)) || '../';

/** The module that opens with an account. Students who owe fees may only open the Activity page. */
function chooseFirstModule(wanted = 'Community') {
  const moduleNamed = (wantedName: string | null) => modules.find(({ name, frame }) => frame && name === wantedName);
  if (opened.owes) return moduleNamed('Activity')!;
  return (WEB && moduleNamed(sessionStorage.getItem(openModuleKey))) || moduleNamed(wanted)!;
}
let firstModule = chooseFirstModule();

/** `loadPages` sets these two functions, and waits until the page of the first module has called them. */
let tellFirstReady = () => {};
let tellFirstFilled = () => {};
/** A module's page calls this when it has drawn its first screen. */
export function pageReady(frameId: string) {
  if (frameId === firstModule.frame?.id) tellFirstReady();
}
/**
 * A module's page calls this when it shows the server's data, or knows that there is none. In the web edition the other
 * modules wait until the first page has called this.
 */
export function pageFilled(frameId: string) {
  if (frameId === firstModule.frame?.id) tellFirstFilled();
}

/** Stores whether the student owes fees. Offline nobody knows, and the Activity page uses what the server said last. */
function noteDues({ signedIn }: { signedIn: boolean }) {
  if (signedIn) storage.writeText(keys.mayOpenModules, opened.owes ? 'N' : 'Y');
  else storage.remove(keys.mayOpenModules);
}

/** Separately installed pages read the open account's person from the database. */
function savePersonOf(account: Account) {
  const person = personOf(account);
  if (!person) return;
  const firstName = storage.readText(keys.firstName) ?? '';
  const lastName = storage.readText(keys.lastName) ?? '';
  saveRows(activeUser, [{ ...person, firstName, lastName }]);
}

/** Stores an account as the open one and loads its pages: first the one that people see, then the others. */
async function loadPages(account: Account, { signedIn, wanted }: { signedIn: boolean; wanted?: string | undefined }) {
  recordAccount(account);
  // Accounts open only at the site for their kind of institute. From any other page the window goes there first.
  if (WEB && goToSite(account)) return;
  storage.write(keys.openedAccounts, [...new Set([...openedHere(), account.id])]);
  noteDues({ signedIn });
  firstModule = chooseFirstModule(wanted);
  savePersonOf(account);
  Object.assign(opened, { account, signedIn, isRefused: false });
  menu.moduleBefore = '';

  const ready = new Promise<void>(done => {
    tellFirstReady = done;
  });
  const filled = new Promise<void>(done => {
    tellFirstFilled = done;
  });
  // A page's address names its account, so that the server recognises late calls of the account before.
  const load = ({ name, folder, pages }: Module) => {
    // Another window may have stored another account since.
    if (WEB) recordAccount(account);
    showPage(name, `${appRoot()}${folder}/${pages[account.type]}?account=${account.id}`);
  };
  // A second tap on the same account changes nothing: its other modules still have to load.
  const isOtherAccountOpen = () => opened.account?.id !== account.id;
  // All pages share one thread. The first one is ready in half the time when the others load after it.
  if (WEB) {
    // The first page is shown before it loads, because a page that is on view fetches its news at once.
    showFirst();
    load(firstModule);
    // The posts and the subjects appear without the database, which starts empty. The other two pages wait for it.
    const needsDatabase = ['Chat', 'Activity'].includes(firstModule.name);
    if (needsDatabase) openDatabase();
    await Promise.race([filled, untilModuleIsLeft(), wait(2000)]);
    if (isOtherAccountOpen()) return;
    if (!needsDatabase) openDatabase();
  } else {
    // "ov" covers the window, and "none" uncovers it. While the cover is held, the page that loads can't uncover it.
    switchCover('ov');
    holdCover(true);
    load(firstModule);
    await Promise.race([ready, wait(2000)]);
    holdCover(false);
    switchCover('none');
    if (isOtherAccountOpen()) return;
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

/** The pause before a sign-in whose answer was lost is tried again. */
const retryMs = 3000;
let retryTimer: ReturnType<typeof setTimeout> | undefined;
/**
 * Signs the open account in again, when the network is back or when the person comes back from another window, in which
 * they may have opened another account.
 */
export async function signInAgain() {
  const { account, signedIn, isRefused } = opened;
  if (!account || view.isLoggingOut || leavePersonBefore()) return;
  // The server ignores the app's calls once another account is opened, so a hidden window leaves the sign-in to the window
  // in use. It signs in when the person comes back.
  if (document.hidden && readOpenAccount()?.id !== account.id) return;
  clearTimeout(retryTimer);
  recordAccount(account);
  const login = await signIn(account);
  // The person has opened another account meanwhile.
  if (opened.account?.id !== account.id) return;
  Object.assign(opened, { signedIn: login === 'signed in', isRefused: login === 'refused' });
  // The page on view has to show or hide "Offline" or "This account is closed".
  if (opened.signedIn !== signedIn || opened.isRefused !== isRefused) focusPage();
  // A network that has just come back can lose an answer. Without another try, the account would stay "Offline".
  if (login === 'failed') retryTimer = setTimeout(signInAgain, retryMs);
}
