/**
 * Messages, the no-internet bar, the progress bar, and the cover that hides the whole app while something loads. The
 * modules' pages use them too.
 */
import { html } from 'lit-html';
import { device } from '../device/device.ts';
import { store, wait } from '../kit/draw.ts';
import { icon } from '../kit/icons.ts';
import { noteViewChange } from '../kit/taps.ts';

const slideMs = 200;
/** How long a message stays on view. An error takes longer to read. */
const messageMs = { good: 1500, note: 1500, empty: 1500, bad: 4000 };

/** "empty" is for the message that there are no records. */
type Kind = keyof typeof messageMs;
const messageIcons = { good: 'check', note: 'info', empty: 'info', bad: 'alert' } as const;

/** In pixels. A message over a narrower title could not be read. */
const minTitleWidth = 140;
/** The iframe of the module that people look at. Undefined while a screen of the shell itself is open. */
const frameOnView = () =>
  // The web edition shows a second page beside the open one. Messages appear there while somebody works in it.
  (WEB && document.activeElement?.closest<HTMLIFrameElement>('#frames.open .beside iframe')) ||
  document.querySelector<HTMLIFrameElement>('#frames.open .frame.open iframe');
/** How many pixels a new screen still has to slide in from the right. */
function pixelsToSlide(screen: HTMLElement) {
  const finalLeft = screen.offsetLeft + (screen.offsetParent?.getBoundingClientRect().left ?? 0);
  return screen.getBoundingClientRect().left - finalLeft;
}
/**
 * The inline style that puts a message over the open screen's title, because nobody taps a title. Empty when the screen
 * has no title, or a narrow one.
 */
function positionOverTitle() {
  const frame = frameOnView();
  const screen = (frame?.contentDocument ?? document).querySelector<HTMLElement>('.screen:not(.covered)');
  const title = screen?.querySelector('.heading h1')?.getBoundingClientRect();
  if (!screen || !title || title.width < minTitleWidth) return '';
  // The title's position is counted from the corner of its iframe.
  const corner = frame?.getBoundingClientRect() ?? { left: 0, top: 0 };
  const left = corner.left + title.left - pixelsToSlide(screen);
  return `left:${left}px;top:${corner.top}px;width:${title.width}px`;
}

interface Cover {
  /** As in CSS. */
  background: string;
  isLight?: boolean;
}
const state = store({
  /** The inline style of messages, see `positionOverTitle`. When it is empty, messages lie under the heading. */
  messageStyle: '',
  message: '',
  kind: 'bad' as Kind,
  /** Whether the message is on view. */
  isMessageShown: false,
  /** Whether "No internet connection." is on view. */
  isOfflineShown: false,
  bar: 'idle' as 'idle' | 'running' | 'ending',
  /** Percent of the window's width. */
  barWidth: 0,
  /** The progress bar runs at the top of the window, not under the heading. */
  isBarAtTop: false,
  /** What hides the whole window. */
  cover: undefined as Cover | undefined,
});

const isKind = (kind: unknown): kind is Kind => Object.keys(messageMs).includes(String(kind));
interface Message {
  text: string;
  kind: Kind;
  /** When `showToast` was called, by `performance.now()`. */
  askedAt: number;
}
/** Messages that wait for their turn. */
let messages: Message[] = [];
/** The message that is on view. */
let showing: Message | undefined;
/** Whether `showToast` was called again with the message on view. */
let isAskedAgain = false;
let endMessage = () => {};
/** Ends when people have had the time to read a message, or when `endMessage` is called. */
const timeToRead = ({ kind }: Message) =>
  Promise.race([
    wait(slideMs + messageMs[kind]),
    new Promise<void>(done => {
      endMessage = done;
    }),
  ]);
