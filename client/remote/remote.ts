/**
 * Sends calls to the server, for every kind of page; `policy.ts` tells how the pages differ. Every call ends, with its
 * reply or with a `CallError` that says why there is none.
 */
import { textsThatTravel } from '../../contract/markup.ts';
import { accountNotOpen, type Effect, lateCallCode } from '../../contract/service.ts';
import type { Answer, WireCall } from '../../contract/wire.ts';
import { answeredError, CallError, type Reason } from './call-error.ts';
import type { Policy } from './policy.ts';
import { createPost, nameOf, type PostedRequest, sessionId } from './post.ts';
import { createRepeatCheck, type Write } from './repeats.ts';
import { forgetCall, keyFor, type Pending } from './unanswered.ts';

/** The functions of the shell that calls use, to show progress and a missing connection. */
export interface Surroundings {
  /** Shows the progress bar, at the top of the window or under the heading. */
  startOperation(atTop?: boolean): void;
  /** Does nothing if no progress bar is shown. */
  endOperation(): void;
  /** Whether the next call runs without the progress bar. */
  getIgnorePrg(): boolean;
  unsetIgnorePrg(): void;
  showNoInternet(): void;
  hideNoInternet(): void;
  /** Opens the page's account again when the server has closed it or opened another one. Returns whether that worked. */
  reopen?(): Promise<boolean> | undefined;
}
/** Tells whether the server can be reached. `check` asks the server. */
export interface Connection {
  readonly online: boolean;
  check(): Promise<boolean>;
}
export interface CallOptions {
  /** Milliseconds after which the call has failed, in place of the time that the page's policy gives. */
  timeout?: number;
  /**
   * The caller makes the call again after a failure. So a request that gets lost on a bad line fails soon, to make room
   * for the next one.
   */
  isRetried?: boolean;
  signal?: AbortSignal;
  /** For background work: the call shows no progress bar and doesn't tell when there is no connection. */
  silent?: boolean;
  /** The browser finishes the request even if the page is closed. */
  keepalive?: boolean;
  /** The id of the account that the call is for, when it is not the page's own. */
  account?: string;
  /**
   * What this call does, for a method that can do several things, such as add and delete. For other methods, the method
   * table says it.
   */
  effect?: Effect;
  /**
   * The form's name for the record that it adds. The record is added once, even if its text changes before a retry. Calls
   * that add nothing ignore this name.
   */
  entry?: string | undefined;
  /**
   * Called when the call is sent, to remember what the form holds at that moment. Returns a function that empties the
   * form after the save, even if the person has left the screen by then.
   */
  rememberSent?(): () => void;
}

/** Milliseconds after which a request counts as lost when the server has not begun to answer. */
const lostAfterMs = 20_000;
/**
 * The names of calls that the server has last not answered within this time. The line or the server may only be slow, so
 * the next request has the usual time.
 */
const slowCalls = new Set<string>();

/**
 * A signal that aborts a call when its time is over, when its request is lost, when the caller gives up, and when the page
 * is closed. Its reason is the `Reason` why the call has failed. `noteAnswer` has to be called when the server begins to
 * answer, and `release` at the end of the call.
 */
function abortSignalFor(
  name: string,
  usualTimeout: number,
  { timeout = usualTimeout, isRetried, signal, keepalive }: CallOptions,
) {
  const abort = new AbortController();
  const abortBecause = (reason: Reason) => abort.abort(reason);
  const cancel = () => abortBecause('cancelled');
  const deadline = timeout ? setTimeout(abortBecause, timeout, 'timeout') : undefined;
  let lossTimer = isRetried ? setTimeout(noteSilence, lostAfterMs) : undefined;
  function noteSilence() {
    lossTimer = undefined;
    if (!slowCalls.has(name)) abortBecause('timeout');
    slowCalls.add(name);
  }
  function noteAnswer() {
    if (lossTimer) slowCalls.delete(name);
    clearTimeout(lossTimer);
  }
  if (signal?.aborted) cancel();
  signal?.addEventListener('abort', cancel);
  if (!keepalive) window.addEventListener('pagehide', cancel);
  const release = () => {
    clearTimeout(deadline);
    clearTimeout(lossTimer);
    signal?.removeEventListener('abort', cancel);
    window.removeEventListener('pagehide', cancel);
  };
  return { signal: abort.signal, noteAnswer, release };
}

/** What identifies a writing call, so that it gets the same key when it is sent again. */
function pendingCall({ json }: Write, calls: readonly WireCall[], { effect, entry }: CallOptions): Pending | undefined {
  // A call with the effect "ensures" gets no key, because it has to run each time, also when it is sent again.
  if (effect === 'ensures') return undefined;
  return {
    // Some pages have the account in their address. The same call for another account gets another key.
    callText: `${location.search} ${json}`,
    address: nameOf(calls),
    entry: effect === 'adds' ? entry : undefined,
  };
}

