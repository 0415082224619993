/** One call from a screen: what the person sees meanwhile and afterwards. */
import { html } from 'lit-html';
import { commonCodes } from '../../contract/codes.ts';
import { emptyForm, onlyReads, Refused, saves } from '../remote/client.ts';
import { CallError, type CallOptions, inWords } from '../remote/remote.ts';
import { isBack } from './back-button.ts';
import { drawn, mount, redraw, store, wait } from './draw.ts';
import { message, say, texts } from './messages.ts';
import { noteViewChange } from './taps.ts';

export interface AskOptions {
  /** Shown when it went well, as `texts.updated`. */
  done?: string;
  /** Nothing is said about a failure. */
  quiet?: boolean;
  /** The page takes no taps until the answer is there: the rule for whatever saves something. */
  cover?: boolean;
  /** Instead of a message for one code; the reply comes with it. */
  codes?: Record<number, (reply: Record<string, unknown>) => void>;
  /** The call failed or was refused; shows what is cached, say. */
  failed?: () => unknown;
}

/** `asked`: the person is asked whether to wait, which takes the cover's place. */
const busy = store({ calls: 0, asked: false });
/** Whether the page waits for an answer. */
export const isBusy = () => busy.calls > 0;
/** The transparent cover of the page. Keys press no button below it; the way back stays open. */
export function mountCover(place: HTMLElement, goBack: () => unknown) {
  const tap = ({ clientX, clientY }: MouseEvent) => {
    const below = document.elementsFromPoint(clientX, clientY);
    if (below.some(isBack)) return goBack();
  };
  mount(place, () =>
    busy.calls && !busy.asked
      ? html`<div class="busy" role="status" aria-label="Please wait" @click=${tap}></div>`
      : undefined,
  );
  const hold = (event: KeyboardEvent) => {
    const presses = ['Enter', ' '].includes(event.key) && (event.target as Element).closest('button, summary, a');
    if (busy.calls && !busy.asked && presses) event.preventDefault();
  };
  window.addEventListener('keydown', hold, { capture: true });
}

/** What the person waits for, and how to wait no longer. */
type Waits = Map<Promise<unknown>, () => void>;
async function waitIn<T>(waits: Waits, work: Promise<T>): Promise<T | undefined> {
  let stop = () => {};
  const stopped = new Promise<undefined>(done => {
    stop = () => done(undefined);
  });
  waits.set(work, stop);
  try {
    return await Promise.race([work, stopped]);
  } finally {
    waits.delete(work);
  }
}

function stopAll(waits: Waits) {
  const found = [...waits.values()];
  for (const stop of found) stop();
  return found.length > 0;
}

/** Whatever is being opened under the cover, as it can be given up. */
const opening: Waits = new Map();
/** A press on back while something opens is meant for that. Answers false when nothing does. */
export function cancelOpening() {
  // Who goes back from what is stored does not mean the lists that follow it.
  if (saving.size && isStored()) return false;
  return stopAll(opening);
}

const saving: Waits = new Map();
/** How far the running save has come: it can be several calls. */
const progress = { openCalls: 0, oneWentWell: false, oneHadNoAnswer: false };
/** After that only lists are brought up to date. */
const isStored = () => progress.oneWentWell && !progress.openCalls;
/** A save can be several calls. Answers nothing when the person has left meanwhile. */
export function trackSave<T>(work: Promise<T>) {
  if (!saving.size) progress.oneWentWell = false;
  return waitIn(saving, work);
}
/** Whether the last save ended without an answer: what it has changed by then is not known. */
export const lastSaveHadNoAnswer = () => progress.oneHadNoAnswer;
/** A save that ends sooner needs no question. */
const beforeAskingMs = 500;
/**
 * For somebody who wants to leave: waits until all is saved. When that takes long, `question` asks whether to leave at
 * once, until it is over. Answers whether the person left, or stays.
 */
