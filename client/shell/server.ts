/** The shell's calls to the accounts service. */
import { appLoginService } from '../../contract/services/login.ts';
import { createConnection } from '../device/connection.ts';
import { device } from '../device/device.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { CallError, inWords } from '../remote/call-error.ts';
import { connect } from '../remote/client.ts';
import { policies } from '../remote/policy.ts';
import { type CallOptions, createRemote } from '../remote/remote.ts';
import * as chrome from './chrome.ts';

/** The address of the server that signs people in. */
const accountsServer = window.OVConfig.account;
export const connection = createConnection(accountsServer);
export const accountsService = connect(
  appLoginService,
  createRemote(accountsServer, policies.shell, chrome, connection),
);

/**
 * The arguments with which `signIn` fetches the people and accounts of a number. `numberKey` is the key of a number that
 * was verified on this device; with an empty text the server tells who is signed in. `pin` sets a new PIN. The server
 * ignores the token, but the method needs one.
 */
export function signInArguments(numberKey: string, pin: string | null = null) {
  const { uuid, model } = device.info;
  return { numberKey, uuid, model, token: 'token', pin };
}

/** Waits for the reply of a call. If the call fails, the person is told why, and the result is undefined. */
export async function ask<T>(call: Promise<T>): Promise<T | undefined> {
  try {
    return await call;
  } catch (error) {
    const reason = error instanceof CallError ? error.reason : undefined;
    // The no-internet bar is on view already.
    if (reason === 'offline') return undefined;
    // Nobody waits for the reply any more, for example because another account was opened.
    if (reason === 'cancelled') return undefined;
    const isExplained = reason === 'timeout' || reason === 'broken' || reason === 'refused';
    const { message } = error as Error;
    chrome.showToast(isExplained ? inWords(error as CallError) : `Common Error ${JSON.stringify(message)}`);
    return undefined;
  }
}

/**
 * Settles when the server has heard of the last Log Out. Sign-ins wait for this, because the Log Out would also end
 * their new session.
 */
export let sessionEnd: Promise<unknown> = Promise.resolve();
/**
 * Ends the session at the server. When there is no network, `news.ts` calls this again later. The answer also makes the
 * browser delete what it has cached, but only of the host that answers. So a file server with a host of its own is told
 * too.
 */
export function endSession() {
  storage.writeText(keys.hasUnreportedLogOut, '1');
  const signal = AbortSignal.timeout(5000);
  const hosts = new Set([accountsServer, window.getFileServer('')].map(address => new URL(address).origin));
  const answers = [...hosts].map(host => fetch(`${host}/logout`, { method: 'POST', credentials: 'include', signal }));
  sessionEnd = Promise.all(answers).then(
    ended => {
      if (ended.every(({ ok }) => ok)) forgetUnreportedLogOut();
    },
    () => {},
  );
}
/** Whether the server has still to hear of a Log Out. */
export const hasUnreportedLogOut = () => storage.readText(keys.hasUnreportedLogOut) === '1';
export const forgetUnreportedLogOut = () => storage.remove(keys.hasUnreportedLogOut);

/** Makes a call in the background. When it fails, the result is undefined and nobody is told. */
export const quietly = <Args, T>(
  method: (args: Args, options: CallOptions) => Promise<T>,
  args: Args,
  options: CallOptions = {},
): Promise<T | undefined> => method(args, { silent: true, ...options }).catch(() => undefined);
