/**
 * The page's screens, one on top of the other, and the layers over them: overlay, options menu, Yes/No question. Every
 * change keeps the shell's bottom menu and menu icon in step; the back key takes away whatever is on top.
 */
import { html, noChange, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { connection } from '../frame/server.ts';
import { shell, tell } from '../frame/shell.ts';
import { changesSoFar, countChange } from '../remote/client.ts';
import { moveByArrow } from './arrows.ts';
import { giveUp, inBackground, isBusy, isSaving, leftIsSaved, saved } from './ask.ts';
import { backButton } from './back-button.ts';
import { drawn, mount, redraw } from './draw.ts';
import { isOnView } from './focus.ts';
import { type IconName, icon } from './icons.ts';
import { onNewDay } from './new-day.ts';
import { room } from './room.ts';
import { settings } from './settings.ts';
import { cameOnView, guardTaps, isRepeated } from './taps.ts';

export interface HeadingAction {
  label: string;
  /** Shown in place of the label. */
  icon?: IconName;
  /** Something new waits behind it. */
  marked?: boolean;
  /** Stays in the heading of a full screen, whose foot is taken. */
  above?: boolean;
  /** What it does can't be undone. */
  danger?: boolean | undefined;
  run(): unknown;
}
export interface Screen {
  title: string | (() => string);
  view(): TemplateResult;
  /** A line under the heading, where the title alone doesn't say what the screen is there for. */
  purpose?: string | (() => string | undefined) | undefined;
  /** The class of its section: the screen's own styles are nested under it. */
  look?: string;
  /** Takes the whole window: the shell's bottom menu goes while it is on top. */
  full?: boolean;
  /** Stays on view beside what it opens, where there is room for two. */
  stays?: boolean;
  /** Has no list beside it: it needs the room itself. */
  alone?: boolean;
  /** Stays until it has what it asks for: no back control, and the back key leads to the account list. */
  firm?: boolean;
  /**
   * Right of the title; while there are any, the shell's menu icon makes room. On a full screen those without an icon
   * are what it is there for: they lie at its foot, the main one last.
   */
  actions?(): HeadingAction[];
  /** Left of the title of a page's first screen, where the others have their way back. */
  corner?(): HeadingAction | undefined;
  /** Something in place of the plain title. */
  heading?(): TemplateResult;
  /** Asked before the screen is left by its back control; false keeps it. */
  mayLeave?(): boolean | Promise<boolean>;
  /** What is lost then, where the title doesn't say it: "Marks of 7 B". */
  loses?: string;
  /** Something is written here that would end with the page: a browser asks before it is closed or loaded anew. */
  unsaved?(): boolean;
  /** After it was left. */
  afterLeaving?(): void;
  /** Reads anew what no reading shows: after others lay over it, or once a save has ended, well or badly. */
  refresh?(): unknown;
  /** Opens the record that was open over it before a reload, unless that is gone. Only a desk asks for it. */
  reopen?: ((record: string) => unknown) | undefined;
}

interface Entry {
  key: number;
  screen: Screen;
  /** What the screen below finds again by it. */
  record?: string | false;
  /** The saves that had ended when it was read. */
  known: number;
  /** What opened it: the focus goes back there. */
  from?: Element | null;
  /** The one over it was left: it comes back from the other side. */
  returns?: boolean;
}
interface Layer {
  key: number;
  label: string;
  /** Where it lies: a sheet at the bottom, a box in the middle, or the whole window. */
  kind: 'sheet' | 'box' | 'window';
  view(): TemplateResult;
  /** By the back key, Escape or a tap beside it. */
  dismiss?(): void;
  /** A tap beside it does nothing. */
  firm?: boolean;
}

let keys = 0;
const stack: Entry[] = [];
const layers: Layer[] = [];
const top = () => stack.at(-1)!;

/** The keyboard takes half of the screen already. */
const searches = () => !!document.activeElement?.matches('[type="search"], [inputmode="search"]');
/** What the shell was told last. */
let menuAsTold = '';
/** Tells the shell what the top screen and the layers over it leave room for, as they are drawn. */
function makeRoom() {
  if (!shell.checkMenu?.(settings.item) || !stack.length) return;
  const { screen } = top();
  const isFull = layers.length > 0 || !!screen.full;
  const menu = isFull || searches() ? 'hideMenu' : 'showMenu';
  const corner = isFull || screen.actions?.().length ? 'hideMenuIcn' : 'showMenuIcn';
  if (menuAsTold === menu + corner) return;
  menuAsTold = menu + corner;
  tell(menu);
  tell(corner);
}
/** Something else is on view. */
export function syncShell() {
  redraw();
  if (isOnView()) cameOnView();
  menuAsTold = '';
  makeRoom();
}

const nameOf = ({ title }: Screen) => (typeof title === 'string' ? title : title());
/**
 * Opens a screen over the one on view; two taps on one thing open it once. `record` is what it shows, for a screen below
 * that can `reopen` it.
 */
export function go(screen: Screen, record: string | false = false) {
  if (top().screen === screen || (isRepeated() && nameOf(top().screen) === nameOf(screen))) return;
  closeLayers();
  stack.push({ key: ++keys, screen, known: changesSoFar(), from: document.activeElement });
  if (WEB) top().record = record;
  tell('leaveScreen');
  syncShell();
  void focusHeading();
}
/** People with a screen reader hear where they are, unless the screen has put the focus somewhere itself. */
export async function focusHeading() {
  await drawn();
  const screen = document.querySelector('.screen:not(.covered)');
  if (!document.hasFocus() || screen?.contains(document.activeElement)) return;
  // At a desk a new entry is begun at once.
  const field =
    WEB && room.isWide && screen?.querySelector<HTMLInputElement>('.body :is(input, textarea):enabled:not(li *)');
  (field && !field.readOnly && !field.value ? field : screen?.querySelector('h1'))?.focus();
}
/** To what opened the thing that was closed, once it can take the focus; it may be gone, as a row that was deleted. */
async function focusAgain(from: Element | null) {
  await drawn();
  if (document.hasFocus() && from instanceof HTMLElement && !layers.length) from.focus({ preventScroll: true });
  await focusHeading();
}
/** Back to the first screen. */
export function goHome() {
  closeLayers();
  while (stack.length > 1) stack.pop()!.screen.afterLeaving?.();
  tell('leaveScreen');
  syncShell();
}
export const screenOnTop = () => top().screen;
/** The record of each screen over the first one; empty where nothing can open it again. */
export const recordsOpen = () => stack.slice(1).map(({ record }) => record || '');
/** The list that is on view beside the screen on top. */
export const screenAside = () =>
  WEB
    ? (room.heldList ??
      (room.fitsTwo && !top().screen.alone
        ? stack.findLast(({ screen }) => screen.stays && screen !== top().screen)?.screen
        : undefined))
    : undefined;
export const isOnTop = (screen: Screen) => top()?.screen === screen;

/** The screen that is asked whether it can be left: once is enough. */
let keyBeingLeft = 0;
/** The person leaves while something is being saved, and was told what that means. */
let leaves = false;
/** Then what was written stays: it may have to be saved again. */
export const leavesSaving = () => leaves;
/** Names of screens that were left so, until their saves are answered. */
const unanswered = new Set<string>();
async function waitForAnswer({ screen }: Entry) {
  const name = nameOf(screen);
  unanswered.add(name);
  await leftIsSaved();
  unanswered.delete(name);
}
/** Names of the screens of which nobody knows yet whether they are saved. */
export const screensSaving = () => [...unanswered, ...(isSaving() ? [nameOf(top().screen)] : [])];
const askWhileSaving = (over: Promise<unknown>) =>
  showConfirm('Leave without knowing whether it was saved ?', 'loses', 'Still saving', over);

if (WEB) {
  window.addEventListener('beforeunload', event => {
    if (stack.some(({ screen }) => screen.unsaved?.())) event.preventDefault();
  });
}

/** One step back, if the screen agrees; false when there is none. What is being saved has its time first. */
export async function goBack(): Promise<boolean> {
  if (stack.length < 2 || top().screen.firm) return false;
  const { key, screen } = top();
  if (keyBeingLeft === key) return true;
  keyBeingLeft = key;
  try {
    const saving = await saved(askWhileSaving);
    if (saving === 'stays' || key !== top().key) return true;
    leaves = saving === 'left';
    if (leaves) void waitForAnswer(top());
    if (((await screen.mayLeave?.()) ?? true) && key === top().key) await closeScreen(screen);
  } finally {
    keyBeingLeft = 0;
    leaves = false;
  }
  return true;
}

/**
 * The way out of a screen whose work is done, with whatever lies over it. Answers false when there is nothing to leave:
 * the back key also works while something is being saved.
 */
export async function closeScreen(screen: Screen): Promise<boolean> {
  const at = stack.findLastIndex(entry => entry.screen === screen);
  if (at < 1) return false;
  const { from } = stack[at]!;
  closeLayers();
  while (stack.length > at) stack.pop()!.screen.afterLeaving?.();
  Object.assign(top(), { returns: true, known: changesSoFar() });
  tell('leaveScreen');
  top().screen.refresh?.();
  syncShell();
  await focusAgain(from instanceof HTMLButtonElement ? from : null);
  return true;
}

function closeLayers() {
  for (const layer of layers.splice(0)) layer.dismiss?.();
}
/** What had the focus before a layer took it. */
let focusBelowLayers: Element | null = null;
function openLayer(layer: Omit<Layer, 'key'>) {
  const opened = { ...layer, key: ++keys };
  if (!layers.length) focusBelowLayers = document.activeElement;
  layers.push(opened);
  syncShell();
  void drawn().then(() => document.querySelector<HTMLElement>('.layer:last-of-type [data-first]')?.focus());
  return () => {
    const at = layers.indexOf(opened);
    if (at < 0) return;
    layers.splice(at, 1);
    syncShell();
    if (!layers.length) void focusAgain(focusBelowLayers);
  };
}

/** Opens an overlay; answers the function that closes it. One is open at a time. */
export function showOverlay(
  label: string,
  view: () => TemplateResult,
  { kind = 'box', firm = false, closed = () => {} }: { kind?: Layer['kind']; firm?: boolean; closed?(): void } = {},
) {
  closeLayers();
  const close = openLayer({
    label,
    kind,
    view,
    firm,
    dismiss() {
      close();
      closed();
    },
  });
  return close;
}

/**
 * Asks a Yes/No question, under a line that says of what. Yes counts once; back, Escape and No answer false, and so does
 * `settled`, after which there is nothing to ask. `danger` is for what can't be undone; where Yes only `loses` something
 * that nobody meant to lose, the strong button is No.
 */
export function showConfirm(
  question = 'Are you sure ?',
  danger: boolean | 'loses' = false,
  about = '',
  settled?: Promise<unknown>,
): Promise<boolean> {
  return new Promise(answer => {
    const end = (yes: boolean) => () => {
      close();
      answer(yes);
    };
    const close = openLayer({
      label: about ? `${about}. ${question}` : question,
      kind: 'box',
      firm: true,
      dismiss: end(false),
      view: () => html`${about ? html`<p class="of-what ${danger ? 'danger' : ''}">${about}</p>` : ''}<p class="ask">${question}</p>
        <div class="answers"><button class="main ${danger === 'loses' ? '' : 'soft'}" data-first @click=${end(false)}>No</button>
          <button class="main ${danger === 'loses' ? 'soft' : ''} ${danger ? 'danger' : ''}" @click=${end(true)}>Yes</button></div>`,
    });
    void settled?.then(end(false));
  });
}
/** `askSure('Terminate: Asha Rao', true)`: `danger` is for what can't be undone. */
export const askSure = (about: string, danger = false) => showConfirm(undefined, danger, about);

/** For `mayLeave`: asks before what was written on the screen is given up. */
export const leaveUnsaved = async (
  isChanged: () => boolean,
  question = 'Leave without saving ?',
  about = `Not saved: ${top().screen.loses ?? nameOf(top().screen)}`,
) => leavesSaving() || !isChanged() || showConfirm(question, 'loses', about);

export interface MenuItem {
  label: string;
  run(): unknown;
  /** Asked first. */
  confirm?: string;
  /** It takes something away for good: shown in red. */
  danger?: boolean;
}
/** Opens the options of a row, under its name; items that don't apply are left out by the caller. */
export function showMenu(items: readonly (MenuItem | false | undefined)[], name = '') {
  closeLayers();
  const choose = (item: MenuItem) => async () => {
    close();
    const about = name && `${item.label}: ${name}`;
    if (!item.confirm || (await showConfirm(item.confirm, item.danger, about))) await item.run();
  };
  const close = openLayer({
    label: name || 'Options',
    kind: 'sheet',
    dismiss: () => close(),
    view: () => html`${name ? html`<h2 class="options-of">${name}</h2>` : ''}<ul class="options">
      ${items.map(item => (item ? html`<li><button class=${item.danger ? 'danger' : ''} data-first @click=${choose(item)}>${item.label}</button></li>` : ''))}
      <li><button class="cancel" @click=${() => close()}>Cancel</button></li></ul>`,
  });
}

/** The button of a row or card that opens its options. */
export const optionsButton = (name: string, open: () => unknown) =>
  html`<button class="tool" aria-label="Options, ${name}" @click=${open}>${icon('more')}</button>`;

/** The back key: what is on top goes. With nothing to leave, the page itself is left. */
export async function handleAppBack() {
  if (shell.closeGallery?.() || giveUp()) return;
  const layer = layers.at(-1);
  if (layer) return layer.dismiss?.();
  if (!(await goBack())) settings.leave();
}

/** Beside a menu there is room to say what is added. */
const isSaid = (drawing: IconName) => room.hasMenu && drawing === 'plus';
const actionButton = ({ label, icon: drawing, marked, run }: HeadingAction) =>
  drawing && !isSaid(drawing)
    ? html`<button aria-label=${marked ? `${label}, new` : label} @click=${run}>
        ${icon(drawing)}${marked ? html`<span class="mark"></span>` : ''}</button>`
    : html`<button class="word" @click=${run}>${label}</button>`;

const isMain =
  (screen: Screen) =>
  ({ icon, above }: HeadingAction) =>
    !!screen.full && !icon && !above;
function foot(screen: Screen) {
  const actions = screen.actions?.().filter(isMain(screen)) ?? [];
  return actions.length
    ? html`<div class="do">${actions.map(
        ({ label, danger, run }, at) =>
          html`<button class="main ${danger ? 'danger' : at < actions.length - 1 ? 'soft' : ''}" @click=${run}>${label}</button>`,
      )}</div>`
    : '';
}
/** More signs than a narrow phone has room for in one line. */
const longTitle = 22;
export const titleOf = (title: string) =>
  html`<h1 tabindex="-1" class=${title.length > longTitle ? 'long' : ''}>${title}</h1>`;
function heading(screen: Screen, first: boolean) {
  const actions = screen.actions?.().filter(action => !isMain(screen)(action)) ?? [];
  const corner = first && screen.corner?.();
  const title = nameOf(screen);
  return html`
    <header class="heading">
      ${corner ? actionButton(corner) : first || screen.firm ? html`<span class="side"></span>` : backButton(goBack)}
      ${screen.heading?.() ?? titleOf(title)}
      ${actions.length ? actions.map(actionButton) : html`<span class="side"></span>`}
    </header>`;
}

/** Where a screen has a fault, the way back from it stays. */
function content(screen: Screen, first: boolean) {
  try {
    const purpose = typeof screen.purpose === 'function' ? screen.purpose() : screen.purpose;
    return html`${heading(screen, first)}
      ${connection.online ? '' : html`<p class="no-net" role="status">Offline</p>`}
      ${purpose ? html`<p class="purpose">${purpose}</p>` : ''}
      <div class="body">${screen.view()}</div>${foot(screen)}`;
  } catch (error) {
    console.error(error);
    const view = () => html`<p class="none" role="alert">This screen could not be shown.</p>`;
    return html`${heading({ title: '', view }, first)}<div class="body">${view()}</div>`;
  }
}

/** What a save changed is on view once it has ended, also when its reply was lost or the person has left. So is another day. */
function freshen(entry: Entry) {
  if (entry.known === changesSoFar() || isBusy() || !connection.online) return;
  entry.known = changesSoFar();
  queueMicrotask(() => inBackground(() => entry.screen.refresh?.()));
}

/** Covered screens keep their place and cost nothing: only what is on view is drawn anew. */
const screenOf = (entry: Entry) => {
  const { key, screen, returns } = entry;
  const open = key === top().key;
  const aside = screen === screenAside();
  const shown = open || aside;
  if (shown) freshen(entry);
  return html`<main class="screen ${screen.look ?? ''} ${open ? (returns ? 'returns' : '') : 'covered'} ${aside ? 'aside' : ''}"
    ?inert=${!shown || layers.length > 0} aria-hidden=${shown ? nothing : 'true'}>
    ${shown ? content(screen, stack[0]!.key === key) : noChange}
  </main>`;
};
const layerOf = (layer: Layer) => html`
  <div class="layer ${layer.kind}" @click=${(event: Event) => {
    if (event.target === event.currentTarget && !layer.firm) layer.dismiss?.();
  }}>
    <div class="panel" role="dialog" aria-modal="true" aria-label=${layer.label}>${layer.view()}</div>
  </div>`;

/** Draws the page from its first screen on. */
export function startScreens(home: Screen) {
  stack.push({ key: ++keys, screen: home, known: changesSoFar() });
  mount(document.getElementById('app')!, () => {
    makeRoom();
    return html`
      ${repeat(stack, entry => entry.key, screenOf)}
      ${repeat(layers, layer => layer.key, layerOf)}`;
  });
  onNewDay(() => {
    countChange();
    redraw();
  });
  guardTaps(shell);
  window.addEventListener('keydown', moveByArrow);
  window.addEventListener('keydown', event => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    void handleAppBack();
  });
  syncShell();
}
