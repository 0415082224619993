/** Posts requests to the server, and checks that what comes back is a reply. */
import { callKey, decodeReply, encodeRequest, marker, type WireCall } from '../../contract/wire.ts';
import { learnServerTime } from '../device/clock.ts';
import { CallError } from './call-error.ts';
import type { Policy } from './policy.ts';

export interface PostedRequest {
  /** The path of the called services, "/Login/dwr". */
  path: string;
  /** The calls that the request sends together. */
  calls: readonly WireCall[];
  signal: AbortSignal;
  /** The browser finishes the request even if the page is closed. */
  keepalive?: boolean | undefined;
  /** The id of the account that the calls are for, when it is not the page's own. */
  account?: string | undefined;
  /** By this key the server recognises a request that is sent again, and saves nothing twice. */
  key?: string | undefined;
  /** Called when the server begins to answer. */
  onAnswer?(): void;
}

const sessionCookie = 'DWRSESSIONID';
export const sessionId = () => document.cookie.match(`(?:^|; )${sessionCookie}=([^;]*)`)?.[1];

const digits = '1234567890abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ*$';
/** Writes a number as a short text. */
function base64(number: number) {
  let text = '';
  for (let rest = Math.floor(number); rest > 0; rest = Math.floor(rest / 64)) text += digits[rest % 64];
  return text;
}
/** Names this page in its session. Each page that is opened has another one. */
const pageId = `${base64(Date.now())}-${base64(Math.random() * 1e16)}`;

/** The last part of a request's address: "noticeService.addNotice", or "Multiple.2" for two calls. */
export const nameOf = (calls: readonly WireCall[]) =>
  calls.length > 1 ? `Multiple.${calls.length}` : `${calls[0]!.service}.${calls[0]!.method}`;

/** Returns the text of a reply. Throws when the response is no reply to a call, or when it has not arrived whole. */
async function readReply(response: Response) {
  // The app was opened at an address that the server refuses. The reply tells people which one to use.
  if (response.status === 403) throw new CallError(await response.text(), 'refused');
  if (response.status >= 400) throw new CallError(response.statusText || `Status ${response.status}`, 'broken');
  const type = response.headers.get('Content-Type') ?? '';
  if (type.startsWith('text/html')) throw new CallError('HTML reply from the server.', 'broken');
  if (!/text\/plain|javascript/.test(type)) throw new CallError(`Invalid content type: '${type}'`, 'broken');
  const text = await response.text();
  if (!text) throw new CallError('No data received from server', 'broken');
  if (!text.includes(marker)) throw new CallError('Invalid reply from server', 'broken');
  return text;
}

export function createPost(server: string, policy: Policy) {
  let nextBatchId = 0;
  let openingSession: Promise<void> | undefined;

  /** Sends a request and decodes the reply. */
  async function post({ path, calls, signal, keepalive = false, account, key, onAnswer }: PostedRequest) {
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
    onAnswer?.();
    learnServerTime(response.headers.get('Date'));
    return decodeReply(await readReply(response), batchId);
  }

  async function fetchSessionId(path: string) {
    const calls = [{ service: '__System', method: 'generateId', args: [] }];
    const { answers } = await post({ path, calls, signal: AbortSignal.timeout(policy.timeout) });
    const [answer] = answers;
    // biome-ignore lint/suspicious/noDocumentCookie: some web views have no `cookieStore`
    if (answer && 'result' in answer) document.cookie = `${sessionCookie}=${answer.result}; path=/`;
  }
  /**
   * Fetches the session id, which a device needs before its first call. Calls that come meanwhile wait for it too. So the
   * request goes on when `signal` cancels the call that has started it.
   */
  function openSession(path: string, signal: AbortSignal) {
    openingSession ??= fetchSessionId(path).finally(() => {
      openingSession = undefined;
    });
    const cancelled = new Promise<never>((_, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason));
    });
    return Promise.race([openingSession, cancelled]);
  }
  return { post, openSession };
}
