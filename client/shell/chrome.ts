/** Busy states and messages of the whole app: toast, no-internet bar, progress bar, cover. Frames use them too. */
import { html } from 'lit-html';
import { device } from '../device/device.ts';
import { store, wait } from '../kit/draw.ts';
import { icon } from '../kit/icons.ts';
import { noteViewChange } from '../kit/taps.ts';

const slideMs = 200;
/** How long a message stays: what went wrong takes longer to read. */
const messageMs = { good: 1500, note: 1500, bad: 4000 };

type Kind = 'good' | 'note' | 'bad';
const messageIcons = { good: 'check', note: 'info', bad: 'alert' } as const;

/** On a narrower title nobody could read a message. */
const narrowestTitle = 140;
/** Messages lie over the title, the one thing of a screen that nobody taps; controls are all around it. */
function titlePlace() {
  const frame =
    // At a desk a second page stands beside the open one: whoever works in that looks there.
    (WEB && document.activeElement?.closest<HTMLIFrameElement>('#frames.open .beside iframe')) ||
    document.querySelector<HTMLIFrameElement>('#frames.open .frame.open iframe');
  const screen = (frame?.contentDocument ?? document).querySelector<HTMLElement>('.screen:not(.covered)');
  const title = screen?.querySelector('.heading h1');
  const box = title?.getBoundingClientRect();
  const around = frame?.getBoundingClientRect();
  if (!screen || !box || box.width < narrowestTitle) return '';
  // A new screen is still sliding in: its title counts where it comes to rest.
  const rest = screen.offsetLeft + (screen.offsetParent?.getBoundingClientRect().left ?? 0);
  const left = box.left - screen.getBoundingClientRect().left + rest;
  return `left:${left + (around?.left ?? 0)}px;top:${around?.top ?? 0}px;width:${box.width}px`;
}

const state = store({
  /** Where messages lie; under the heading when there is no title, or no room on it. */
  place: '',
  message: '',
  kind: 'bad' as Kind,
  messageDown: false,
  offlineDown: false,
  bar: 'idle' as 'idle' | 'running' | 'ending',
  barWidth: 0,
  barOnTop: false,
  cover: '',
});

interface Message {
  text: string;
  kind: Kind;
  asked: number;
}
let messages: Message[] = [];
/** The one on view. */
let showing: Message | undefined;
/** The message on view was shown a second time: it stays for another while. */
let isAskedAgain = false;
let endMessage = () => {};
/** What was told just before another screen opened is about that screen. */
const isOld = ({ asked }: Message) => performance.now() - asked > 500;
function dropMessages(which: (message: Message) => boolean) {
  messages = messages.filter(message => !which(message));
  if (!showing || !which(showing)) return;
  isAskedAgain = false;
  endMessage();
}
/** To be called when another screen comes on view: what went wrong on the last one is over. */
export function leaveScreen() {
  noteViewChange();
  dropMessages(message => message.kind === 'bad' && isOld(message));
  // The new screen's title is drawn by then.
  if (showing) {
    setTimeout(() => {
      state.place = titlePlace();
    }, 50);
  }
}
/**
 * Shows a message, in place of older ones: people wait for what their last tap did. Messages that come together are shown
 * one after the other.
 */
export function showError(text: unknown, kind: unknown = 'bad') {
  const message = text instanceof Error ? text.message : String(text ?? '');
  if (!message) return;
  const asked = performance.now();
  if (showing && state.messageDown && state.message === message && !messages.length) {
    isAskedAgain = true;
    showing.asked = asked;
    return;
  }
  dropMessages(isOld);
  if (messages.some(one => one.text === message)) return;
  messages.push({ text: message, kind: kind === 'good' || kind === 'note' ? kind : 'bad', asked });
  if (!showing) void showMessages();
}
async function showMessages() {
  for (let message = messages.shift(); message; message = messages.shift()) {
    showing = message;
    state.place = titlePlace();
    state.message = message.text;
    state.kind = message.kind;
    state.messageDown = true;
    do {
      isAskedAgain = false;
      await Promise.race([
        wait(slideMs + messageMs[message.kind]),
        new Promise<void>(done => {
          endMessage = done;
        }),
      ]);
    } while (isAskedAgain);
    state.messageDown = false;
    await wait(slideMs);
  }
  state.message = '';
  showing = undefined;
}

