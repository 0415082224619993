/** Starts the portal's page with its menu, or with the sign-in when nobody is signed in or the account is locked. */
import './window.ts';
import './portal.css';
import { keepOpenAccount } from '../device/accounts.ts';
import { AccountNotOpen } from '../remote/call-error.ts';
import { showChrome } from '../shell/alone.ts';
import { showToast } from '../shell/chrome.ts';
import { portal, signIn } from './session.ts';

/**
 * The kit reads the open account as soon as it is imported, so the screens are imported after the account is stored.
 */
async function start() {
  try {
    const { account, others: otherAccounts } = await portal.accounts();
    keepOpenAccount(account);
    (await import('./home.ts')).showPortal(otherAccounts);
  } catch (error) {
    // After any other error the account may still be open, and `lock` would lock it.
    if (!(error instanceof AccountNotOpen)) throw error;
    // Nobody is signed in, or the account is locked. `lock` changes nothing in these cases. It returns the name of the
    // person whose account is locked, or null.
    const lockedName = await signIn.lock();
    (await import('./signin.ts')).showSignIn(lockedName);
  }
}
showChrome();
void start().catch(error => {
  console.error(error);
  showToast('The portal could not be opened. Please load this page again.');
});
