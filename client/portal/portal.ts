/** The portal's page: its sign-in, what lies locked, or what it offers to who is signed in. */
import './window.ts';
import './portal.css';
import { keepOpenAccount } from '../device/accounts.ts';
import { CallError } from '../remote/remote.ts';
import { showChrome } from '../shell/alone.ts';
import { showError } from '../shell/chrome.ts';
import { portal, signIn } from './session.ts';

/** The kit reads the open account when it is loaded: so its screens are imported once that is known. */
async function start() {
  try {
    const { account, others } = await portal.accounts();
    keepOpenAccount(account);
    (await import('./home.ts')).showPortal(others);
  } catch (error) {
    if (!(error instanceof CallError) || error.reason !== 'server') throw error;
    const locked = await signIn.lock();
    (await import('./signin.ts')).showSignIn(locked);
  }
}
showChrome();
void start().catch(error => {
  console.error(error);
  showError('The portal could not be opened. Please load this page again.');
});
