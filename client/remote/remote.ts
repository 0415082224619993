/**
 * Sends calls to the server, for every kind of page; `policy.ts` tells how the pages differ. Every call ends, with its
 * reply or with a `CallError` that says why there is none.
 */
import { textsThatTravel } from '../../contract/markup.ts';
import { accountNotOpen, type Effect } from '../../contract/service.ts';
import { callKey, decodeReply, encodeRequest, type Failure, marker, type WireCall } from '../../contract/wire.ts';
import { learnServerTime } from '../device/clock.ts';
import type { Policy } from './policy.ts';
import { forgetCall, keyFor, type Pending } from './unanswered.ts';

/**
 * Why a call ended without a reply.
 *
 * - "server": the server has answered with an error.
 * - "refused": the server accepts no calls from the address at which the app was opened.
 * - "broken": the server can be reached, but its answer was incomplete or no answer to a call.
 * - "repeated": the same call was made a moment before, as after a double tap.
 * - "cancelled": the caller has given up, the page was closed, or another account was opened since.
 */
export type Reason = 'refused' | 'offline' | 'timeout' | 'cancelled' | 'repeated' | 'broken' | 'server';
export class CallError extends Error {
  readonly reason: Reason;
  constructor(message: string, reason: Reason) {
    super(message);
    this.name = 'CallError';
    this.reason = reason;
  }
}
/** Thrown when the server has no open account for the caller. */
export class AccountNotOpen extends CallError {}
/** Makes a `CallError` of an error with which the server has answered. */
const answeredError = ({ name, message = '' }: Failure) =>
  name === accountNotOpen ? new AccountNotOpen(message, 'server') : new CallError(message, 'server');

/** The message that people see when a call has failed. */
export function inWords({ reason, message }: CallError) {
  if (reason === 'timeout') return 'The server did not answer in time. Please try again.';
  return reason === 'broken' ? 'The answer did not arrive. Please try again.' : message;
}

/** The functions of the shell that calls use, to show progress and a missing connection. */
export interface Surroundings {
  /** Shows the progress bar, at the top of the window or under the heading. */
  startOperation(atTop?: boolean): void;
  endOperation(): void;
  /** Whether the next call runs without the progress bar. */
  getIgnorePrg(): boolean;
  unsetIgnorePrg(): void;
  showNoInternet(): void;
  hideNoInternet(): void;
  /** Opens the page's account again when the server has closed it. Returns whether that worked. */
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
  /** The form's name for the record that it adds. The record is added once, even if its text changes before a retry. */
  entry?: string | undefined;
  /**
   * Called when the call is sent, to remember what the form holds at that moment. Returns a function that empties the
   * form after the save, even if the person has left the screen by then.
   */
  rememberSent?(): () => void;
}
/** The calls that one request sends. */
type Calls = readonly WireCall[];
interface RequestOptions extends Pick<CallOptions, 'keepalive' | 'account'> {
  /** By this key the server recognises a request that is sent again, and saves nothing twice. */
  key?: string | undefined;
}

const repeatMs = 2000;
const sessionCookie = 'DWRSESSIONID';
const digits = '1234567890abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ*$';
/** Writes a number as a short text. */
function base64(number: number) {
  let text = '';
  for (let rest = Math.floor(number); rest > 0; rest = Math.floor(rest / 64)) text += digits[rest % 64];
  return text;
}
/** The last part of a request's address: "noticeService.addNotice", or "Multiple.2" for two calls. */
const nameOf = (calls: Calls) =>
  calls.length > 1 ? `Multiple.${calls.length}` : `${calls[0]!.service}.${calls[0]!.method}`;
/** Names this page in its session. Each page that is opened has another one. */
const pageId = `${base64(Date.now())}-${base64(Math.random() * 1e16)}`;

