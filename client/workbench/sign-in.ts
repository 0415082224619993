/** Signs in to the portal with the account in the server's setting ORVELLIUM_TEST_ACCOUNT, and opens the portal. */
import { portalSignIn } from '../../contract/services/portal.ts';
import { ask } from '../kit/ask.ts';
import { say } from '../kit/messages.ts';
import { writeCookie } from '../portal/cookies.ts';
import { connect } from '../remote/client.ts';
import { policies } from '../remote/policy.ts';
import { createRemote } from '../remote/remote.ts';
import { connection } from '../shell/alone.ts';
import * as chrome from '../shell/chrome.ts';

/** The server that has the accounts also has the portal. */
const portalAddress = `${window.OVConfig.account}/portal`;

export async function signIn() {
  const answer = await fetch('/test-account.json');
  if (!answer.ok) return say('ORVELLIUM_TEST_ACCOUNT names no account.');
  const [user, password] = await answer.json();
  // The portal signs in like a module's page, but passwords are sent as they were typed and not escaped.
  const remote = createRemote(portalAddress, { ...policies.module, escapesHtml: false }, chrome, connection);
  const session = await ask(connect(portalSignIn, remote).signIn({ user, password }), { coversPage: true });
  if (!session) return undefined;
  writeCookie('ovUserLoginKey', session.key);
  return location.assign(portalAddress);
}
