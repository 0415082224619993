/** One process, one port. */
import { isIPv6 } from 'node:net';
import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';
import cookies from '@fastify/cookie';
import files from '@fastify/static';
import fastify, { type FastifyReply, type FastifyRequest } from 'fastify';
import { notOpen } from '../contract/service.ts';
import { callKey, encodeReply, tooMuch } from '../contract/wire.ts';
import { fillDemo } from './demo/demo.ts';
import { openAccount } from './domain/accounts.ts';
import { now, setClock, wireTime } from './domain/clock.ts';
import { readOutbox } from './domain/outbox.ts';
import { openStream } from './domain/push.ts';
import { randomKey } from './domain/secrets.ts';
import { endSession, sessionLife, sessionOf, startSession } from './domain/signin.ts';
import { log } from './log.ts';
import { outboxPage } from './outbox-page.ts';
import { servePayments } from './payment-page.ts';
import { servePhotos } from './photos.ts';
import { answerRequest } from './remoting.ts';
import './services/index.ts';
import { settings } from './settings.ts';
import { isDiskFull, store } from './store/store.ts';
import { serveFiles } from './uploads.ts';
import { serveWeb } from './web.ts';
import { serveWebsites } from './website/serve.ts';

const megabyte = 1024 * 1024;
/** Bytes that are read of somebody who has not signed in. */
const strangerLimit = 100_000;
const sessionCookie = 'ovSession';
/** Read by the pages too: uploads carry it as a field. */
const loginCookie = 'ovUserLoginKey';

/** Tells a device from others before anybody has signed in there. */
const deviceCookie = 'ovDevice';
const ownCookie = ({ protocol }: FastifyRequest) =>
  ({
    path: '/',
    httpOnly: true,
    sameSite: 'lax',
    secure: protocol === 'https',
    maxAge: sessionLife / 1000,
  }) as const;

/** Whoever has one IPv6 address has millions: the network counts. */
const networkOf = (address: string) =>
  isIPv6(address) && !address.startsWith('::') ? address.split(':').slice(0, 3).join(':') : address;

/** Shorter replies fit into one or two packets as they are. */
const worthPacking = 2000;
/** The quickest level: the next ones save a few bytes in a hundred. Long replies leave the process free meanwhile. */
const pack = (text: string) =>
  text.length < 100_000 ? gzipSync(text, { level: 1 }) : promisify<string, object, Buffer>(gzip)(text, { level: 1 });

