/** Where calls come in: the app's, and those of the portal, which has a session of its own in the same browser. */
import { isIPv6 } from 'node:net';
import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';
import type { CookieSerializeOptions } from '@fastify/cookie';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { notOpen } from '../contract/service.ts';
import { callKey, encodeReply, tooMuch, tooMuchAsked } from '../contract/wire.ts';
import { hold, mayHold, maySend, waitForTurn } from './domain/budget.ts';
import { now } from './domain/clock.ts';
import { randomKey } from './domain/secrets.ts';
import { endSession, sessionLife, startSession } from './domain/signin.ts';
import { type Cookies, knownBy } from './known.ts';
import { log } from './log.ts';
import { answerRequest, serverFailed } from './remoting.ts';
import { settings } from './settings.ts';

const textsOfStatus: Record<number, string> = { 413: tooMuch, 429: tooMuchAsked };
/** Why a request ended before its calls were read. */
function failureOf({ statusCode = 500 }: { statusCode?: number }) {
  if (statusCode === 401) return { name: notOpen, message: 'Please open your account again.' };
  return { message: textsOfStatus[statusCode] ?? (statusCode < 500 ? 'The call could not be read.' : serverFailed) };
}
/** Bytes that are read of somebody who has not signed in. */
const strangerLimit = 100_000;
/** Tells a device from others before anybody has signed in there. */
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

/** Whoever has one IPv6 address has millions: the network counts. */
const networkOf = (address: string) =>
  isIPv6(address) && !address.startsWith('::') ? address.split(':').slice(0, 3).join(':') : address;

/** Shorter replies fit into one or two packets as they are. */
const shortestPacked = 2000;
/** The quickest level: the next ones save a few bytes in a hundred. Long replies leave the process free meanwhile. */
const pack = (text: string) =>
  text.length < 100_000 ? gzipSync(text, { level: 1 }) : promisify<string, object, Buffer>(gzip)(text, { level: 1 });

/** `keeps` says how the browser keeps the server's cookies where that differs from the app's. */
export async function serveCalls(calls: FastifyInstance, cookies: Cookies, keeps: CookieSerializeOptions = {}) {
  const { keysIn, sessionIn } = knownBy(cookies);
  const keptBy = (request: FastifyRequest) => ({ ...cookieOptions(request), ...keeps });
  const signIn = (reply: FastifyReply) => (phone: string, byOtp: boolean) => {
    // A device has one session: the one before ends here.
    const before = sessionIn(reply.request);
    if (before) endSession(before);
    const key = startSession(phone, byOtp);
    reply.setCookie(cookies.session, key, keptBy(reply.request));
    return key;
  };

  calls.removeAllContentTypeParsers();
  calls.addContentTypeParser('*', { parseAs: 'string' }, (_, body, done) => done(null, body));
  calls.addHook('onRequest', async request => {
    if (Number(request.headers['content-length']) <= strangerLimit) return;
    if (!sessionIn(request)) throw Object.assign(new Error('Not signed in.'), { statusCode: 401 });
  });
  // Too much, or cut off: also told in the format that callers read.
  calls.setErrorHandler((error: { statusCode?: number; message: string }, _, reply) => {
    log('refused', { where: 'request', error: error.message });
    return reply.type('text/plain').send(encodeReply({ batchId: 0, answers: [], failed: failureOf(error) }));
  });
  calls.post<{ Params: { context: string; name: string } }>(
    '/:context/dwr/call/plaincall/:name',
    async (request, reply) => {
      const keys = keysIn(request);
      let { [deviceCookie]: device } = request.cookies;
      // Named only now: replies of calls that go out side by side would name it differently.
      if (!device && /^(appLoginService\.sendOtp|dwrLoginService\.resetPwd)\b/.test(request.params.name)) {
        device = randomKey();
        reply.setCookie(deviceCookie, device, keptBy(request));
      }
      const body = String(request.body ?? '');
      const address = networkOf(request.ip);
      const session = sessionIn(request);
      const who = session?.phone ?? address;
      if (!mayHold('replies', who)) throw Object.assign(new Error(tooMuchAsked), { statusCode: 429 });
      if (session && !maySend(who, body.length)) throw Object.assign(new Error('Sent too much.'), { statusCode: 413 });
      const key = request.headers[callKey];
      await waitForTurn(who);
      const text = await answerRequest(
        body,
        request.params.context,
        {
          ...keys,
          device,
          address,
          key: typeof key === 'string' ? key.slice(0, 64) : undefined,
        },
        signIn(reply),
      );
      reply.raw.on('close', hold('replies', who, text.length));
      reply
        .type('text/plain; charset=utf-8')
        .headers({ 'Cache-Control': 'no-store', Date: new Date(now()).toUTCString() });
      if (text.length < shortestPacked || !/\bgzip\b/.test(request.headers['accept-encoding'] ?? ''))
        return reply.send(text);
      return reply.header('Content-Encoding', 'gzip').send(await pack(text));
    },
  );
}