let offlineTimer: ReturnType<typeof setTimeout> | undefined;
export function showNoInternet() {
  if (offlineTimer) return;
  state.place = titlePlace();
  state.offlineDown = true;
  offlineTimer = setTimeout(() => {
    state.offlineDown = false;
    offlineTimer = undefined;
  }, slideMs + messageMs.note);
}
export function hideNoInternet() {
  clearTimeout(offlineTimer);
  offlineTimer = undefined;
  state.offlineDown = false;
}

const barGrowthMs = 400;
let barTimer: ReturnType<typeof setTimeout> | undefined;
export function startOperation(onTop = false) {
  clearTimeout(barTimer);
  Object.assign(state, { bar: 'idle', barWidth: 0, barOnTop: onTop });
  barTimer = setTimeout(() => Object.assign(state, { bar: 'running', barWidth: Math.ceil(Math.random() * 70) }));
  isBarRunning = true;
}
let isBarRunning = false;
export function endOperation() {
  if (!isBarRunning) return;
  isBarRunning = false;
  clearTimeout(barTimer);
  Object.assign(state, { bar: 'ending', barWidth: 100 });
  barTimer = setTimeout(() => Object.assign(state, { bar: 'idle', barWidth: 0 }), barGrowthMs);
}

let ignorePrg = false;
export const getIgnorePrg = () => ignorePrg;
/** The next call, of whichever page, runs without the progress bar. */
export const setIgnorePrg = () => {
  ignorePrg = true;
};
export const unsetIgnorePrg = () => {
  ignorePrg = false;
};

const statusBar: Record<string, string> = {
  lyceovane: '#180052',
  tandrel: '#dcdcdc',
  blueD: '#10428b',
  green: '#1eb051',
  pink: '#ac2b6a',
  purple: '#664792',
  orange: '#bf6a0e',
};
const coverColours = '80ad38 63b9c0 60c4d8 6ebedb 320031 162b42 5dc2d7 48c5cc 6b1bca 080301 df951d'.split(' ');
let coverHeld = false;
/** While an account opens, its cover can't be changed by the pages that load. */
export const holdCover = (hold: boolean) => {
  coverHeld = hold;
};
export const isCoverHeld = () => coverHeld;
/** Sets the cover of the whole window and the colour of the status bar; any other word takes the cover away. */
export function switchCover(type = '') {
  if (coverHeld) return;
  // The cover of a worksheet names its colour, as "tandrel-#5dc2d7".
  const namesColour = type.includes('tandrel') && type.includes('-');
  const colour = namesColour ? type.slice(type.indexOf('-') + 1) : type;
  if (['ov', 'lyceovane', 'tandrel'].includes(type)) state.cover = type;
  else state.cover = type.includes('tandrel') ? `tandrel_${colour.slice(1).toLowerCase()}` : '';
  device.setStatusBar(['ov', 'ova'].includes(colour) ? window.validPrsnlStatusBar : (statusBar[colour] ?? colour));
}
/** A sun over hills */
const meadow = `radial-gradient(circle at 78% 20%, #fdeeb5 3rem, #0000 3.1rem),
  radial-gradient(110% 30% at 10% 104%, #cfe8c4 99%, #0000), radial-gradient(120% 38% at 95% 106%, #e0f1d8 99%, #0000), #f9fcf6`;
function coverGround(cover: string) {
  if (cover === 'ov') return 'var(--edition)';
  if (cover === 'lyceovane') return statusBar.lyceovane;
  if (cover === 'tandrel') return meadow;
  const colour = cover.slice('tandrel_'.length);
  return coverColours.includes(colour) ? `#${colour}` : 'transparent';
}

const toast = (shown: boolean, text: string, kind: Kind) =>
  html`<div class="told ${state.place ? 'titled' : ''}" style=${state.place}>
    <div class="toast ${kind} ${shown ? 'shown' : ''}">${icon(messageIcons[kind])}<span role="status">${text}</span></div></div>`;

export const chrome = () => html`
  ${toast(state.messageDown, state.message, state.kind)}
  ${toast(state.offlineDown, state.offlineDown ? 'No internet connection.' : '', 'bad')}
  <div class="progress ${state.bar}" style="top:${state.barOnTop ? 0 : 46}px;width:${state.barWidth}%"
    role="progressbar" aria-label="Loading" ?hidden=${state.bar === 'idle'}></div>
  ${
    state.cover
      ? html`<div class="cover ${state.cover.startsWith('tandrel') ? 'light' : ''}" style="background:${coverGround(state.cover)}">
          <div class="spinner" role="img" aria-label="Loading"></div></div>`
      : ''
  }`;
