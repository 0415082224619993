/** The shell's calls to the accounts service. */
import { appLoginService } from '../../contract/services/login.ts';
import { createConnection } from '../device/connection.ts';
import { device } from '../device/device.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { connect } from '../remote/client.ts';
import { policies } from '../remote/policy.ts';
import { CallError, type CallOptions, createRemote, inWords } from '../remote/remote.ts';
import * as chrome from './chrome.ts';

export const connection = createConnection(window.OVConfig.account);
export const accountsService = connect(
  appLoginService,
  createRemote(window.OVConfig.account, policies.shell, chrome, connection),
);

/**
 * What `signIn` is given to fetch the people and accounts of a number, `person`, that was proved on this device. A PIN that
 * comes along is the new one. The server reads no token: this word stands in its place.
 */
export function signInArguments(person: string, pin: string | null = null) {
  const { uuid, model } = device.info;
  return { person, uuid, model, token: 'token', pin };
}

/** The reply of a call, or nothing: then the person has been told why. */
export async function ask<T>(call: Promise<T>): Promise<T | undefined> {
  try {
    return await call;
  } catch (error) {
    // Without a connection the bar at the top has said so already.
    const reason = error instanceof CallError && error.reason;
    if (reason === 'timeout' || reason === 'broken' || reason === 'refused')
      chrome.showError(inWords(error as CallError));
    else if (reason !== 'offline' && reason !== 'cancelled')
      chrome.showError(`Common Error ${JSON.stringify((error as Error).message)}`);
    return undefined;
  }
}

/** Settles once the server has heard of the last Log Out: who signs in before that would be logged out too. */
export let sessionEnd: Promise<unknown> = Promise.resolve();
/** Ends the session at the server; without a network, as soon as there is one again. */
export function endSession() {
  storage.set(keys.isLeaving, '1');
  const signal = AbortSignal.timeout(5000);
  sessionEnd = fetch(`${window.OVConfig.account}/logout`, { method: 'POST', credentials: 'include', signal }).then(
    answer => answer.ok && hasLeft(),
    () => {},
  );
}
export const isLeaving = () => storage.get(keys.isLeaving) === '1';
export const hasLeft = () => storage.remove(keys.isLeaving);

/** Background work: a failure is nobody's concern, the next start tries again. */
export const quietly = <Args, T>(
  method: (args: Args, options: CallOptions) => Promise<T>,
  args: Args,
  options: CallOptions = {},
): Promise<T | undefined> => method(args, { silent: true, ...options }).catch(() => undefined);
