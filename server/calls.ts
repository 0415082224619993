/** Receives the calls of the app and of the portal, which has a session of its own in the same browser. */
import { isIPv6 } from 'node:net';
import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';
import type { CookieSerializeOptions } from '@fastify/cookie';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { accountNotOpen } from '../contract/service.ts';
import { appLoginService } from '../contract/services/login.ts';
import { portalSignIn } from '../contract/services/portal.ts';
import { callKey, encodeReply, tooMuch, tooMuchAsked } from '../contract/wire.ts';
import { type CookieNames, cookieReaders } from './cookies.ts';
import { hold, mayHold, maySend, waitForTurn } from './domain/budget.ts';
import { now } from './domain/clock.ts';
import { randomKey } from './domain/secrets.ts';
import { endSession, sessionLife, startSession } from './domain/signin.ts';
import { log } from './log.ts';
import { answerRequest, serverFailed } from './remoting.ts';
import { settings } from './settings.ts';

/** What people read when a request is refused with one of these HTTP status codes. */
const messagesByStatus: Record<number, string> = { 413: tooMuch, 429: tooMuchAsked };
interface CallAddress {
  /** The part of the platform that answers the call, such as "Orvell". */
  context: string;
  /** The service and its method, such as "noticeService.addNotice.dwr". */
  name: string;
}
/** The error that the caller gets for a request that failed before its calls were read. */
function failureOf({ statusCode = 500 }: { statusCode?: number }) {
  if (statusCode === 401) return { name: accountNotOpen, message: 'Please open your account again.' };
  const otherMessage = statusCode < 500 ? 'The call could not be read.' : serverFailed;
  return { message: messagesByStatus[statusCode] ?? otherMessage };
}
/** The most bytes that a request may have when its sender has not signed in. */
const strangerLimit = 100_000;
/** The cookie with the name of the device, by which one-time passwords are limited. */
const deviceCookie = 'ovDevice';
/** Whether a call in the app or the portal asks for a one-time password. `name` is that in its address. */
const asksForPassword = (name: string) =>
  name.startsWith(`${appLoginService.name}.${appLoginService.methods.sendOtp.wire}.`) ||
  name.startsWith(`${portalSignIn.name}.${portalSignIn.methods.sendPassword.wire}.`);
export const cookieOptions = ({ protocol }: FastifyRequest) =>
  ({
    path: '/',
    domain: settings.domain,
    httpOnly: true,
    sameSite: 'lax',
    secure: protocol === 'https',
    maxAge: sessionLife / 1000,
  }) as const;

/**
 * Limits count a whole IPv6 network as one address, because one person can have millions of IPv6 addresses:
 * "2001:db8:7:1::5" counts as "2001:db8:7". Those that begin with "::" stand for this machine or an IPv4 address.
 */
const networkOf = (address: string) =>
  isIPv6(address) && !address.startsWith('::') ? address.split(':').slice(0, 3).join(':') : address;

/** Replies with fewer characters are sent uncompressed: they fit into one or two network packets anyway. */
const shortestCompressed = 2000;
/** Replies with more characters are compressed in another thread, so that other calls don't have to wait. */
const longestCompressedHere = 100_000;
/** Compresses at the fastest level, because the higher ones make a reply only a few percent smaller. */
const compress = (text: string) =>
  text.length < longestCompressedHere
    ? gzipSync(text, { level: 1 })
    : promisify<string, object, Buffer>(gzip)(text, { level: 1 });
async function sendCompressed(reply: FastifyReply, text: string) {
  const acceptsGzip = /\bgzip\b/.test(reply.request.headers['accept-encoding'] ?? '');
  if (text.length < shortestCompressed || !acceptsGzip) return reply.send(text);
  return reply.header('Content-Encoding', 'gzip').send(await compress(text));
}

