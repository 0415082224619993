/**
 * Opens the pages of the worksheet module in frames. From the account list a child goes through the menu and a subject
 * to a worksheet; homework is opened straight from the chat and leads back there. A cover hides a page while it loads,
 * and the page calls a function such as `showWorkSheet` when it is ready.
 */
import { canAlwaysOpenWorksheets } from '../../contract/deployment.ts';
import { type Account, orgTypes, roles } from '../../contract/records.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { drawn, wait } from '../kit/draw.ts';
import { showToast, switchCover } from './chrome.ts';
import * as menu from './menu.ts';
import { currentOpening, signInForUploads } from './open-account.ts';
import { deployment, people } from './people.ts';
import { focusScreen, view } from './screens.ts';
import { accountsService, ask } from './server.ts';
import { soundServices, stopAudio, worksheetsRoot } from './worksheet-sounds.ts';

/** The frames of the menu, of a subject, of a worksheet, and of the page that shows the stars at its end. */
const frames = ['WorksheetMenu', 'WsSubject', 'WsWorkbook', 'WsCompletion'] as const;
type Frame = (typeof frames)[number];
/** The cover of the menu and the subjects. The name of a worksheet's cover also has a colour: "tandrel-#60c4d8". */
const menuCover = 'tandrel';
/** What the shell remembers of the worksheets' page that was opened last. */
const opened = {
  /** The frame of this page, also while the page is still loading. */
  frame: '' as Frame | '',
  /** Whether the page was opened from the chat, and leads back there. */
  isFromChat: false,
  /** The cover of the worksheet that was opened last. */
  cover: '',
  /** "l" for landscape, "p" for portrait. */
  orientation: undefined as string | undefined,
  /** How often the child has restarted the worksheet in the last four seconds (`lateEndMs`). */
  restarts: 0,
};
const withoutCache = () => `?v=${Math.random()}`;

/** The load that runs under the cover: a new object each time, also when the same page is opened again. */
let loading: object | undefined;
/** How long a page may take to become ready after it has loaded. Then an error is shown. */
const pageLoadMs = 10_000;
async function load(frame: Frame, address: string, cover: string) {
  opened.frame = frame;
  switchCover(cover);
  menu.showPage(frame, address);
  const thisLoad = {};
  loading = thisLoad;
  // On a slow line this may take long, so it has no time limit. People who don't want to wait can go back.
  await new Promise(done => menu.frameOf(frame)?.addEventListener('load', done, { once: true }));
  await wait(pageLoadMs);
  // The page was ready in time, or the child has gone back or opened a page since.
  if (loading !== thisLoad) return;
  showToast('This worksheet could not be opened.');
  stopLoading();
}
/** Goes back from a page that is still loading to the one before it. Returns false if no page is loading. */
export function stopLoading() {
  if (!loading) return false;
  // `showSubject` leads back to the chat when the page was opened from there.
  if (opened.isFromChat || opened.frame === 'WsWorkbook' || opened.frame === 'WsCompletion') showSubject();
  else if (opened.frame === 'WsSubject') showLevel();
  else closeWorkSheet();
  return true;
}
/** Shows a page that is ready. It fills the window, so the menu and the button that shows the menu are hidden. */
function reveal(frame: Frame) {
  loading = undefined;
  menu.state.active = frame;
  view.inModules = true;
  menu.hideMenu();
  menu.hideMenuIcn();
  focusPage();
}
/**
 * Tells the page on view that people see it now, and gives it the keyboard's focus. Otherwise the page before it would
 * still get the keys.
 */
function focusPage() {
  menu.focusPage();
  void drawn().then(() => menu.pageOf(menu.state.active)?.focus());
}
// Separately installed pages have sizes in pixels, which they work out again when this window changes.
window.addEventListener('resize', () => menu.pageOf(opened.frame)?.resizeUpload?.());
const blankPages = (...names: Frame[]) => {
  for (const name of names) menu.blankPage(name);
};

/** Opens the worksheets' menu. Somebody who has only student accounts needs an institute that has worksheets. */
export async function openWorksheets(accounts: readonly Account[]) {
  if (!WEB && storage.readText(keys.worksheetsAreInstalled) !== '1')
    return showToast('Please wait. Updating..', 'note');
  const openingBefore = currentOpening();
  const students = accounts.filter(({ role }) => role === roles.student);
  const hasOnlyStudents = students.length === accounts.length;
  const hasWorksheets =
    storage.readText(keys.hasWorksheets) === 'Y' || canAlwaysOpenWorksheets(deployment.trial, people.signedInNumber);
  if (hasOnlyStudents && !hasWorksheets) {
    const organisations = [...new Set(students.map(({ organisation }) => organisation))].join(',');
    const reply = await ask(accountsService.findWorksheets({ organisations, phone: people.signedInNumber }));
    if (!reply) return undefined;
    if (reply.code > 0) return showToast('Oops!! Please try again!');
    // None of the students' institutes has worksheets, and the phone number isn't one that can always open them.
    if (!reply.byInstitute && !reply.byNumber) return showToast('Feature Not Enabled. Contact Admin');
  }
  // The person may have opened an account or left this screen while the server was asked.
  if (openingBefore !== currentOpening() || view.screen !== 'accounts' || view.isLoggingOut) return undefined;
  // Until the next Log Out, the server isn't asked again.
  storage.writeText(keys.hasWorksheets, 'Y');
  const address = `${worksheetsRoot()}level${withoutCache()}`;
  Object.assign(opened, { frame: 'WorksheetMenu', isFromChat: false });
  // The sign-in below can take a while. A person who goes back meanwhile empties `loading`, and no page is loaded.
  const thisOpening = {};
  loading = thisOpening;
  switchCover(menuCover);
  menu.prepareFrames();
  menu.blankFrames();
  // The worksheets upload files in the name of a student of a school.
  const schoolStudent = students.find(({ type }) => type === orgTypes.school);
  await signInForUploads(schoolStudent);
  if (loading === thisOpening) void load('WorksheetMenu', address, menuCover);
  return undefined;
}

