/**
 * Hosts the worksheets, pages of a module of their own: from the account list through menu and subject to a worksheet and
 * its end, or one that is homework straight from the chat and back. A page is loaded under a cover in its colour, and
 * shows itself when it is ready.
 */
import { isTrialNumber } from '../../contract/deployment.ts';
import { type Account, orgTypes, roles } from '../../contract/records.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { drawn, wait } from '../kit/draw.ts';
import { showError, switchCover } from './chrome.ts';
import type { CallRecord } from './database.ts';
import * as menu from './menu.ts';
import { lendLogin, opening } from './open-account.ts';
import { deployment, people } from './people.ts';
import { focusScreen, view } from './screens.ts';
import { accountsService, ask } from './server.ts';
import { soundServices, stopAudio, worksheetsRoot } from './worksheet-sounds.ts';

const frames = ['WorksheetMenu', 'WsSubject', 'WsWorkbook', 'WsCompletion'] as const;
type Frame = (typeof frames)[number];
const host = {
  /** The page that was asked for last; it may still be on its way. */
  open: '' as Frame | '',
  /** The worksheet is homework, and leads back to the chat. */
  assigned: false,
  cover: '',
  /** "l" for landscape, "p" for portrait. */
  orientation: undefined as string | undefined,
  /** How often the worksheet was begun anew just now: pages may still report the end of an earlier round. */
  restarts: 0,
};
const withoutCache = () => `?v=${Math.random()}`;

/** The address that a cover waits for. */
let awaitedAddress = '';
/** So long a page that has come may take to say that it is ready: else it is broken. */
const pageLoadMs = 10_000;
async function load(frame: Frame, address: string, cover: string) {
  host.open = frame;
  switchCover(cover);
  menu.showPage(frame, address);
  awaitedAddress = address;
  // On a slow line that takes as long as it has to: whoever does not want to wait goes back.
  await new Promise(done => menu.frameOf(frame)?.addEventListener('load', done, { once: true }));
  await wait(pageLoadMs);
  if (awaitedAddress !== address) return;
  showError('This worksheet could not be opened.');
  stopLoading();
}
/** Back to the page before the one that is on its way; false when there is none. */
export function stopLoading() {
  if (!awaitedAddress) return false;
  if (host.assigned || host.open === 'WsWorkbook' || host.open === 'WsCompletion') showSubject();
  else if (host.open === 'WsSubject') showLevel();
  else closeWorkSheet();
  return true;
}
function reveal(frame: Frame) {
  awaitedAddress = '';
  menu.state.active = frame;
  view.inModules = true;
  menu.hideMenu();
  menu.hideMenuIcn();
  focusPage();
}
/** The keyboard's focus follows: a page that was left would still hear the keys. */
function focusPage() {
  menu.focusPage();
  void drawn().then(() => menu.pageOf(menu.state.active)?.focus());
}
// Pages that were installed separately are sized in pixels of this window.
window.addEventListener('resize', () => menu.pageOf(host.open)?.resizeUpload?.());
const blank = (...names: Frame[]) => {
  for (const name of names) menu.blankPage(name);
};

/** Opens the worksheets' menu: for staff always, for students if their institute has worksheets. */
export async function openWorksheets(accounts: readonly Account[]) {
  if (!WEB && storage.get(keys.worksheetsAreInstalled) !== '1') return showError('Please wait. Updating..', 'note');
  const openingBefore = opening();
  const students = accounts.filter(({ role }) => role === roles.student);
  const isFree = storage.get(keys.hasWorksheets) === 'Y' || isTrialNumber(deployment.trial, people.number);
  if (!isFree && students.length === accounts.length) {
    const organisations = [...new Set(students.map(({ organisation }) => organisation))].join(',');
    const reply = await ask(accountsService.findWorksheets({ organisations, phone: people.number }));
    if (!reply) return undefined;
    if (reply.code > 0) return showError('Oops!! Please try again!');
    if (!reply.institute && !reply.number) return showError('Feature Not Enabled. Contact Admin');
  }
  // While the server was asked, an account was opened, or the person has left.
  if (openingBefore !== opening() || view.screen !== 'accounts' || view.leaving) return undefined;
  storage.set(keys.hasWorksheets, 'Y');
  const address = `${worksheetsRoot()}level${withoutCache()}`;
  Object.assign(host, { open: 'WorksheetMenu', assigned: false });
  awaitedAddress = address;
  switchCover('tandrel');
  menu.prepareFrames();
  menu.blankFrames();
  await lendLogin(students.find(({ type }) => type === orgTypes.school));
  return awaitedAddress === address ? void load('WorksheetMenu', address, 'tandrel') : undefined;
}

