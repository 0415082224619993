/** The back key: what is on top gets it, and on the account list it asks whether to leave. */
import { html } from 'lit-html';
import { device } from '../device/device.ts';
import { drawn } from '../kit/draw.ts';
import { isCoverHeld } from './chrome.ts';
import type { CallRecord } from './database.ts';
import { closeDocument } from './documents.ts';
import { closeGallery } from './gallery.ts';
import { closeLogOutQuestion } from './leaving.ts';
import { state as menu, pageOf, routeSwitch } from './menu.ts';
import { focusScreen, goBack, view } from './screens.ts';
import { stopLoading } from './worksheets.ts';

const burstMs = 300;
let timer: ReturnType<typeof setTimeout> | undefined;
/** Who presses several times in a hurry goes back once. */
export function onBackKey() {
  clearTimeout(timer);
  timer = setTimeout(routeBack, burstMs);
}

function routeBack() {
  if (isCoverHeld() || view.leaving) return;
  // Each of these closes what it is called by, and answers whether there was something to close.
  if (closeGallery() || (WEB && closeDocument()) || stopLoading() || closeLogOutQuestion()) return;
  if (view.inModules && menu.active) return closeInModule();
  if (view.askExit) return closeExitQuestion();
  // Nobody leaves the last step of a sign-in: the number has no PIN yet.
  if (goBack() || view.screen === 'newPin') return;
  view.askExit = true;
  void drawn().then(() => document.querySelector<HTMLElement>('#above .answers button')?.focus());
}
function closeInModule() {
  const queue = pageOf(menu.active)?.callQueue as unknown as CallRecord[] | undefined;
  // A frame whose page has not come has nothing to close.
  if (queue) queue.push({ success: 'handleAppBack', param: [] });
  else routeSwitch();
}
function closeExitQuestion() {
  view.askExit = false;
  void focusScreen();
}

export const exitQuestion = () => html`
  <div class="layer box" ?hidden=${!view.askExit}>
    <div class="panel" role="dialog" aria-modal="true" aria-label="Exit">
      <p class="ask">Do you want to exit ?</p>
      <div class="answers"><button class="main soft" @click=${closeExitQuestion}>No</button>
        <button class="main" @click=${device.exit}>Yes</button></div>
    </div>
  </div>`;
