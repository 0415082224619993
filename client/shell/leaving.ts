/** Logs people out. When a Log Out would delete something that was not sent, it asks them first. */
import { html } from 'lit-html';
import { activeUser } from '../../contract/tables.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { drawn, store, wait } from '../kit/draw.ts';
import { endOperation, showToast, startOperation } from './chrome.ts';
import { forgetAccounts, unsentInWords } from './forget.ts';
import { removeFrames } from './menu.ts';
import { focusScreen, view } from './screens.ts';
import { endSession, sessionEnd } from './server.ts';
import { leaveNextHost, leaveSites } from './sites.ts';
import { saveRows } from './tables.ts';
import { forgetTopics } from './topics.ts';
import { goToSignIn } from './ways-out.ts';

/**
 * `deletesData` is true when the person has chosen to log out. A person whom the server has signed out finds everything
 * again after the next sign-in.
 */
export async function logOut({ deletesData = false } = {}) {
  if (view.isLoggingOut) return;
  view.isLoggingOut = true;
  if (WEB) leaveSites();
  removeFrames();
  forgetTopics();
  startOperation();
  showToast('Please wait....', 'note');
  endSession();
  // Separately installed pages find these keys empty after a Log Out, not removed.
  for (const key of [keys.hasWorksheets, keys.signedInNumber, keys.firstName, keys.lastName])
    storage.writeText(key, '');
  for (const key of [keys.people, keys.accounts, keys.openAccount]) storage.remove(key);
  if (deletesData) await forgetAccounts().catch(console.error);
  saveRows(activeUser, []);
  await Promise.race([sessionEnd, wait(3000)]);
  endOperation();
  // The web edition can have several hosts, each with stored data of its own.
  if (WEB) leaveNextHost({ deletesData });
  else location.reload();
}

const state = store({
  /** What a Log Out would delete: "2 messages and 1 draft". While this is not empty, the question is on the screen. */
  unsent: '',
});
export const isAskingToLogOut = () => !!state.unsent;
export async function askToLogOut() {
  state.unsent = unsentInWords();
  if (!state.unsent) return logOut({ deletesData: true });
  await drawn();
  document.querySelector<HTMLElement>('#above .answers button')?.focus();
}
/** Closes the question, and the person stays signed in. Returns false when there was no question. */
export function closeLogOutQuestion() {
  if (!state.unsent) return false;
  state.unsent = '';
  // The page "/logout" shows only this question. The sign-in page sends people who are still signed in back to their
  // last site or to the account list.
  if (WEB && location.pathname === '/logout') goToSignIn();
  else void focusScreen();
  return true;
}
const logOutNow = () => {
  state.unsent = '';
  return logOut({ deletesData: true });
};
export const logOutQuestion = () =>
  state.unsent
    ? html`
  <div class="layer box" @keydown=${(event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    closeLogOutQuestion();
  }}><div class="panel" role="dialog" aria-modal="true" aria-label="Log Out">
    <p class="of-what danger">Not sent yet: ${state.unsent}</p>
    <p class="ask">Log Out deletes what was not sent. Are you sure ?</p>
    <div class="answers"><button class="main" @click=${closeLogOutQuestion}>No</button>
      <button class="main soft danger" @click=${logOutNow}>Yes</button></div></div></div>`
    : '';