type RequestOfPage = PostedRequest & Pick<CallOptions, 'silent'>;
/** Whether the server has ignored the call, because another account was opened since. */
const isLate = (answer: Answer) =>
  'result' in answer && (answer.result as { errorCode?: unknown } | null)?.errorCode === lateCallCode;

export function createRemote(server: string, policy: Policy, surroundings: Surroundings, connection: Connection) {
  const texts = textsThatTravel(policy.escapesHtml);
  /** Stands for an argument or a reply that is undefined. Pages whose texts travel as escaped HTML expect an empty text. */
  const missing = policy.escapesHtml ? '' : null;
  const { post, openSession } = createPost(server, policy);
  const repeatCheck = createRepeatCheck();

  /**
   * Posts a request. If the server has closed the account, opens it again and posts the request once more. So it does for
   * somebody who comes back from a window with another account, and taps before this one is open again.
   */
  async function postOpened(request: RequestOfPage) {
    // `failed` is the error of the whole request. Each answer can also be an error, that of a single call.
    let { failed, answers } = await post(request);
    const errors = [failed, ...answers.map(answer => ('error' in answer ? answer.error : undefined))];
    const isClosed = errors.some(error => error?.name === accountNotOpen);
    const isTapIgnored = !request.silent && answers.some(isLate);
    if ((isClosed || isTapIgnored) && (await surroundings.reopen?.())) ({ failed, answers } = await post(request));
    if (failed) throw answeredError(failed);
    if (answers.length < request.calls.length) throw new CallError('Incomplete reply from server', 'broken');
    // The id of an answer is the index of its call.
    return answers.sort((a, b) => a.id - b.id);
  }

  /** Gives a writing call its key, which stays the same when the call has to be sent again after a lost reply. */
  async function postWithKey(request: RequestOfPage, pending: Pending | undefined) {
    if (!pending) return postOpened(request);
    const answers = await postOpened({ ...request, key: keyFor(pending) });
    forgetCall(pending);
    return answers;
  }

  function startBar() {
    if (surroundings.getIgnorePrg()) return surroundings.unsetIgnorePrg();
    const isAtTop = policy.bar === 'page' && !document.querySelector('.heading');
    surroundings.startOperation(isAtTop);
  }

  /** Makes a `CallError` of whatever was thrown while a call was sent. */
  async function callErrorFrom(thrown: unknown, abortReason: Reason | undefined) {
    // Nobody reads this message: `inWords` has its own for a timeout, and people are not told of cancelled calls.
    if (abortReason) return new CallError('Timeout', abortReason);
    if (thrown instanceof CallError) return thrown;
    // The browser doesn't say why a request has failed, so the server is asked whether it can be reached.
    const isReachable = await connection.check();
    return new CallError('Incomplete reply from server', isReachable ? 'broken' : 'offline');
  }

  async function send(path: string, calls: readonly WireCall[], options: CallOptions) {
    const { silent, keepalive, account, effect } = options;
    const showsBar = policy.bar !== 'none' && !silent;
    const { signal, noteAnswer, release } = abortSignalFor(nameOf(calls), policy.timeout, options);
    let write: Write | undefined;
    try {
      signal.throwIfAborted();
      if (policy.tellsOffline && !connection.online && !(await connection.check()))
        throw new CallError('No internet connection.', 'offline');
      // Throws if the same call was made just before.
      if (policy.refusesRepeats && effect !== 'reads') write = repeatCheck.begin(calls);
      if (policy.tellsOffline) surroundings.hideNoInternet();
      if (showsBar) startBar();
      if (!sessionId()) await openSession(path, signal);
      const pending = write && pendingCall(write, calls, options);
      const answers = await postWithKey(
        { path, calls, signal, keepalive, account, silent, onAnswer: noteAnswer },
        pending,
      );
      if (showsBar) surroundings.endOperation();
      return answers;
    } catch (thrown) {
      // A failed call may be made again at once.
      if (write) repeatCheck.forget(write);
      const error = await callErrorFrom(thrown, signal.reason);
      if (showsBar) surroundings.endOperation();
      if (error.reason === 'offline' && policy.tellsOffline && !silent) surroundings.showNoInternet();
      throw error;
    } finally {
      release();
    }
  }

  /** Sends several calls in one request. Returns a promise for each reply. */
  async function callAll(path: string, calls: readonly WireCall[], options: CallOptions = {}) {
    const encodedCalls = calls.map(call => ({ ...call, args: call.args.map(arg => texts.write(arg ?? missing)) }));
    const answers = await send(path, encodedCalls, options);
    return answers.map(async answer => {
      if ('error' in answer) throw answeredError(answer.error);
      return texts.read(answer.result ?? missing);
    });
  }
  return {
    callAll,
    /** Calls one method. `args` has the order that the server expects. */
    async call(path: string, service: string, method: string, args: readonly unknown[], options?: CallOptions) {
      const [reply] = await callAll(path, [{ service, method, args }], options);
      return reply;
    },
  };
}
export type Remote = ReturnType<typeof createRemote>;