/** Refuses a request when its sender still has too many replies on the way, or has sent too much in this hour. */
function refuseTooMuch(who: string, length: number, isSignedIn: boolean) {
  if (!mayHold('replies', who)) throw Object.assign(new Error(tooMuchAsked), { statusCode: 429 });
  if (isSignedIn && !maySend(who, length)) throw Object.assign(new Error('Sent too much.'), { statusCode: 413 });
}

/**
 * Answers calls. `calls` is a part of the server that has its own parsers and error handler. Cookies have the options
 * of the app's cookies, except for those in `changedOptions`.
 */
export async function serveCalls(
  calls: FastifyInstance,
  cookies: CookieNames,
  changedOptions: CookieSerializeOptions = {},
) {
  const { keysIn, sessionIn } = cookieReaders(cookies);
  const optionsFor = (request: FastifyRequest) => ({ ...cookieOptions(request), ...changedOptions });
  /** Signs somebody in on the device that gets this reply, and returns the key of the new session. */
  function signIn(reply: FastifyReply, phone: string, how: { byOtp: boolean }) {
    // A device has one session, so whoever was signed in there before is signed out.
    const sessionBefore = sessionIn(reply.request);
    if (sessionBefore) endSession(sessionBefore);
    const key = startSession(phone, how);
    reply.setCookie(cookies.session, key, optionsFor(reply.request));
    return key;
  }
  /**
   * The name of the device that has sent a call. A device gets its name when it asks for a one-time password, and not
   * with its first call: calls can run side by side, and each reply would set another name.
   */
  function deviceOf(request: FastifyRequest<{ Params: CallAddress }>, reply: FastifyReply) {
    const knownDevice = request.cookies[deviceCookie];
    if (knownDevice || !asksForPassword(request.params.name)) return knownDevice;
    const device = randomKey();
    reply.setCookie(deviceCookie, device, optionsFor(request));
    return device;
  }

  calls.removeAllContentTypeParsers();
  calls.addContentTypeParser('*', { parseAs: 'string' }, (_, body, done) => done(null, body));
  calls.addHook('onRequest', async request => {
    // A request that doesn't tell its length may be long, so its sender has to be signed in too.
    if (Number(request.headers['content-length']) <= strangerLimit) return;
    if (!sessionIn(request)) throw Object.assign(new Error('Not signed in.'), { statusCode: 401 });
  });
  // Callers can read only the wire's format, so a request that is too large or cut off is answered in it too.
  calls.setErrorHandler((error: { statusCode?: number; message: string }, _, reply) => {
    log('refused', { where: 'request', error: error.message });
    return reply.type('text/plain').send(encodeReply({ batchId: 0, answers: [], failed: failureOf(error) }));
  });
  calls.post<{ Params: CallAddress }>('/:context/dwr/call/plaincall/:name', async (request, reply) => {
    const device = deviceOf(request, reply);
    const body = String(request.body ?? '');
    const address = networkOf(request.ip);
    const session = sessionIn(request);
    // Limits count by phone number, and by network as long as nobody has signed in.
    const who = session?.phone ?? address;
    refuseTooMuch(who, body.length, !!session);
    // A phone that got no reply sends the request again with the same key.
    const sentKey = request.headers[callKey];
    const requestKey = typeof sentKey === 'string' ? sentKey.slice(0, 64) : undefined;
    await waitForTurn(who);
    const sender = { ...keysIn(request), device, address, requestKey };
    const text = await answerRequest(body, request.params.context, sender, (phone, how) => signIn(reply, phone, how));
    // The reply counts towards a limit on the server's memory until it has been sent.
    const release = hold('replies', who, text.length);
    reply.raw.on('close', release);
    // Phones learn the server's time from `Date`. It differs from the real time when a demo's clock was set.
    reply
      .type('text/plain; charset=utf-8')
      .headers({ 'Cache-Control': 'no-store', Date: new Date(now()).toUTCString() });
    return sendCompressed(reply, text);
  });
}
