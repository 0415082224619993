/** Log Out, and the question before it when something would go that waits for its writer. */
import { html } from 'lit-html';
import { active } from '../../contract/tables.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { drawn, store, wait } from '../kit/draw.ts';
import { endOperation, showError, startOperation } from './chrome.ts';
import { forgetAccounts, unsentHere } from './forget.ts';
import { endPages } from './menu.ts';
import { focusScreen, view } from './screens.ts';
import { endSession, sessionEnd } from './server.ts';
import { leaveNext, leaveSites } from './sites.ts';
import { saveRows } from './tables.ts';
import { forgetTopics } from './topics.ts';

/** `forgets` when the person wants to leave; who is signed out by the server finds everything again. */
export async function logOut(forgets = false) {
  if (view.leaving) return;
  view.leaving = true;
  if (WEB) leaveSites();
  endPages();
  forgetTopics();
  startOperation();
  showError('Please wait....', 'note');
  endSession();
  for (const key of [keys.hasWorksheets, keys.signedInNumber, keys.firstName, keys.lastName]) storage.set(key, '');
  for (const key of [keys.people, keys.accounts, keys.openAccount]) storage.remove(key);
  if (forgets) await forgetAccounts().catch(console.error);
  saveRows(active, []);
  await Promise.race([sessionEnd, wait(3000)]);
  endOperation();
  if (WEB) leaveNext(forgets);
  else location.reload();
}

/** What would go, in words. */
const state = store({ unsent: '' });
export const asksToLeave = () => !!state.unsent;
export async function leave() {
  state.unsent = unsentHere();
  if (!state.unsent) return logOut(true);
  await drawn();
  document.querySelector<HTMLElement>('#above .answers button')?.focus();
}
/** Answers whether there was a question. */
export function stay() {
  if (!state.unsent) return false;
  state.unsent = '';
  if (WEB && location.pathname === '/logout') window.cmnLogOut('login');
  else void focusScreen();
  return true;
}
const leaveNow = () => {
  state.unsent = '';
  return logOut(true);
};
export const leaveQuestion = () =>
  state.unsent
    ? html`
  <div class="layer box" @keydown=${(event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    stay();
  }}><div class="panel" role="dialog" aria-modal="true" aria-label="Log Out">
    <p class="of-what danger">Not sent yet: ${state.unsent}</p>
    <p class="ask">Log Out deletes what was not sent. Are you sure ?</p>
    <div class="answers"><button class="main" @click=${stay}>No</button>
      <button class="main soft danger" @click=${leaveNow}>Yes</button></div></div></div>`
    : '';
