/** Makes calls for a screen, and shows the person that a call is running and how it ended. */
import { html } from 'lit-html';
import { commonCodes } from '../../contract/codes.ts';
import { emptyForm, onlyReads, Refused, saves } from '../remote/client.ts';
import { CallError, type CallOptions, inWords } from '../remote/remote.ts';
import { isBack } from './back-button.ts';
import { drawn, mount, redraw, store, wait } from './draw.ts';
import { message, say, texts } from './messages.ts';
import { noteViewChange } from './taps.ts';

export interface AskOptions {
  /** The message after a call that went well, as `texts.updated`. */
  successText?: string;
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

const busy = store({
  /** How many running calls cover the page. */
  calls: 0,
  /** The person is being asked whether to wait. Meanwhile the page is not covered, so that the question takes taps. */
  isAsking: false,
});
/** Whether the page is covered and waits for an answer. */
export const isBusy = () => busy.calls > 0;
/** Draws a transparent cover that catches taps and keys while the page waits. Only the back button works through it. */
export function mountCover(container: HTMLElement, goBack: () => unknown) {
  const tapThrough = ({ clientX, clientY }: MouseEvent) => {
    const elementsBelow = document.elementsFromPoint(clientX, clientY);
    if (elementsBelow.some(isBack)) return goBack();
  };
  mount(container, () =>
    busy.calls && !busy.isAsking
      ? html`<div class="busy" role="status" aria-label="Please wait" @click=${tapThrough}></div>`
      : undefined,
  );
  const stopKey = (event: KeyboardEvent) => {
    const pressesControl =
      ['Enter', ' '].includes(event.key) && (event.target as Element).closest('button, summary, a');
    if (busy.calls && !busy.isAsking && pressesControl) event.preventDefault();
  };
  window.addEventListener('keydown', stopKey, { capture: true });
}

/** Running calls that the person waits for. Each has the function that ends the waiting, though not the call. */
type Waits = Map<Promise<unknown>, () => void>;
/** Returns the result of the work, or undefined when `stopAll` ended the waiting first. */
async function waitIn<T>(waits: Waits, work: Promise<T>): Promise<T | undefined> {
  let stop = () => {};
  const stopped = new Promise<undefined>(resolve => {
    stop = () => resolve(undefined);
  });
  waits.set(work, stop);
  try {
    return await Promise.race([work, stopped]);
  } finally {
    waits.delete(work);
  }
}

/** Stops waiting for all of this work. Returns whether there was any. */
function stopAll(waits: Waits) {
  const stops = [...waits.values()];
  for (const stop of stops) stop();
  return stops.length > 0;
}

/** Calls that load what the person is opening. */
const opening: Waits = new Map();
/** Saves that the person waits for. */
const saving: Waits = new Map();
/** One save can make several calls. Counts the running calls, and notes how earlier ones ended. */
const progress = { runningCalls: 0, oneWentWell: false, oneHadNoAnswer: false };
/** Whether everything is saved, and only lists are still being read. */
const isStored = () => progress.oneWentWell && !progress.runningCalls;

/** Called when the person goes back: stops opening what was tapped. Returns whether something was being opened. */
export function cancelOpening() {
  // After a save, the screen reads its lists again. People who go back at that moment want to leave the screen, and not
  // only to stop the reading.
  if (saving.size && isStored()) return false;
  return stopAll(opening);
}

/** Waits for a save, which can be several calls. Returns undefined when the person leaves before it has ended. */
export function trackSave<T>(work: Promise<T>) {
  // A new save begins. How the calls of earlier saves ended doesn't count for it.
  if (!saving.size) progress.oneWentWell = false;
  return waitIn(saving, work);
}
/** Whether a call of the last save got no reply, so that nobody knows whether the server has stored it. */
export const lastSaveHadNoReply = () => progress.oneHadNoAnswer;
/** Most saves end within this time: nobody is asked whether to wait for them. */
const questionDelayMs = 500;
/**
 * Called when somebody wants to leave the screen: waits until everything is saved. When that takes long, `askToLeave`
 * asks whether to leave at once, and gets a promise that resolves when the saves have ended. Returns "over" when they
 * have ended, "left" when the person does not wait, and "stays" when the person remains on the screen.
 */
export async function waitForSaves(
  askToLeave: (savesEnd: Promise<unknown>) => Promise<boolean>,
): Promise<'over' | 'left' | 'stays'> {
  // A save that doesn't cover the page is waiting for the person, for example for the answer to a question.
  const isWaitingForPerson = !busy.calls && !isStored();
  if (!saving.size || isWaitingForPerson) return 'over';
  let isOver = false;
  const savesEnd = Promise.allSettled(saving.keys())
    .then(drawn)
    .then(() => {
      isOver = true;
    });
  await Promise.race([savesEnd, wait(questionDelayMs)]);
  if (isOver) return 'over';
  // When only lists are still being read, nothing can be lost, and nobody is asked.
  if (!isStored()) {
    busy.isAsking = true;
    const leaves = await askToLeave(savesEnd);
    busy.isAsking = false;
    if (isOver) return 'over';
    if (!leaves) return 'stays';
  }
  stopAll(saving);
  stopAll(opening);
  await drawn();
  return 'left';
}
/** Running saves whose screen the person has left. */
const abandonedSaves = new Set<Promise<unknown>>();
/** Whether a save of the screen on view is still running. */
export const isSaving = () => saving.size > 0 && !isStored();
/** Waits for the saves whose screens the person has left. Returns whether there were any, and all went well. */
export async function abandonedSavesSucceeded() {
  await drawn();
  const outcomes = await Promise.allSettled(abandonedSaves);
  return outcomes.length > 0 && outcomes.every(({ status }) => status === 'fulfilled');
}
/** Tells somebody who left the screen during a save how the save ended. The form is emptied once it went well. */
async function tellHowAbandonedSaveEnds(call: Promise<unknown>) {
  abandonedSaves.add(call);
  try {
    await call;
    emptyForm(call);
    say('What you left has been saved.', 'good');
  } catch (error) {
    say(error instanceof Refused ? 'What you left was not saved.' : 'What you left may not have been saved.');
  }
  abandonedSaves.delete(call);
  redraw();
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
export async function ask<T>(call: Promise<T>, givenOptions: AskOptions = {}): Promise<T | undefined> {
  const options = isBackgroundWork ? { quiet: true } : givenOptions;
  const isSave = saves(call);
  const { coversPage = isSave && !options.quiet } = options;
  if (coversPage) busy.calls++;
  if (isSave) {
    // A call that begins while others are running belongs to the same save.
    if (!progress.runningCalls) progress.oneHadNoAnswer = false;
    progress.runningCalls++;
  }
  let hasAnswered = false;
  const answer = call.finally(() => {
    hasAnswered = true;
  });
  // A promise that is not itself a call may save something, so the person waits for it as for a save.
  const waits = onlyReads(call) ? opening : saving;
  try {
    const reply = await (coversPage ? waitIn(waits, answer) : answer);
    // `waitIn` has ended before the call, so the person has left the screen.
    if (!hasAnswered) {
      if (!onlyReads(call)) void tellHowAbandonedSaveEnds(call);
      return undefined;
    }
    if (isSave) progress.oneWentWell = true;
    if (options.successText) say(options.successText, 'good');
    return reply;
  } catch (error) {
    if (isSave && !(error instanceof Refused)) progress.oneHadNoAnswer = true;
    explain(error, options);
    await options.onFailure?.();
    return undefined;
  } finally {
    if (coversPage) {
      busy.calls--;
      // The reply may have changed the page. A tap that comes at once was meant for what was there before.
      if (!busy.calls) noteViewChange();
    }
    if (isSave) progress.runningCalls--;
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

/** Makes a call for which nobody waits: without a progress bar, and without a message when it fails. */
export const quietly = <Args, T>(method: (args: Args, options: CallOptions) => Promise<T>, args: Args) =>
  ask(method(args, { silent: true }), { quiet: true });

const newestCalls = new Map<string, AbortController>();
/** For searches: makes a call, and cancels the earlier call with the same name. */
export function askNewest<T>(name: string, call: (options: CallOptions) => Promise<T>): Promise<T | undefined> {
  newestCalls.get(name)?.abort();
  const control = new AbortController();
  newestCalls.set(name, control);
  return ask(call({ signal: control.signal }));
}
