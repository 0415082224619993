/** The back key: what is on top gets it, and on the account list it asks whether to leave. */
import { html } from 'lit-html';
import { device } from '../device/device.ts';
import { drawn } from '../kit/draw.ts';
import { isCoverHeld } from './chrome.ts';
import type { CallRecord } from './database.ts';
import { closeDocument } from './documents.ts';
import { closeGallery } from './gallery.ts';
import { stay as stayHere } from './leaving.ts';
import { state as menu, pageOf, routeSwitch } from './menu.ts';
import { focusScreen, goBack, view } from './screens.ts';
import { stopLoading } from './worksheets.ts';

const settle = 300;
let timer: ReturnType<typeof setTimeout> | undefined;
/** A burst of presses acts once. */
export function onBackKey() {
  clearTimeout(timer);
  timer = setTimeout(routeBack, settle);
}

function routeBack() {
  if (isCoverHeld() || view.leaving || closeGallery() || (WEB && closeDocument()) || stopLoading()) return;
  if (stayHere()) return;
  if (view.inModules && menu.active) {
    const queue = pageOf(menu.active)?.callQueue as unknown as CallRecord[] | undefined;
    // A frame without a page has nothing to close.
    if (queue) queue.push({ success: 'handleAppBack', param: [] });
    else routeSwitch();
  } else if (view.askExit) stay();
  // A new PIN is asked for until it is there.
  else if (!goBack() && view.screen !== 'newPin') {
    view.askExit = true;
    void drawn().then(() => document.querySelector<HTMLElement>('#above .answers button')?.focus());
  }
}
function stay() {
  view.askExit = false;
  void focusScreen();
}

export const exitQuestion = () => html`
  <div class="layer box" ?hidden=${!view.askExit}>
    <div class="panel" role="dialog" aria-modal="true" aria-label="Exit">
      <p class="ask">Do you want to exit ?</p>
      <div class="answers"><button class="main soft" @click=${stay}>No</button>
        <button class="main" @click=${device.exit}>Yes</button></div>
    </div>
  </div>`;
