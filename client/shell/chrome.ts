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
const messageMs = { good: 1500, note: 1500, bad: 4000 };

type Kind = 'good' | 'note' | 'bad';
const messageIcons = { good: 'check', note: 'info', bad: 'alert' } as const;

/** In pixels. A message over a narrower title could not be read. */
const minTitleWidth = 140;
/**
 * The inline style that puts a message over the open screen's title, because nobody taps a title. Empty when the screen
 * has no title, or a narrow one.
 */
function positionOverTitle() {
  const frame =
    // The web edition shows a second page beside the open one. Messages appear there while somebody works in it.
    (WEB && document.activeElement?.closest<HTMLIFrameElement>('#frames.open .beside iframe')) ||
    document.querySelector<HTMLIFrameElement>('#frames.open .frame.open iframe');
  const screen = (frame?.contentDocument ?? document).querySelector<HTMLElement>('.screen:not(.covered)');
  const title = screen?.querySelector('.heading h1');
  const titleBox = title?.getBoundingClientRect();
  const frameBox = frame?.getBoundingClientRect();
  if (!screen || !titleBox || titleBox.width < minTitleWidth) return '';
  // A new screen may still be sliding in, so the title's position is computed for the end of that movement.
  const finalScreenLeft = screen.offsetLeft + (screen.offsetParent?.getBoundingClientRect().left ?? 0);
  const left = titleBox.left - screen.getBoundingClientRect().left + finalScreenLeft;
  return `left:${left + (frameBox?.left ?? 0)}px;top:${frameBox?.top ?? 0}px;width:${titleBox.width}px`;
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
  /** The name of the cover that hides the window, empty when there is none. */
  cover: '',
});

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
/** True when `showToast` was called again with the message on view: then it stays for its full time once more. */
let isAskedAgain = false;
/** Takes the message on view away before its time is over. */
let endMessage = () => {};
/** A message of the last half second belongs to the screen that is just opening, so it is not old. */
const isOld = ({ askedAt }: Message) => performance.now() - askedAt > 500;
function dropMessages(isDropped: (message: Message) => boolean) {
  messages = messages.filter(message => !isDropped(message));
  if (!showing || !isDropped(showing)) return;
  isAskedAgain = false;
  endMessage();
}
/** Has to be called whenever another screen opens: removes the errors of the screen before. */
export function leaveScreen() {
  noteViewChange();
  dropMessages(message => message.kind === 'bad' && isOld(message));
  // The message moves to the new screen's title, which is drawn after some milliseconds.
  if (showing) {
    setTimeout(() => {
      state.messageStyle = positionOverTitle();
    }, 50);
  }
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
  if (showing && state.isMessageShown && state.message === message && !messages.length) {
    isAskedAgain = true;
    showing.askedAt = askedAt;
    return;
  }
  dropMessages(isOld);
  if (messages.some(waiting => waiting.text === message)) return;
  messages.push({ text: message, kind: kind === 'good' || kind === 'note' ? kind : 'bad', askedAt });
  if (!showing) void showMessages();
}
async function showMessages() {
  for (let message = messages.shift(); message; message = messages.shift()) {
    showing = message;
    state.messageStyle = positionOverTitle();
    state.message = message.text;
    state.kind = message.kind;
    state.isMessageShown = true;
    do {
      isAskedAgain = false;
      await Promise.race([
        wait(slideMs + messageMs[message.kind]),
        new Promise<void>(done => {
          endMessage = done;
        }),
      ]);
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
export const setIgnorePrg = () => {
  ignorePrg = true;
};
export const unsetIgnorePrg = () => {
  ignorePrg = false;
};

/** The phone's status-bar colour for each name that `switchCover` takes. */
const statusBarColours: Record<string, string> = {
  lyceovane: '#180052',
  tandrel: '#dcdcdc',
  blueD: '#10428b',
  green: '#1eb051',
  pink: '#ac2b6a',
  purple: '#664792',
  orange: '#bf6a0e',
};
/** The colours that worksheets can have. */
const coverColours = '80ad38 63b9c0 60c4d8 6ebedb 320031 162b42 5dc2d7 48c5cc 6b1bca 080301 df951d'.split(' ');
let coverHeld = false;
/** Keeps the cover while an account opens: the pages that load could take it away too early. */
export const holdCover = (hold: boolean) => {
  coverHeld = hold;
};
export const isCoverHeld = () => coverHeld;
/**
 * Covers the whole window or takes the cover away, and colours the status bar.
 *
 * - "ov" covers the window in the edition's colour while an account opens, and "lyceovane" in dark blue.
 *   Only pages that are installed separately use "lyceovane".
 * - "tandrel" is the cover of the worksheets' menu, "tandrel-#5dc2d7" that of a worksheet with this colour.
 * - Everything else takes the cover away. "ova" gives the status bar the edition's colour, "green" or "#dcdcdc" another
 *   one, and "none" leaves it as it is.
 */
export function switchCover(name = '') {
  if (coverHeld) return;
  const isWorksheet = name.includes('tandrel') && name !== 'tandrel';
  const colour = isWorksheet ? name.slice(name.indexOf('-') + 1) : name;
  if (isWorksheet) state.cover = `tandrel-${colour.toLowerCase()}`;
  else state.cover = ['ov', 'lyceovane', 'tandrel'].includes(name) ? name : '';
  const isEditionColour = ['ov', 'ova'].includes(colour);
  device.setStatusBarColour(isEditionColour ? window.validPrsnlStatusBar : (statusBarColours[colour] ?? colour));
}
/** The background of the worksheets' cover: a sun over hills. */
const meadow = `radial-gradient(circle at 78% 20%, #fdeeb5 3rem, #0000 3.1rem),
  radial-gradient(110% 30% at 10% 104%, #cfe8c4 99%, #0000), radial-gradient(120% 38% at 95% 106%, #e0f1d8 99%, #0000), #f9fcf6`;
function coverBackground(cover: string) {
  if (cover === 'ov') return 'var(--edition)';
  if (cover === 'lyceovane') return statusBarColours.lyceovane;
  if (cover === 'tandrel') return meadow;
  const colour = cover.slice('tandrel-#'.length);
  return coverColours.includes(colour) ? `#${colour}` : 'transparent';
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
      ? html`<div class="cover ${state.cover.startsWith('tandrel') ? 'light' : ''}"
          style="background:${coverBackground(state.cover)}">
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
