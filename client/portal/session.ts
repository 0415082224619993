/** The portal's connection to the server, and the functions that open and leave an account. */
import { portalCode, portalService, portalSignIn } from '../../contract/services/portal.ts';
import { connectWindows } from '../device/windows.ts';
import { ask } from '../kit/ask.ts';
import { settings } from '../kit/settings.ts';
import { textsByCode } from '../modules/activity/texts.ts';
import { connect } from '../remote/client.ts';
import { policies } from '../remote/policy.ts';
import { createRemote } from '../remote/remote.ts';
import { connection } from '../shell/alone.ts';
import * as chrome from '../shell/chrome.ts';
import { removeCookie, writeCookie } from './cookies.ts';
import { portalServer } from './window.ts';

/** Sends texts exactly as they were typed: escaping would change the characters of a password. */
const passwordPolicy = { ...policies.module, escapesHtml: false };
export const signIn = connect(portalSignIn, createRemote(portalServer, passwordPolicy, chrome, connection));
export const portal = connect(portalService, createRemote(portalServer, policies.module, chrome, connection));

// The portal also shows screens of the office, so it needs their texts for refused calls beside its own.
settings.textsByCode = {
  ...textsByCode,
  [portalCode.otherInstitute]: 'This user id belongs to another institute.',
  [portalCode.wrongPassword]: 'User id or password is wrong.',
  [portalCode.signInAnew]: 'Please sign in again.',
  [portalCode.tooManyTries]: 'Too many tries. Please get a new password by SMS.',
  [portalCode.wrongOldPassword]: 'The old password is wrong.',
};

const otherWindows = connectWindows('portal');
/**
 * Loads this window and all others of the portal anew. They share the open account: when it changes in one of them, the
 * others would still show the person before, and send messages in the name of the new one.
 */
export function reloadWindows() {
  otherWindows?.postMessage('');
  location.reload();
}
otherWindows?.addEventListener('message', () => {
  // Nobody is asked about a text that was not sent: whoever answers may be the next person at this computer.
  window.addEventListener('beforeunload', event => event.stopImmediatePropagation(), { capture: true });
  location.reload();
});

const loginCookie = 'ovUserLoginKey';
/** Stores the key of the account that was opened, and loads the page anew, which then shows that account. */
export function enterPortal({ key }: { key: string }) {
  writeCookie(loginCookie, key);
  reloadWindows();
}
export async function leavePortal() {
  const reply = await ask(signIn.signOut());
  // After a failed call the reply is undefined. The server's own reply is null.
  if (reply === undefined) return;
  removeCookie(loginCookie);
  reloadWindows();
}