/** A message of the last half second belongs to the screen that is just opening, so it is not old. */
const isOld = ({ askedAt }: Message) => performance.now() - askedAt > 500;
function dropMessages(isDropped: (message: Message) => boolean) {
  messages = messages.filter(message => !isDropped(message));
  if (!showing || !isDropped(showing)) return;
  isAskedAgain = false;
  endMessage();
}
/** Moves the message on view to the title, which is drawn some milliseconds after the screen or its size has changed. */
function followTitle() {
  if (!showing && !state.isOfflineShown) return;
  setTimeout(() => {
    state.messageStyle = positionOverTitle();
  }, 50);
}
// Somebody may turn the phone while reading.
addEventListener('resize', followTitle);
/** Messages that would be wrong over another screen. */
const isAboutScreen = ({ kind }: Message) => kind === 'bad' || kind === 'empty';
/** Has to be called whenever another screen opens: removes the errors of the screen before. */
export function leaveScreen() {
  noteViewChange();
  dropMessages(message => isAboutScreen(message) && isOld(message));
  followTitle();
}
/**
 * Shows a message. It replaces messages that are older than half a second; newer ones are shown one after the other.
 * Pages that are installed separately call this too, and may pass an error or nothing at all.
 */
export function showToast(text: unknown, kind: unknown = 'bad') {
  const message = text instanceof Error ? text.message : String(text ?? '');
  if (!message) return;
  const askedAt = performance.now();
  // The same message is on view, and no other waits: it stays longer instead of being shown twice.
  if (showing && state.isMessageShown && showing.text === message && !messages.length) {
    isAskedAgain = true;
    // Screen readers say a message again only if its text changes, and nobody sees a space at its end.
    state.message = state.message === message ? `${message}\u00a0` : message;
    showing.askedAt = askedAt;
    return;
  }
  dropMessages(isOld);
  if (messages.some(waiting => waiting.text === message)) return;
  messages.push({ text: message, kind: isKind(kind) ? kind : 'bad', askedAt });
  if (!showing) void showMessages();
}
async function showMessages() {
  for (let message = messages.shift(); message; message = messages.shift()) {
    showing = message;
    state.messageStyle = positionOverTitle();
    state.message = message.text;
    state.kind = message.kind;
    state.isMessageShown = true;
    // A message that is asked for again meanwhile stays for its full time once more.
    do {
      isAskedAgain = false;
      await timeToRead(message);
    } while (isAskedAgain);
    state.isMessageShown = false;
    await wait(slideMs);
  }
  state.message = '';
  showing = undefined;
}

let offlineTimer: ReturnType<typeof setTimeout> | undefined;
export function showNoInternet() {
  if (offlineTimer) return;
  state.messageStyle = positionOverTitle();
  state.isOfflineShown = true;
  offlineTimer = setTimeout(() => {
    state.isOfflineShown = false;
    offlineTimer = undefined;
  }, slideMs + messageMs.note);
}
export function hideNoInternet() {
  clearTimeout(offlineTimer);
  offlineTimer = undefined;
  state.isOfflineShown = false;
}

const barGrowthMs = 400;
let barTimer: ReturnType<typeof setTimeout> | undefined;
let isBarRunning = false;
/** Shows the progress bar. It grows to a random width, because nobody knows how long a call takes. */
export function startOperation(atTop = false) {
  clearTimeout(barTimer);
  Object.assign(state, { bar: 'idle', barWidth: 0, isBarAtTop: atTop });
  // The bar is first drawn without a width, so that it grows from the left and doesn't shrink from its last width.
  barTimer = setTimeout(() => Object.assign(state, { bar: 'running', barWidth: Math.ceil(Math.random() * 70) }));
  isBarRunning = true;
}
export function endOperation() {
  if (!isBarRunning) return;
  isBarRunning = false;
  clearTimeout(barTimer);
  Object.assign(state, { bar: 'ending', barWidth: 100 });
  barTimer = setTimeout(() => Object.assign(state, { bar: 'idle', barWidth: 0 }), barGrowthMs);
}

/** Whether the next call to the server runs without the progress bar ("Prg"), whichever page makes the call. */
let ignorePrg = false;
export const getIgnorePrg = () => ignorePrg;
const setIgnorePrg = () => {
  ignorePrg = true;
};
export const unsetIgnorePrg = () => {
  ignorePrg = false;
};