function loadSubject(url: string) {
  void load('WsSubject', url, menuCover);
}
/** A subject's page calls this when it is ready, and a worksheet calls it to go back to its subject or to the chat. */
function showSubject() {
  stopAudio();
  if (opened.orientation === 'l') void menu.switchMode('p');
  opened.orientation = 'p';
  blankPages('WsWorkbook', 'WsCompletion');
  if (opened.isFromChat) return returnToChat();
  // Takes the cover away and makes the status bar grey.
  switchCover('#dcdcdc');
  opened.frame = 'WsSubject';
  return reveal('WsSubject');
}
function returnToChat() {
  switchCover('none');
  Object.assign(opened, { frame: '', isFromChat: false });
  loading = undefined;
  menu.state.active = 'Chat';
  menu.showMenu();
  menu.showMenuIcn();
  focusPage();
}
/**
 * The worksheets' menu calls this when it is ready, and the other pages call it to go back to the menu. With `outer`,
 * the menu goes back to its outermost level.
 */
function showLevel(outer?: unknown) {
  if (outer) menu.pageOf('WorksheetMenu')?.showOuterLvl?.();
  opened.frame = 'WorksheetMenu';
  blankPages('WsSubject', 'WsWorkbook', 'WsCompletion');
  switchCover('none');
  reveal('WorksheetMenu');
}

function loadWorkSheet(url: string, colour: string, orientation?: string, returnsToChat?: unknown) {
  stopAudio();
  const address = `${url}&rndNum=${Math.floor(Math.random() * 100)}`;
  storage.writeText(keys.worksheet, address);
  Object.assign(opened, { cover: `${menuCover}-${colour}`, orientation });
  if (orientation === 'l') void menu.switchMode('l');
  if (returnsToChat) opened.isFromChat = true;
  blankPages('WsCompletion');
  void load('WsWorkbook', address, opened.cover);
}
function showWorkSheet() {
  blankPages('WsCompletion');
  switchCover('none');
  reveal('WsWorkbook');
}
/** How long after a restart a worksheet may still report the end of the previous round. */
const lateEndMs = 4000;
function reloadWorkSheet() {
  stopAudio();
  opened.restarts++;
  setTimeout(() => opened.restarts--, lateEndMs);
  blankPages('WsCompletion');
  void load('WsWorkbook', storage.readText(keys.worksheet) ?? 'about:blank', opened.cover);
}
/** Whether a reported end belongs to a round that the child has already left or restarted. */
const isEndOfOldRound = () => opened.restarts > 0 || opened.frame === 'WsSubject';
function loadCompletion(query: string) {
  stopAudio();
  if (isEndOfOldRound()) return;
  // `query` begins with a "?" already. The page reads the second "?" as an "&".
  void load('WsCompletion', `${worksheetsRoot()}worksheet/ac/common/completion${query}${withoutCache()}`, opened.cover);
}
function showCompletion() {
  // The child has left or restarted the worksheet while the page with the stars was loading. The worksheet begins anew.
  if (isEndOfOldRound()) return reloadWorkSheet();
  blankPages('WsWorkbook');
  // Takes the cover away and makes the status bar blue.
  switchCover('#5dc2d7');
  reveal('WsCompletion');
}
/** Leaves the worksheets and shows the account list again. */
function closeWorkSheet() {
  stopAudio();
  loading = undefined;
  Object.assign(opened, { frame: '', isFromChat: false });
  menu.state.active = '';
  menu.state.moduleBefore = '';
  view.inModules = false;
  blankPages(...frames);
  switchCover('none');
  void focusScreen();
}

/** A page's `callQueue`: the page runs each function whose name and arguments are pushed onto it. */
const queueOf = (frame: Frame) => menu.pageOf(frame)?.callQueue;
/** Tells the menu's pages that a worksheet was done, so that they can mark it. The chat counts homework by itself. */
function updWorksheetCompletion(worksheetCode: unknown) {
  if (opened.isFromChat) return;
  for (const frame of ['WorksheetMenu', 'WsSubject'] as const)
    queueOf(frame)?.push({ success: 'updWrkshtCompl', param: [worksheetCode] });
}
/** With this function, a separately installed worksheet calls a function of its subject's page. */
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
  getOrientation: () => opened.orientation,
  resetWsFocus: () => menu.focusPage(),
  ...soundServices,
};
