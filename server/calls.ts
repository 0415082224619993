/** Where calls come in: the app's, and those of the portal, which has a session of its own in the same browser. */
import { isIPv6 } from 'node:net';
import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';
import type { CookieSerializeOptions } from '@fastify/cookie';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { notOpen } from '../contract/service.ts';
import { callKey, encodeReply, tooMuch, tooMuchAsked } from '../contract/wire.ts';
import { type CookieNames, cookieReaders } from './cookies.ts';
import { hold, mayHold, maySend, waitForTurn } from './domain/budget.ts';
import { now } from './domain/clock.ts';
import { randomKey } from './domain/secrets.ts';
import { endSession, sessionLife, startSession } from './domain/signin.ts';
import { log } from './log.ts';
import { answerRequest, serverFailed } from './remoting.ts';
import { settings } from './settings.ts';

const textsOfStatus: Record<number, string> = { 413: tooMuch, 429: tooMuchAsked };
/** The address of a call: the part of the platform that answers it, and "service.method". */
interface CallAddress {
  context: string;
  name: string;
}
/** Why a request ended before its calls were read. */
function failureOf({ statusCode = 500 }: { statusCode?: number }) {
  if (statusCode === 401) return { name: notOpen, message: 'Please open your account again.' };
  return { message: textsOfStatus[statusCode] ?? (statusCode < 500 ? 'The call could not be read.' : serverFailed) };
}
/** So many bytes are read of somebody who has not signed in. */
const strangerLimit = 100_000;
/** Names a device before anybody has signed in there. */
const deviceCookie = 'ovDevice';
export const cookieOptions = ({ protocol }: FastifyRequest) =>
  ({
    path: '/',
    domain: settings.domain,
    httpOnly: true,
    sameSite: 'lax',
    secure: protocol === 'https',
    maxAge: sessionLife / 1000,
  }) as const;

/** Whoever has one IPv6 address has millions: all those of a network count as one. */
const networkOf = (address: string) =>
  isIPv6(address) && !address.startsWith('::') ? address.split(':').slice(0, 3).join(':') : address;

/** Shorter replies fit into one or two packets as they are. */
const shortestPacked = 2000;
/** Packing a longer text would keep the process from other calls: another thread does it. */
const longestPackedAtOnce = 100_000;
/** The quickest level: the next ones save a few bytes in a hundred. */
const pack = (text: string) =>
  text.length < longestPackedAtOnce
    ? gzipSync(text, { level: 1 })
    : promisify<string, object, Buffer>(gzip)(text, { level: 1 });
async function sendPacked(reply: FastifyReply, text: string) {
  const takesPacked = /\bgzip\b/.test(reply.request.headers['accept-encoding'] ?? '');
  if (text.length < shortestPacked || !takesPacked) return reply.send(text);
  return reply.header('Content-Encoding', 'gzip').send(await pack(text));
}

/** Somebody who asks for more than one person may, or sends more, is refused before the calls are read. */
function refuseTooMuch(who: string, length: number, isSignedIn: boolean) {
  if (!mayHold('replies', who)) throw Object.assign(new Error(tooMuchAsked), { statusCode: 429 });
  if (isSignedIn && !maySend(who, length)) throw Object.assign(new Error('Sent too much.'), { statusCode: 413 });
}

/** `keeps` says how the browser keeps the server's cookies where that differs from the app's. */
export async function serveCalls(calls: FastifyInstance, cookies: CookieNames, keeps: CookieSerializeOptions = {}) {
  const { keysIn, sessionIn } = cookieReaders(cookies);
  const keptBy = (request: FastifyRequest) => ({ ...cookieOptions(request), ...keeps });
  const signIn = (reply: FastifyReply) => (phone: string, byOtp: boolean) => {
    // A device has one session: whoever was signed in there before is signed out.
    const before = sessionIn(reply.request);
    if (before) endSession(before);
    const key = startSession(phone, byOtp);
    reply.setCookie(cookies.session, key, keptBy(reply.request));
    return key;
  };
  /**
   * The name of the device that sent a call. It gets one when it asks for a one-time password, and not before: the replies of
   * calls that go out side by side would each give it another.
   */
  function deviceOf(request: FastifyRequest<{ Params: CallAddress }>, reply: FastifyReply) {
    const known = request.cookies[deviceCookie];
    if (known || !/^(appLoginService\.sendOtp|dwrLoginService\.resetPwd)\b/.test(request.params.name)) return known;
    const device = randomKey();
    reply.setCookie(deviceCookie, device, keptBy(request));
    return device;
  }

  calls.removeAllContentTypeParsers();
  calls.addContentTypeParser('*', { parseAs: 'string' }, (_, body, done) => done(null, body));
  calls.addHook('onRequest', async request => {
    if (Number(request.headers['content-length']) <= strangerLimit) return;
    if (!sessionIn(request)) throw Object.assign(new Error('Not signed in.'), { statusCode: 401 });
  });
  // Also a request that is too large, or cut off, is answered in the format that callers read.
  calls.setErrorHandler((error: { statusCode?: number; message: string }, _, reply) => {
    log('refused', { where: 'request', error: error.message });
    return reply.type('text/plain').send(encodeReply({ batchId: 0, answers: [], failed: failureOf(error) }));
  });
  calls.post<{ Params: CallAddress }>('/:context/dwr/call/plaincall/:name', async (request, reply) => {
    const keys = keysIn(request);
    const device = deviceOf(request, reply);
    const body = String(request.body ?? '');
    const address = networkOf(request.ip);
    const session = sessionIn(request);
    const who = session?.phone ?? address;
    refuseTooMuch(who, body.length, !!session);
    const sentKey = request.headers[callKey];
    const key = typeof sentKey === 'string' ? sentKey.slice(0, 64) : undefined;
    await waitForTurn(who);
    const sender = { ...keys, device, address, key };
    const text = await answerRequest(body, request.params.context, sender, signIn(reply));
    reply.raw.on('close', hold('replies', who, text.length));
    reply
      .type('text/plain; charset=utf-8')
      .headers({ 'Cache-Control': 'no-store', Date: new Date(now()).toUTCString() });
    return sendPacked(reply, text);
  });
}