/** Colours of the phone's status bar that have a name. */
const statusBarColours: Record<string, string> = {
  lyceovane: '#180052',
  tandrel: '#dcdcdc',
  blueD: '#10428b',
  green: '#1eb051',
  pink: '#ac2b6a',
  purple: '#664792',
  orange: '#bf6a0e',
};
let coverHeld = false;
/** Keeps the cover while an account opens: the pages that load could take it away too early. */
export const holdCover = (hold: boolean) => {
  coverHeld = hold;
};
export const isCoverHeld = () => coverHeld;
/** The background of the worksheets' menu: a sun over hills. */
const meadow = `radial-gradient(circle at 78% 20%, #fdeeb5 3rem, #0000 3.1rem),
  radial-gradient(110% 30% at 10% 104%, #cfe8c4 99%, #0000), radial-gradient(120% 38% at 95% 106%, #e0f1d8 99%, #0000), #f9fcf6`;
const covers = new Map<string, Cover>([
  // While an account opens.
  ['ov', { background: 'var(--edition)' }],
  // Only pages that are installed separately use this one.
  ['lyceovane', { background: '#180052' }],
  ['tandrel', { background: meadow, isLight: true }],
]);
/** The colours that worksheets can have. */
const worksheetColours =
  '#80ad38 #63b9c0 #60c4d8 #6ebedb #320031 #162b42 #5dc2d7 #48c5cc #6b1bca #080301 #df951d'.split(' ');
function worksheetCover(colour: string): Cover {
  const background = worksheetColours.find(known => known === colour.toLowerCase()) ?? 'transparent';
  return { background, isLight: true };
}
/** Takes a name of `statusBarColours`, the colour itself, or "ov" and "ova" for the edition's colour. */
function colourStatusBar(colour: string) {
  const isEditionColour = ['ov', 'ova'].includes(colour);
  device.setStatusBarColour(isEditionColour ? window.validPrsnlStatusBar : (statusBarColours[colour] ?? colour));
}
/**
 * Covers the whole window or takes the cover away, and colours the status bar.
 *
 * - A name in `covers` shows that cover, and "tandrel-#5dc2d7" the cover of a worksheet with this colour.
 * - Every other name takes the cover away. "ova", "green" and "#dcdcdc" also colour the status bar, and "none" leaves it
 *   as it is.
 */
export function switchCover(name = '') {
  if (coverHeld) return;
  const isWorksheet = name.includes('tandrel') && name !== 'tandrel';
  if (isWorksheet) {
    const colour = name.slice(name.indexOf('-') + 1);
    state.cover = worksheetCover(colour);
    colourStatusBar(colour);
  } else {
    state.cover = covers.get(name);
    colourStatusBar(name);
  }
}

const toast = (shown: boolean, text: string, kind: Kind) =>
  html`<div class="told ${state.messageStyle ? 'titled' : ''}" style=${state.messageStyle}>
    <div class="toast ${kind} ${shown ? 'shown' : ''}">${icon(messageIcons[kind])}<span
      role="status">${text}</span></div></div>`;

/** The height of a screen's heading in pixels. */
const headingHeight = 46;
export const chrome = () => html`
  ${toast(state.isMessageShown, state.message, state.kind)}
  ${toast(state.isOfflineShown, state.isOfflineShown ? 'No internet connection.' : '', 'bad')}
  <div class="progress ${state.bar}" style="top:${state.isBarAtTop ? 0 : headingHeight}px;width:${state.barWidth}%"
    role="progressbar" aria-label="Loading" ?hidden=${state.bar === 'idle'}></div>
  ${
    state.cover
      ? html`<div class="cover ${state.cover.isLight ? 'light' : ''}" style="background:${state.cover.background}">
          <div class="spinner" role="img" aria-label="Loading"></div></div>`
      : ''
  }`;

/** The functions of this file that pages call, by the names under which they find them. */
export const chromeServices = {
  showError: showToast,
  leaveScreen,
  startOperation,
  endOperation,
  showNoInternet,
  hideNoInternet,
  // "Prg" is the progress bar. After `setIgnorePrg` the next call to the server runs without it.
  getIgnorePrg,
  setIgnorePrg,
  unsetIgnorePrg,
  // Shows or hides the cover over the window, and sets the colour of the phone's status bar.
  switchCover,
};
