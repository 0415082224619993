/** Makes calls for a screen, and shows the person that a call is running and how it ended. */
import { commonCodes } from '../../contract/codes.ts';
import { CallError, inWords } from '../remote/call-error.ts';
import { type Call, Refused, saves } from '../remote/client.ts';
import type { CallOptions } from '../remote/remote.ts';
import { message, say, texts } from './messages.ts';
import { beginSaveCall, coverPage, endSaveCall, personLeft, saveCalls, uncoverPage, waitForReply } from './waiting.ts';

export interface AskOptions {
  /** The message after a call that went well, as `texts.updated`. */
  successText?: string | undefined;
  /** Shows no message when the call fails. */
  quiet?: boolean;
  /** Covers the page, so that it takes no taps until the answer has come. Saves do so by default, unless `quiet`. */
  coversPage?: boolean;
  /**
   * Functions by the server's error codes. After such an error, its function gets the reply in place of the usual
   * message.
   */
  onErrorCode?: Record<number, (reply: Record<string, unknown>) => void>;
  /** Called after the call has failed or was refused, for example to show cached records. */
  onFailure?: () => unknown;
}

let isBackgroundWork = false;
/** Whether the running code was started by `inBackground`. */
export const isInBackground = () => isBackgroundWork;
/** Runs `work`. The calls that it makes at once don't cover the page or report failures: nobody has asked for them. */
export function inBackground<T>(work: () => T): T {
  isBackgroundWork = true;
  try {
    return work();
  } finally {
    isBackgroundWork = false;
  }
}

/** Returns the reply of a call. After a failure it returns undefined, and the person has been told why. */
export async function ask<T>(call: Call<T>, givenOptions: AskOptions = {}): Promise<T | undefined> {
  // After a failure in the background the screen stays as it is, so the functions for errors are left out too.
  const options = isBackgroundWork ? { quiet: true } : givenOptions;
  const isSave = saves(call);
  const { coversPage = isSave && !options.quiet } = options;
  if (coversPage) coverPage();
  if (isSave) beginSaveCall();
  try {
    const reply = await (coversPage ? waitForReply(call) : call);
    if (reply === personLeft) return undefined;
    if (isSave) saveCalls.oneWentWell = true;
    if (options.successText) say(options.successText, 'good');
    return reply;
  } catch (error) {
    if (isSave && !(error instanceof Refused)) saveCalls.oneHadNoReply = true;
    explain(error, options);
    await options.onFailure?.();
    return undefined;
  } finally {
    if (coversPage) uncoverPage();
    if (isSave) endSaveCall();
  }
}

/** Refusals with these codes can come with a reason in words. */
const codesWithReason: readonly number[] = [commonCodes.notAllowed, commonCodes.withReason];
export const refusalInWords = ({ code, message: reason }: Refused) =>
  reason && codesWithReason.includes(code) ? reason : message(code);
/**
 * The shell already shows that there is no connection. Nobody needs a message after cancelling a call or tapping twice.
 */
const isAlreadyTold = ({ reason }: CallError) => ['offline', 'cancelled', 'repeated'].includes(reason);
function explain(error: unknown, { quiet, onErrorCode }: AskOptions) {
  if (error instanceof Refused) {
    const handle = onErrorCode?.[error.code];
    if (handle) handle(error.reply);
    else if (!quiet) say(refusalInWords(error));
  } else if (!(error instanceof CallError)) {
    // The call did not fail by itself: there is a fault in the app, for example in how it reads the reply.
    console.error(error);
    if (!quiet) say(texts.serverFailed);
  } else if (!quiet && !isAlreadyTold(error)) say(inWords(error));
}

/**
 * Makes a call for which nobody waits: without a progress bar, and without a message when it fails. Most callers try again
 * after a failure.
 */
export const quietly = <Args, T>(method: (args: Args, options: CallOptions) => Call<T>, args: Args) =>
  ask(method(args, { silent: true, isRetried: true }), { quiet: true });

const newestCalls = new Map<string, AbortController>();
/** For searches: makes a call, and cancels the earlier call with the same name. */
export function askNewest<T>(name: string, call: (options: CallOptions) => Call<T>): Promise<T | undefined> {
  newestCalls.get(name)?.abort();
  const control = new AbortController();
  newestCalls.set(name, control);
  return ask(call({ signal: control.signal }));
}