export async function startServer() {
  store.open(settings.data);
  if (settings.demo) await fillDemo();

  const server = fastify({
    bodyLimit: 4 * megabyte,
    trustProxy: settings.proxies,
    forceCloseConnections: true,
    routerOptions: { maxParamLength: 500 },
  });
  await server.register(cookies);

  const own = () => (server.server.address() as { port: number } | null)?.port;
  const knownOrigin = (origin: string) =>
    settings.origins.includes(origin) || ['localhost', '127.0.0.1'].some(host => origin === `http://${host}:${own()}`);
  server.addHook('onRequest', async (request, reply) => {
    const { origin } = request.headers;
    if (!origin) return;
    if (!knownOrigin(origin)) {
      log('refused', { origin });
      return reply.code(403).type('text/plain').send('This address may not call the server.');
    }
    reply.headers({
      'Access-Control-Allow-Origin': origin,
      'Access-Control-Allow-Credentials': 'true',
      Vary: 'Origin',
    });
    // Browsers ask before a page of another host may name its call.
    if (request.method === 'OPTIONS')
      return reply
        .headers({ 'Access-Control-Allow-Headers': `Content-Type, ${callKey}`, 'Access-Control-Max-Age': '86400' })
        .code(204)
        .send();
  });

  const signIn = (reply: FastifyReply) => (phone: string, byOtp: boolean) => {
    // A device has one session: the one before ends here.
    const before = sessionOf(reply.request.cookies[sessionCookie]);
    if (before) endSession(before);
    reply.setCookie(sessionCookie, startSession(phone, byOtp), ownCookie(reply.request));
  };

  await server.register(async calls => {
    calls.removeAllContentTypeParsers();
    calls.addContentTypeParser('*', { parseAs: 'string' }, (_, body, done) => done(null, body));
    calls.addHook('onRequest', async request => {
      if (Number(request.headers['content-length']) <= strangerLimit) return;
      if (!sessionOf(request.cookies[sessionCookie]))
        throw Object.assign(new Error('Not signed in.'), { statusCode: 401 });
    });
    // Too much, or cut off: also told in the format that callers read.
    calls.setErrorHandler((error: { statusCode?: number; message: string }, _, reply) => {
      log('refused', { where: 'request', error: error.message });
      const failed =
        error.statusCode === 401
          ? { name: notOpen, message: 'Please open your account again.' }
          : {
              message: error.statusCode === 413 ? tooMuch : 'The call could not be read.',
            };
      return reply.type('text/plain').send(encodeReply({ batchId: 0, answers: [], failed }));
    });
    calls.post<{ Params: { context: string; name: string } }>(
      '/:context/dwr/call/plaincall/:name',
      async (request, reply) => {
        const { [sessionCookie]: session, [loginCookie]: login } = request.cookies;
        let { [deviceCookie]: device } = request.cookies;
        // Named only now: replies of calls that go out side by side would name it differently.
        if (!device && request.params.name.startsWith('appLoginService.sendOtp')) {
          device = randomKey();
          reply.setCookie(deviceCookie, device, ownCookie(request));
        }
        const key = request.headers[callKey];
        const text = await answerRequest(
          String(request.body ?? ''),
          request.params.context,
          {
            session,
            login,
            device,
            address: networkOf(request.ip),
            key: typeof key === 'string' ? key.slice(0, 64) : undefined,
          },
          signIn(reply),
        );
        reply.type('text/plain; charset=utf-8').header('Cache-Control', 'no-store');
        if (text.length < worthPacking || !/\bgzip\b/.test(request.headers['accept-encoding'] ?? ''))
          return reply.send(text);
        return reply.header('Content-Encoding', 'gzip').send(await pack(text));
      },
    );
  });

  interface LoginAddress {
    Params: { context: string; role: string; id: string; again: string; key: string };
  }
  server.get<LoginAddress>('/:context/admin/:role/:id/:again/:key', async (request, reply) => {
    const { context, role, id, key } = request.params;
    const type = { School: 'S', Coaching: 'C' }[context];
    const session = sessionOf(request.cookies[sessionCookie]);
    const opened = type && session && openAccount(session, { type, role, id, key });
    if (!opened) {
      log('refused', { where: 'login' });
      return reply.code(403).type('text/plain').send('This account can not be opened. Please refresh your accounts.');
    }
    return reply
      .setCookie(loginCookie, opened, { path: '/', sameSite: 'lax', maxAge: sessionLife / 1000 })
      .header('Cache-Control', 'no-store')
      .type('text/plain')
      .send('ok');
  });

  server.get<{ Querystring: { topics?: string | string[] } }>('/push', (request, reply) => {
    const session = sessionOf(request.cookies[sessionCookie]);
    // "No content" tells the device not to ask again.
    if (!session) return reply.code(204).send();
    openStream(session, [request.query.topics ?? []].flat().join(',').split(','), reply);
  });

  /** Asked by devices that want to know whether the server can be reached. */
  server.get('/ping', (_, reply) => reply.code(204).header('Cache-Control', 'no-store').send());

  server.post('/logout', async (request, reply) => {
    const session = sessionOf(request.cookies[sessionCookie]);
    if (session) endSession(session);
    return reply.clearCookie(sessionCookie, { path: '/' }).clearCookie(loginCookie, { path: '/' }).code(204).send();
  });

  await server.register(files => serveFiles(files, { session: sessionCookie, login: loginCookie }));
  await server.register(photos => servePhotos(photos, { session: sessionCookie, login: loginCookie }));

  if (settings.demo) {
    await server.register(servePayments);
    demoRoutes();
  }

  /** The outbox and the clock of the demo: for this machine only, also when a page of another name points here. */
  function demoRoutes() {
    const here = (request: FastifyRequest) =>
      /^(127\.|::1$|::ffff:127\.)/.test(request.ip) &&
      /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/.test(request.headers.host ?? '');
    server.get('/outbox.json', async (request, reply) => (here(request) ? readOutbox() : reply.code(404).send()));
    server.get('/outbox', async (request, reply) =>
      here(request) ? reply.type('text/html').send(outboxPage(readOutbox())) : reply.code(404).send(),
    );
    server.post<{ Querystring: { now?: string } }>('/clock', async (request, reply) => {
      if (!here(request)) return reply.code(404).send();
      const time = request.query.now ? Date.parse(request.query.now) : Date.now();
      if (Number.isNaN(time)) return reply.code(400).send('This is no time.');
      setClock(time);
      return { now: wireTime(now()) };
    });
  }

  // An archive says its length, so that the device can show how much has come.
  await server.register(files, { root: settings.archives, prefix: '/server/', cacheControl: false, index: false });
  await server.register(files, { root: settings.pages, prefix: '/', decorateReply: false, maxAge: 0 });
  await server.register(serveWeb);
  await server.register(serveWebsites);
  // Inside the device's folder the device answers. A forced reload passes it by: then the start page leads back.
  server.get('/device/*', (_, reply) => reply.sendFile('index.html', settings.pages));

  await server.listen({ port: settings.port, host: settings.host });
  console.log(`Orvellium is ready at http://localhost:${own()}/`);
  return server;
}

for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, () => {
    store.close();
    process.exit(0);
  });
await startServer().catch(error => {
  if (error.code === 'EADDRINUSE')
    console.error(`The port ${settings.port} is taken. Name another one: PORT=8081 npm start`);
  else if (isDiskFull(error)) console.error(`The disk is full. This version needs some room in ${settings.data}.`);
  else console.error(error);
  process.exit(1);
});