function loadSubject(url: string) {
  void load('WsSubject', url, 'tandrel');
}
function showSubject() {
  stopAudio();
  if (host.orientation === 'l') void menu.switchMode('p');
  host.orientation = 'p';
  blank('WsWorkbook', 'WsCompletion');
  switchCover(host.assigned ? 'none' : '#dcdcdc');
  if (!host.assigned) {
    host.open = 'WsSubject';
    return reveal('WsSubject');
  }
  Object.assign(host, { open: '', assigned: false });
  awaitedAddress = '';
  menu.state.active = 'Chat';
  menu.showMenu();
  menu.showMenuIcn();
  focusPage();
}
/** The menu's first page calls this when it is ready, and other pages to come back to the menu. */
function showLevel(outer?: unknown) {
  if (outer) menu.pageOf('WorksheetMenu')?.showOuterLvl?.();
  host.open = 'WorksheetMenu';
  blank('WsSubject', 'WsWorkbook', 'WsCompletion');
  switchCover('none');
  reveal('WorksheetMenu');
}

function loadWorkSheet(url: string, colour: string, orientation?: string, asgnment?: unknown) {
  stopAudio();
  const address = `${url}&rndNum=${Math.floor(Math.random() * 100)}`;
  storage.set(keys.worksheet, address);
  Object.assign(host, { cover: `tandrel-${colour}`, orientation });
  if (orientation === 'l') void menu.switchMode('l');
  if (asgnment) host.assigned = true;
  blank('WsCompletion');
  void load('WsWorkbook', address, host.cover);
}
function showWorkSheet() {
  blank('WsCompletion');
  switchCover('none');
  reveal('WsWorkbook');
}
/** So long after a new beginning the end of the round before can still be reported. */
const lateEndMs = 4000;
function reloadWorkSheet() {
  stopAudio();
  host.restarts++;
  setTimeout(() => host.restarts--, lateEndMs);
  blank('WsCompletion');
  void load('WsWorkbook', storage.get(keys.worksheet) ?? 'about:blank', host.cover);
}
const comesLate = () => host.restarts > 0 || host.open === 'WsSubject';
function loadCompletion(query: string) {
  stopAudio();
  if (comesLate()) return;
  void load('WsCompletion', `${worksheetsRoot()}worksheet/ac/common/completion${query}${withoutCache()}`, host.cover);
}
function showCompletion() {
  if (comesLate()) return reloadWorkSheet();
  blank('WsWorkbook');
  switchCover('#5dc2d7');
  reveal('WsCompletion');
}
function closeWorkSheet() {
  stopAudio();
  awaitedAddress = '';
  Object.assign(host, { open: '', assigned: false });
  Object.assign(menu.state, { active: '', left: '' });
  view.inModules = false;
  blank(...frames);
  switchCover('none');
  void focusScreen();
}

const queueOf = (frame: Frame) => menu.pageOf(frame)?.callQueue as unknown as CallRecord[] | undefined;
/** Menu and subject mark the worksheets that were done; homework is counted in the chat. */
function updWorksheetCompletion(star: unknown) {
  if (host.assigned) return;
  for (const frame of ['WorksheetMenu', 'WsSubject'] as const)
    queueOf(frame)?.push({ success: 'updWrkshtCompl', param: [star] });
}
const routeWsCallback = (method: string) => {
  queueOf('WsSubject')?.push({ success: method, param: [] });
};

export const worksheetServices = {
  loadSubject,
  showSubject,
  showLevel,
  loadWorkSheet,
  showWorkSheet,
  reloadWorkSheet,
  loadCompletion,
  showCompletion,
  closeWorkSheet,
  updWorksheetCompletion,
  routeWsCallback,
  getOrientation: () => host.orientation,
  resetWsFocus: () => menu.focusPage(),
  ...soundServices,
};