export function createRemote(server: string, policy: Policy, surroundings: Surroundings, connection: Connection) {
  const texts = textsThatTravel(policy.markup);
  /** Stands for an argument or a reply that is undefined. Pages whose texts travel as markup expect an empty text. */
  const missing = policy.markup ? '' : null;
  let nextBatchId = 0;
  let openingSession: Promise<void> | undefined;
  /** The last writing call of each service, and when it was made. */
  const lastWrites = new Map<string, { json: string; time: number }>();

  const sessionId = () => document.cookie.match(`(?:^|; )${sessionCookie}=([^;]*)`)?.[1];

  /** Sends one request and decodes the reply. */
  async function post(path: string, calls: Calls, signal: AbortSignal, options: RequestOptions = {}) {
    const { keepalive = false, account, key } = options;
    const batchId = nextBatchId++;
    const session = sessionId();
    const body = encodeRequest(calls, {
      batchId,
      page: location.pathname + (account ? `?account=${account}` : location.search),
      windowName: window.name,
      scriptSessionId: session && `${session}/${pageId}`,
    });
    const response = await fetch(`${server}${path}/call/plaincall/${nameOf(calls)}.dwr`, {
      method: 'POST',
      headers: { 'Content-Type': 'text/plain', ...(key && { [callKey]: key }) },
      credentials: policy.credentials ? 'include' : 'omit',
      body,
      signal,
      // Browsers refuse such a request when its body is larger than 64 KB.
      keepalive: keepalive && body.length < 60_000,
    });
    learnServerTime(response.headers.get('Date'));
    // The app was opened at an address that the server refuses. The reply tells people which one to use.
    if (response.status === 403) throw new CallError(await response.text(), 'refused');
    if (response.status >= 400) throw new CallError(response.statusText || `Status ${response.status}`, 'broken');
    const type = response.headers.get('Content-Type') ?? '';
    if (type.startsWith('text/html')) throw new CallError('HTML reply from the server.', 'broken');
    if (!/text\/plain|javascript/.test(type)) throw new CallError(`Invalid content type: '${type}'`, 'broken');
    const text = await response.text();
    if (!text) throw new CallError('No data received from server', 'broken');
    if (!text.includes(marker)) throw new CallError('Invalid reply from server', 'broken');
    return decodeReply(text, batchId);
  }
  /** Posts a request. If the server has closed the account, opens it again and posts the request once more. */
  async function postOpened(path: string, calls: Calls, signal: AbortSignal, options: RequestOptions) {
    // `failed` is the error of the whole request. Each answer can also be an error, that of a single call.
    let { failed, answers } = await post(path, calls, signal, options);
    const errors = [failed, ...answers.map(answer => ('error' in answer ? answer.error : undefined))];
    const isClosed = errors.some(error => error?.name === accountNotOpen);
    if (isClosed && (await surroundings.reopen?.())) ({ failed, answers } = await post(path, calls, signal, options));
    if (failed) throw answeredError(failed);
    if (answers.length < calls.length) throw new CallError('Incomplete reply from server', 'broken');
    // The id of an answer is the index of its call.
    return answers.sort((a, b) => a.id - b.id);
  }

  /**
   * Fetches the session id, which a device needs before its first call. Calls that come meanwhile wait for it too. So the
   * request goes on when `signal` cancels the call that has started it.
   */
  function openSession(path: string, signal: AbortSignal) {
    const request = [{ service: '__System', method: 'generateId', args: [] }];
    openingSession ??= post(path, request, AbortSignal.timeout(policy.timeout))
      .then(({ answers: [answer] }) => {
        // biome-ignore lint/suspicious/noDocumentCookie: some web views have no `cookieStore`
        if (answer && 'result' in answer) document.cookie = `${sessionCookie}=${answer.result}; path=/`;
      })
      .finally(() => {
        openingSession = undefined;
      });
    const cancelled = new Promise<never>((_, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason));
    });
    return Promise.race([openingSession, cancelled]);
  }

  function startBar() {
    if (surroundings.getIgnorePrg()) return surroundings.unsetIgnorePrg();
    const isAtTop = policy.bar === 'page' && !document.querySelector('.heading');
    surroundings.startOperation(isAtTop);
  }

  /** Notes a writing call. Throws when the same call was made less than two seconds ago and has not failed. */
  function beginWrite(calls: Calls) {
    const { service } = calls[0]!;
    const lastWrite = lastWrites.get(service);
    const begun = { service, json: JSON.stringify(calls), time: performance.now() };
    // Screens show no message for this error: the first of the two calls tells how it has ended.
    if (lastWrite?.json === begun.json && begun.time < lastWrite.time + repeatMs)
      throw new CallError('Timeout', 'repeated');
    lastWrites.set(service, begun);
    return begun;
  }

  /** Makes a `CallError` of whatever was thrown while a call was sent. */
  async function callErrorFrom(thrown: unknown, abortReason: Reason | undefined) {
    if (abortReason) return new CallError('Timeout', abortReason);
    if (thrown instanceof CallError) return thrown;
    // The browser doesn't say why a request has failed, so the server is asked whether it can be reached.
    const isReachable = await connection.check();
    return new CallError('Incomplete reply from server', isReachable ? 'broken' : 'offline');
  }

  async function send(path: string, calls: Calls, options: CallOptions) {
    const { timeout = policy.timeout, signal, silent, keepalive, account, entry, effect = 'does' } = options;
    const showsBar = policy.bar !== 'none' && !silent;
    const abort = new AbortController();
    const abortBecause = (reason: Reason) => abort.abort(reason);
    const cancel = () => abortBecause('cancelled');
    const deadline = timeout ? setTimeout(abortBecause, timeout, 'timeout') : undefined;
    if (signal?.aborted) cancel();
    signal?.addEventListener('abort', cancel);
    if (!keepalive) window.addEventListener('pagehide', cancel);

    let begun: ReturnType<typeof beginWrite> | undefined;
    try {
      abort.signal.throwIfAborted();
      if (policy.tellsOffline && !connection.online && !(await connection.check()))
        throw new CallError('No internet connection.', 'offline');
      if (policy.refusesRepeats && effect !== 'reads') begun = beginWrite(calls);
      if (policy.tellsOffline) surroundings.hideNoInternet();
      if (showsBar) startBar();
      if (!sessionId()) await openSession(path, abort.signal);
      let pending: Pending | undefined;
      // A call with the effect "ensures" has no key, because it has to run each time, also when it is sent again.
      if (begun && effect !== 'ensures') {
        const callText = `${location.search} ${begun.json}`;
        pending = { callText, address: nameOf(calls), entry: effect === 'adds' ? entry : undefined };
      }
      const key = pending && keyFor(pending);
      const answers = await postOpened(path, calls, abort.signal, { keepalive, account, key });
      if (pending) forgetCall(pending);
      if (showsBar) surroundings.endOperation();
      return answers;
    } catch (thrown) {
      // After a failure the person may make the same call again at once.
      if (begun && lastWrites.get(begun.service) === begun) lastWrites.delete(begun.service);
      const error = await callErrorFrom(thrown, abort.signal.reason);
      if (showsBar) surroundings.endOperation();
      if (error.reason === 'offline' && policy.tellsOffline && !silent) surroundings.showNoInternet();
      throw error;
    } finally {
      clearTimeout(deadline);
      signal?.removeEventListener('abort', cancel);
      window.removeEventListener('pagehide', cancel);
    }
  }

  /** Sends several calls in one request. Returns a promise for each reply. */
  async function callAll(path: string, calls: Calls, options: CallOptions = {}) {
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
