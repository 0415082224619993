/**
 * Opens and closes the screens of a page, which lie one on top of the other. Modules import everything about screens
 * from here, also the questions, menus and overlays of `layers.ts`.
 */
import { html, noChange, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { connection } from '../frame/server.ts';
import { shell, tell } from '../frame/shell.ts';
import { changesSoFar, markAllOutdated } from '../remote/client.ts';
import { moveByArrow } from './arrows.ts';
import { inBackground } from './ask.ts';
import { mount, redraw } from './draw.ts';
import { closeLayers, showConfirm } from './layers.ts';
import { keepFocus } from './lost-focus.ts';
import { onNewDay } from './new-day.ts';
import { afterViewChange, focusAgain, focusHeading, updateShellMenu } from './on-view.ts';
import { layerView, screenView } from './screen-view.ts';
import { settings } from './settings.ts';
import { keepOpenedRowInSight, keepPlaces } from './sight.ts';
import {
  isOnTop,
  layers,
  newKey,
  type OpenScreen,
  putAside,
  type Screen,
  screenAside,
  screenOnTop,
  screenTitle,
  stack,
  top,
} from './stack.ts';
import { guardTaps, isRepeatedTap } from './taps.ts';
import { cancelOpening, formWork, isBusy, isSaving, waitForAbandonedSaves, waitForSaves } from './waiting.ts';

export { askSure, type MenuItem, optionsButton, showConfirm, showMenu, showOverlay } from './layers.ts';
export { afterViewChange, focusHeading } from './on-view.ts';
export { titleView } from './screen-view.ts';
export { type HeadingAction, isOnTop, recordsOpen, type Screen, screenAside, screenOnTop } from './stack.ts';

/**
 * Opens a screen over the one on view. A double tap opens it once. `record` is the id of the record that it shows:
 * after a reload of the web edition, the screen below gets it to `reopen` the record.
 */
export function go(screen: Screen, record = '') {
  const before = screenOnTop();
  const isDoubleTap = isRepeatedTap() && screenTitle(before) === screenTitle(screen);
  if (before === screen || isDoubleTap) return;
  closeLayers();
  // Who opens something else in the small frame has left what was open before.
  while (putAside.length) putAside.pop()!.screen.afterLeaving?.();
  top().returnToPlaces = keepPlaces();
  // With this number, `refreshIfOutdated` notices later saves.
  stack.push({ key: newKey(), screen, changesWhenRead: changesSoFar(), openedBy: document.activeElement });
  if (WEB) top().record = record;
  tell('leaveScreen');
  afterViewChange();
  if (WEB) void keepOpenedRowInSight();
  void focusHeading();
}
/**
 * For the small frame beside another module: shows only the first screen, with its news. What nobody may leave yet stays,
 * and so does a form that is recording or being sent. Changes without a draft stay too: they would be lost when something
 * else is opened in the frame.
 */
export function putScreensAside() {
  const hasToStay = ({ screen }: OpenScreen) => screen.hasNoWayBack || screen.hasUnsaved?.();
  if (layers.length || isBusy() || formWork.running || stack.some(hasToStay)) return;
  putAside.unshift(...stack.splice(1));
  afterViewChange();
}
export function takeScreensBack() {
  stack.splice(1, 0, ...putAside.splice(0));
  afterViewChange();
}

/** Closes all screens but the first one, without asking. */
export function goHome() {
  closeLayers();
  while (stack.length > 1) stack.pop()!.screen.afterLeaving?.();
  tell('leaveScreen');
  afterViewChange();
}

/** The screen that `goBack` is just closing, by its key. */
let leaving: { key: number; isDuringSave: boolean } | undefined;
/**
 * For `mayLeave` and `afterLeaving` of a screen: whether the person leaves it before a save was answered. The screen's
 * draft then has to stay, because the save may fail.
 */
export const isLeavingDuringSave = () => !!leaving?.isDuringSave;
/** A screen with a save that was not answered yet. */
interface SavingScreen {
  title: string;
  /** Whether the screen keeps no draft, so that the person has to enter everything again if the save failed. */
  losesEntry: boolean;
}
const describeSave = (screen: Screen): SavingScreen => ({
  title: screenTitle(screen),
  losesEntry: !!screen.hasUnsaved?.(),
});
/** Screens that the person has left before a save was answered. */
const screensWithoutAnswer = new Set<SavingScreen>();
/** Keeps a screen among `screensWithoutAnswer` until its saves have ended. */
async function waitForAnswer(screen: Screen) {
  const saving = describeSave(screen);
  screensWithoutAnswer.add(saving);
  await waitForAbandonedSaves();
  screensWithoutAnswer.delete(saving);
}
/** All screens with a save that was not answered yet. */
export const screensSaving = () => [...screensWithoutAnswer, ...(isSaving() ? [describeSave(screenOnTop())] : [])];
/** `savesEnd` resolves once the running saves have ended. */
const askWhileSaving = (savesEnd: Promise<unknown>) =>
  showConfirm('Leave without knowing whether it was saved ?', {
    about: 'Still saving',
    losesWork: true,
    closesAfter: savesEnd,
  });

if (WEB) {
  window.addEventListener('beforeunload', event => {
    if (stack.some(({ screen }) => screen.hasUnsaved?.())) event.preventDefault();
  });
}

/**
 * Closes the screen on top, once its saves have ended and if `mayLeave` agrees. Returns false when there is no screen
 * to go back to.
 */
export async function goBack(): Promise<boolean> {
  const { key, screen } = top();
  if (stack.length < 2 || screen.hasNoWayBack) return false;
  // The screen may still be asking whether to leave, and must not ask twice.
  if (leaving?.key === key) return true;
  leaving = { key, isDuringSave: false };
  // Many screens close themselves after a save. Then there is nothing left to close here.
  const isStillOnTop = () => key === top().key;
  try {
    const outcome = await waitForSaves(askWhileSaving);
    if (outcome === 'stays' || !isStillOnTop()) return true;
    if (outcome === 'left') {
      leaving = { key, isDuringSave: true };
      void waitForAnswer(screen);
    }
    const mayLeave = await (screen.mayLeave?.() ?? leaveUnsaved(() => !!screen.hasUnsaved?.()));
    if (mayLeave && isStillOnTop()) await closeScreen(screen);
  } finally {
    leaving = undefined;
  }
  return true;
}

/**
 * Goes back until `screen` is on top. Returns false when the person stays on a screen over it, as with unsaved changes.
 */
export async function goBackTo(screen: Screen) {
  while (!isOnTop(screen)) {
    const before = screenOnTop();
    await goBack();
    if (isOnTop(before)) return false;
  }
  return true;
}

/**
 * Closes a screen whose work is done, and whatever lies over it. Returns false when the screen was closed already: the
 * person can go back while something is being saved.
 */
export async function closeScreen(screen: Screen): Promise<boolean> {
  const index = stack.findLastIndex(entry => entry.screen === screen);
  if (index < 1) return false;
  const { openedBy } = stack[index]!;
  closeLayers();
  while (stack.length > index) stack.pop()!.screen.afterLeaving?.();
  Object.assign(top(), { slidesBack: true, changesWhenRead: changesSoFar() } satisfies Partial<OpenScreen>);
  tell('leaveScreen');
  top().returnToPlaces?.();
  screenOnTop().refresh?.();
  afterViewChange();
  if (WEB) void keepOpenedRowInSight();
  // A text field doesn't get the focus back, as after a search: that would open the phone's keyboard.
  await focusAgain(openedBy instanceof HTMLButtonElement ? openedBy : null);
  return true;
}

/** For the `mayLeave` of a screen: asks before unsaved changes are lost, and returns whether the person leaves. */
export async function leaveUnsaved(
  isChanged: () => boolean,
  question = 'Leave without saving ?',
  about = `Not saved: ${screenOnTop().unsavedName ?? screenTitle(screenOnTop())}`,
) {
  if (isLeavingDuringSave() || !isChanged()) return true;
  return showConfirm(question, { about, losesWork: true });
}

/** Handles the back key: closes whatever is on top. On the first screen it leaves the page. */
export async function handleAppBack() {
  // Each of these functions returns whether there was something to close.
  if (shell.closeGallery?.() || cancelOpening()) return;
  const layer = layers.at(-1);
  if (layer) return layer.dismiss?.();
  if (!(await goBack())) settings.leavePage();
}

/** Reads the records of a screen again when a save has ended, or a new day has begun, since they were read. */
function refreshIfOutdated(entry: OpenScreen) {
  if (entry.changesWhenRead === changesSoFar() || isBusy() || !connection.online) return;
  entry.changesWhenRead = changesSoFar();
  // The page is being drawn now. The refresh begins afterwards, because it can change what the page shows.
  queueMicrotask(() => inBackground(() => entry.screen.refresh?.()));
}

/** Draws a screen that is on view. A covered one stays in the page as it is, with its scroll position. */
function entryView(entry: OpenScreen) {
  const { key, screen, slidesBack } = entry;
  const isFirst = key === stack[0]!.key;
  const isOpen = key === top().key;
  // In a wide window of the web edition, a list stays on view beside the record that was opened from it.
  const isAside = screen === screenAside();
  const isShown = isOpen || isAside;
  if (isShown) refreshIfOutdated(entry);
  const classes = [screen.cssClass, !isOpen && 'covered', isOpen && slidesBack && 'returns', isAside && 'aside'];
  return html`<main class="screen ${classes.filter(Boolean).join(' ')}"
    ?inert=${!isShown || layers.length > 0} aria-hidden=${isShown ? nothing : 'true'}>
    ${isShown ? screenView(screen, isFirst, goBack) : noChange}
  </main>`;
}

/**
 * Many people write Hindi or Tamil in Latin letters, and choose a suggested word with Enter, the arrow keys or Escape.
 * These keys must not save the form or close the screen as well.
 */
function leaveToKeyboard(event: KeyboardEvent) {
  if (event.isComposing) event.stopPropagation();
}

/** Draws the page from its first screen on. */
export function startScreens(home: Screen) {
  stack.push({ key: newKey(), screen: home, changesWhenRead: changesSoFar() });
  mount(document.getElementById('app')!, () => {
    updateShellMenu();
    return html`
      ${repeat([...stack, ...putAside], entry => entry.key, entryView)}
      ${repeat(layers, layer => layer.key, layerView)}`;
  });
  onNewDay(() => {
    markAllOutdated();
    redraw();
  });
  guardTaps(shell);
  keepFocus();
  window.addEventListener('keydown', leaveToKeyboard, { capture: true });
  window.addEventListener('keydown', moveByArrow);
  window.addEventListener('keydown', event => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    void handleAppBack();
  });
  afterViewChange();
}
