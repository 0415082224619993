/** The back key closes whatever is on top. On the account list it asks whether to exit the app. */
import { html } from 'lit-html';
import { device } from '../device/device.ts';
import { drawn } from '../kit/draw.ts';
import { isCoverHeld } from './chrome.ts';
import { closeDocument } from './documents.ts';
import { closeGallery } from './gallery.ts';
import { closeLogOutQuestion } from './leaving.ts';
import { state as menu, openAccountList, pageOf } from './menu.ts';
import { focusScreen, goBack, view } from './screens.ts';
import { stopLoading } from './worksheets.ts';

const burstMs = 300;
let timer: ReturnType<typeof setTimeout> | undefined;
/** Several quick presses of the back key count as one. */
export function onBackKey() {
  clearTimeout(timer);
  timer = setTimeout(routeBack, burstMs);
}

function routeBack() {
  // The back key does nothing while an account opens or the person is being signed out.
  if (isCoverHeld() || view.isLoggingOut) return;
  // Each of these functions returns whether it had something to close.
  if (closeGallery() || (WEB && closeDocument()) || stopLoading() || closeLogOutQuestion()) return;
  if (view.inModules && menu.active) return closeInModule();
  if (view.isAskingToExit) return closeExitQuestion();
  // The last step of a sign-in, choosing a PIN, can't be left: the number would have no PIN.
  if (goBack() || view.screen === 'newPin') return;
  view.isAskingToExit = true;
  void drawn().then(() => document.querySelector<HTMLElement>('#above .answers button')?.focus());
}
function closeInModule() {
  const queue = pageOf(menu.active)?.callQueue;
  // The page calls each function that is pushed onto its queue. Its `handleAppBack` closes whatever is on top there. A
  // page that has not loaded yet has no queue and nothing to close, so the back key leads to the account list.
  if (queue) queue.push({ success: 'handleAppBack', param: [] });
  else openAccountList();
}
function closeExitQuestion() {
  view.isAskingToExit = false;
  void focusScreen();
}

export const exitQuestion = () => html`
  <div class="layer box" ?hidden=${!view.isAskingToExit}>
    <div class="panel" role="dialog" aria-modal="true" aria-label="Exit">
      <p class="ask">Do you want to exit ?</p>
      <div class="answers"><button class="main soft" @click=${closeExitQuestion}>No</button>
        <button class="main" @click=${device.exit}>Yes</button></div>
    </div>
  </div>`;
