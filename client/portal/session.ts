/** Who is signed in at the portal, as the server knows it, and the ways in and out. */
import { portalCode, portalService, portalSignIn } from '../../contract/services/portal.ts';
import { ask } from '../kit/ask.ts';
import { settings } from '../kit/settings.ts';
import { messages } from '../modules/activity/texts.ts';
import { connect } from '../remote/client.ts';
import { policies } from '../remote/policy.ts';
import { createRemote } from '../remote/remote.ts';
import { connection } from '../shell/alone.ts';
import * as chrome from '../shell/chrome.ts';
import { writeCookie } from './cookies.ts';
import { server } from './window.ts';

/** Passwords travel as they were typed. */
const plain = { ...policies.module, markup: false };
export const signIn = connect(portalSignIn, createRemote(server, plain, chrome, connection));
export const portal = connect(portalService, createRemote(server, policies.module, chrome, connection));

// Screens of the office run here as well.
settings.messages = {
  ...messages,
  [portalCode.otherInstitute]: 'This user id belongs to another institute.',
  [portalCode.wrong]: 'User id or password is wrong.',
  [portalCode.signInAnew]: 'Please sign in again.',
  [portalCode.tooManyTries]: 'Too many tries. Please get a new password by SMS.',
  [portalCode.oldIsWrong]: 'The old password is wrong.',
};

const login = 'ovUserLoginKey';
/** The page starts anew with the account that is open now. */
export function enter({ key }: { key: string }) {
  writeCookie(login, key);
  location.reload();
}
export async function leave() {
  if ((await ask(signIn.signOut())) === undefined) return;
  writeCookie(login);
  location.reload();
}
