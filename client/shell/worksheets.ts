/**
 * Hosts the worksheets, pages of a module of their own: from the account list through menu and subject to a worksheet and
 * its end, or one that is homework straight from the chat and back. A page is loaded under a cover in its colour, and
 * shows itself when it is ready.
 */
import { isTrial } from '../../contract/deployment.ts';
import type { Account } from '../../contract/records.ts';
import { device } from '../device/device.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { drawn, wait } from '../kit/draw.ts';
import { showError, switchCover } from './chrome.ts';
import type { CallRecord } from './database.ts';
import * as menu from './menu.ts';
import { appRoot, lendLogin, opening } from './open-account.ts';
import { deployment, people } from './people.ts';
import { focusScreen, view } from './screens.ts';
import { accountsService, ask } from './server.ts';

const frames = ['WorksheetMenu', 'WsSubject', 'WsWorkbook', 'WsCompletion'] as const;
type Frame = (typeof frames)[number];
const host = {
  /** The page that was asked for last; it may still be on its way. */
  open: '' as Frame | '',
  /** The worksheet is homework: it leads back to the chat. */
  assigned: false,
  cover: '',
  orientation: undefined as string | undefined,
  /** Just begun anew: the end of the round before comes too late. */
  fresh: 0,
};
const root = () => `${appRoot()}tandrel/`;
const anew = () => `?v=${Math.random()}`;

/** A page that came, and then never says that it is ready, is none. */
const patience = 10_000;
async function load(frame: Frame, address: string, cover: string) {
  host.open = frame;
  switchCover(cover);
  menu.showPage(frame, address);
  latest = address;
  // Slow phones take as long as they need for it; back gives it up.
  await new Promise(done => menu.frameOf(frame)?.addEventListener('load', done, { once: true }));
  await wait(patience);
  if (latest !== address) return;
  showError('This worksheet could not be opened.');
  stopLoading();
}
/** The address that a cover waits for. */
let latest = '';
/** Back to the page before the one that is on its way; false when there is none. */
export function stopLoading() {
  if (!latest) return false;
  if (host.assigned || host.open === 'WsWorkbook' || host.open === 'WsCompletion') showSubject();
  else if (host.open === 'WsSubject') showLevel();
  else closeWorkSheet();
  return true;
}
function reveal(frame: Frame) {
  latest = '';
  menu.state.active = frame;
  view.inModules = true;
  menu.hideMenu();
  menu.hideMenuIcn();
  focusPage();
}
/** The keys go to the page on view, too: one that was left must not hear them. */
function focusPage() {
  menu.focusPage();
  void drawn().then(() => menu.pageOf(menu.state.active)?.focus());
}
// Pages that were installed separately are sized in pixels of this window.
window.addEventListener('resize', () => menu.pageOf(host.open)?.resizeUpload?.());
const blank = (...names: Frame[]) => {
  for (const name of names) menu.blankPage(name);
};

