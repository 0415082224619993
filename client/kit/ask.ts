/** One call from a screen: what the person sees meanwhile and afterwards. */
import { html } from 'lit-html';
import { onlyReads, Refused, saves, withOptions } from '../remote/client.ts';
import { CallError, type CallOptions, inWords } from '../remote/remote.ts';
import { drawn, mount, store, wait } from './draw.ts';
import { message, say, texts } from './messages.ts';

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

const busy = store({ calls: 0 });
/** The transparent cover of the page. Keys press no button below it. */
export function mountCover(place: HTMLElement) {
  mount(place, () => (busy.calls ? html`<div class="busy" role="status" aria-label="Please wait"></div>` : undefined));
  const hold = (event: KeyboardEvent) => {
    const presses = ['Enter', ' '].includes(event.key) && (event.target as Element).closest('button, summary, a');
    if (busy.calls && presses) event.preventDefault();
  };
  window.addEventListener('keydown', hold, { capture: true });
}

/** Whatever is being opened under the cover, as it can be given up. */
const opening = new Set<() => void>();
/** A press on back while something opens is meant for that. Answers false when nothing does. */
export function giveUp() {
  const found = [...opening];
  for (const stop of found) stop();
  return found.length > 0;
}
const orGivenUp = async <T>(call: Promise<T>): Promise<T | undefined> => {
  let stop = () => {};
  const stopped = new Promise<undefined>(done => {
    stop = () => done(undefined);
  });
  opening.add(stop);
  try {
    return await Promise.race([call, stopped]);
  } finally {
    opening.delete(stop);
  }
};

const saving = new Set<Promise<unknown>>();
/** Saving takes until its screen has followed, which can be several calls. */
export async function whileSaving<T>(work: Promise<T>): Promise<T> {
  saving.add(work);
  try {
    return await work;
  } finally {
    saving.delete(work);
  }
}
/** For somebody who wants to leave: settles when all of that is over. */
export async function saved() {
  if (!saving.size) return;
  const answered = Promise.allSettled(saving).then(drawn);
  const isSlow = await Promise.race([answered.then(() => false), wait(patience).then(() => true)]);
  if (isSlow) say('Still saving. One moment ...', 'note');
  await answered;
}
const patience = 500;

/** The reply of a call, or nothing: then the person has been told why. */
export async function ask<T>(call: Promise<T>, options: AskOptions = {}): Promise<T | undefined> {
  const { cover = saves(call) && !options.quiet } = options;
  if (cover) busy.calls++;
  if (cover && !onlyReads(call)) saving.add(call);
  try {
    const reply = await (cover && onlyReads(call) ? orGivenUp(call) : call);
    if (options.done) say(options.done, 'good');
    return reply;
  } catch (error) {
    explain(error, options);
    await options.failed?.();
    return undefined;
  } finally {
    if (cover) busy.calls--;
    saving.delete(call);
  }
}

/** With these codes the server can give its reason. */
const ownWords = [1001, 2000];
export const refusalInWords = ({ code, message: own }: Refused) => (ownWords.includes(code) && own) || message(code);
function explain(error: unknown, { quiet, codes }: AskOptions) {
  if (error instanceof Refused) {
    const own = codes?.[error.code];
    if (own) own(error.reply);
    else if (!quiet) say(refusalInWords(error));
  } else if (!(error instanceof CallError)) {
    console.error(error);
    if (!quiet) say(texts.serverFailed);
  } else if (!quiet && !['offline', 'cancelled', 'repeated'].includes(error.reason))
    // Without a connection the shell's bar has said so; a second tap needs no answer.
    say(inWords(error));
}

/** Background work: no progress bar, and a failure says nothing. */
export const quietly = <T>(call: () => Promise<T>, options: CallOptions = {}) =>
  ask(withOptions({ silent: true, ...options }, call), { quiet: true });

const latest = new Map<string, AbortController>();
/** For searches: a newer call of the same name cancels the one before. */
export function newest<T>(name: string, call: () => Promise<T>): Promise<T | undefined> {
  latest.get(name)?.abort();
  const control = new AbortController();
  latest.set(name, control);
  return ask(withOptions({ signal: control.signal }, call));
}