export async function waitForSaves(
  question: (over: Promise<unknown>) => Promise<boolean>,
): Promise<'over' | 'left' | 'stays'> {
  // Without the cover it is the person's turn, as with a question that the save begins with.
  if (!saving.size || !(busy.calls || isStored())) return 'over';
  let isOver = false;
  const over = Promise.allSettled(saving.keys())
    .then(drawn)
    .then(() => {
      isOver = true;
    });
  await Promise.race([over, wait(beforeAskingMs)]);
  if (isOver) return 'over';
  if (!isStored()) {
    busy.asked = true;
    const leaves = await question(over);
    busy.asked = false;
    if (isOver) return 'over';
    if (!leaves) return 'stays';
  }
  stopAll(saving);
  stopAll(opening);
  await drawn();
  return 'left';
}
/** Saves whose writers have left before the answer came. */
const abandonedSaves = new Set<Promise<unknown>>();
/** Whether the screen on view waits for a save of which nobody knows yet how it ends. */
export const isSaving = () => saving.size > 0 && !isStored();
/** Settles once all are answered that were left; answers whether there were some, and all went well. */
export async function abandonedSavesSucceeded() {
  await drawn();
  const ends = await Promise.allSettled(abandonedSaves);
  return ends.length > 0 && ends.every(({ status }) => status === 'fulfilled');
}
/** Who left before the answer hears of it. What was written stays until it is saved. */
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
/** Whether somebody wanted what is asked for now. */
export const isWanted = () => !isBackgroundWork;
/** What `work` asks for at once covers nothing and tells of no failure: nobody wanted it. */
export function inBackground<T>(work: () => T): T {
  isBackgroundWork = true;
  try {
    return work();
  } finally {
    isBackgroundWork = false;
  }
}

/** The reply of a call, or nothing: then the person has been told why. */
export async function ask<T>(call: Promise<T>, wanted: AskOptions = {}): Promise<T | undefined> {
  const options = isBackgroundWork ? { quiet: true } : wanted;
  const isSave = saves(call);
  const { cover = isSave && !options.quiet } = options;
  if (cover) busy.calls++;
  if (isSave) {
    if (!progress.openCalls) progress.oneHadNoAnswer = false;
    progress.openCalls++;
  }
  let hasAnswered = false;
  const answer = call.finally(() => {
    hasAnswered = true;
  });
  const waits = onlyReads(call) ? opening : saving;
  try {
    const reply = await (cover ? waitIn(waits, answer) : answer);
    // The person did not wait for it.
    if (!hasAnswered) {
      if (!onlyReads(call)) void tellHowAbandonedSaveEnds(call);
      return undefined;
    }
    if (isSave) progress.oneWentWell = true;
    if (options.done) say(options.done, 'good');
    return reply;
  } catch (error) {
    if (isSave && !(error instanceof Refused)) progress.oneHadNoAnswer = true;
    explain(error, options);
    await options.failed?.();
    return undefined;
  } finally {
    if (cover) {
      busy.calls--;
      if (!busy.calls) noteViewChange();
    }
    if (isSave) progress.openCalls--;
  }
}

/** With these codes the server can give its reason. */
const codesWithReason: readonly number[] = [commonCodes.notAllowed, commonCodes.withReason];
export const refusalInWords = ({ code, message: reason }: Refused) =>
  reason && codesWithReason.includes(code) ? reason : message(code);
/** Without a connection the shell's bar has said so; who cancelled or tapped twice needs no answer. */
const isAlreadyTold = ({ reason }: CallError) => ['offline', 'cancelled', 'repeated'].includes(reason);
function explain(error: unknown, { quiet, codes }: AskOptions) {
  if (error instanceof Refused) {
    const handle = codes?.[error.code];
    if (handle) handle(error.reply);
    else if (!quiet) say(refusalInWords(error));
  } else if (!(error instanceof CallError)) {
    console.error(error);
    if (!quiet) say(texts.serverFailed);
  } else if (!quiet && !isAlreadyTold(error)) say(inWords(error));
}

/** A call that nobody waits for: no progress bar runs, and nothing is said about a failure. */
export const quietly = <Args, T>(method: (args: Args, options: CallOptions) => Promise<T>, args: Args) =>
  ask(method(args, { silent: true }), { quiet: true });

const newestCalls = new Map<string, AbortController>();
/** For searches: a newer call of the same name cancels the one before. */
export function askNewest<T>(name: string, call: (options: CallOptions) => Promise<T>): Promise<T | undefined> {
  newestCalls.get(name)?.abort();
  const control = new AbortController();
  newestCalls.set(name, control);
  return ask(call({ signal: control.signal }));
}