/** Staff have worksheets; of students the institute decides. */
export async function openWorksheets(accounts: readonly Account[]) {
  if (!WEB && storage.get(keys.worksheetsAreInstalled) !== '1') return showError('Please wait. Updating..', 'note');
  const before = opening();
  const students = accounts.filter(({ role }) => role === 'S');
  const isFree = storage.get(keys.hasWorksheets) === 'Y' || isTrial(deployment.trial, people.number);
  if (!isFree && students.length === accounts.length) {
    const organisations = [...new Set(students.map(({ organisation }) => organisation))].join(',');
    const reply = await ask(accountsService.findWorksheets({ organisations, phone: people.number }));
    if (!reply) return undefined;
    if (reply.code > 0) return showError('Oops!! Please try again!');
    if (!reply.institute && !reply.number) return showError('Feature Not Enabled. Contact Admin');
  }
  // Meanwhile an account was opened, or the person has left.
  if (before !== opening() || view.screen !== 'accounts' || view.leaving) return undefined;
  storage.set(keys.hasWorksheets, 'Y');
  const address = `${root()}level${anew()}`;
  Object.assign(host, { open: 'WorksheetMenu', assigned: false });
  latest = address;
  switchCover('tandrel');
  menu.prepareFrames();
  menu.blankFrames();
  await lendLogin(students.find(({ type }) => type === 'S'));
  return latest === address ? void load('WorksheetMenu', address, 'tandrel') : undefined;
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
  latest = '';
  menu.state.active = 'Chat';
  menu.showMenu();
  menu.showMenuIcn();
  focusPage();
}
/** The menu's first page calls it when it is ready, the others to come back to it. */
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
const settle = 4000;
function reloadWorkSheet() {
  stopAudio();
  host.fresh++;
  setTimeout(() => host.fresh--, settle);
  blank('WsCompletion');
  void load('WsWorkbook', storage.get(keys.worksheet) ?? 'about:blank', host.cover);
}
const comesLate = () => host.fresh > 0 || host.open === 'WsSubject';
function loadCompletion(query: string) {
  stopAudio();
  if (comesLate()) return;
  void load('WsCompletion', `${root()}worksheet/ac/common/completion${query}${anew()}`, host.cover);
}
function showCompletion() {
  if (comesLate()) return reloadWorkSheet();
  blank('WsWorkbook');
  switchCover('#5dc2d7');
  reveal('WsCompletion');
}
function closeWorkSheet() {
  stopAudio();
  latest = '';
  Object.assign(host, { open: '', assigned: false });
  Object.assign(menu.state, { active: '', left: '' });
  view.inModules = false;
  blank(...frames);
  switchCover('none');
  void focusScreen();
}

const queueOf = (frame: Frame) => menu.pageOf(frame)?.callQueue as unknown as CallRecord[] | undefined;
/** Menu and subject mark what was done; homework counts in the chat. */
function updWorksheetCompletion(star: unknown) {
  if (host.assigned) return;
  for (const frame of ['WorksheetMenu', 'WsSubject'] as const)
    queueOf(frame)?.push({ success: 'updWrkshtCompl', param: [star] });
}
const routeWsCallback = (method: string) => {
  queueOf('WsSubject')?.push({ success: method, param: [] });
};

/** What the pages play, by the name of each sound. */
interface Sound {
  o: { setVolume(volume: string): void; release(): void };
  u: string;
}
const tAudioQueue: Sound[] = [];
const audioVol: Record<string, string> = {
  'misc/coin': '0.2',
  'misc/wrong': '0.05',
  'misc/burst1': '0.1',
  'misc/burst2': '0.1',
  'misc/burst3': '0.1',
  'misc/match': '0.3',
  'misc/star': '0.3',
  'misc/success': '0.3',
};
let isMuted = false;
function stopAudio() {
  for (const { o } of tAudioQueue.splice(0)) {
    menu.attempt(() => {
      o.setVolume('0.0');
      o.release();
    });
  }
}
function muteAudio(mute: boolean) {
  isMuted = mute;
  for (const { o, u } of tAudioQueue) menu.attempt(() => o.setVolume(mute ? '0.0' : (audioVol[u] ?? '0.3')));
}
device.onPause(muteAudio);

let player: HTMLAudioElement | undefined;
/** Plays a sound of the module; one that it does not have is silent. */
function initChainM(name: string) {
  if (isMuted) return;
  player?.pause();
  player = new Audio(`${root()}sound/${name}.mp3`);
  player.volume = 0.3;
  player.play().catch(() => {});
}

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
  stopAudio,
  muteAudio,
  initChainM,
  audioVol,
  tAudioQueue,
  getOrientation: () => host.orientation,
  pushAudioQ: (sound: Sound) => {
    tAudioQueue.push(sound);
  },
  checkMuted: () => isMuted,
  /** Sounds are played by name; the page needs no element for them. */
  playAudio: () => {},
  resetWsFocus: () => menu.focusPage(),
};
