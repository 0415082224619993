/** One process, one port. */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import cookies from '@fastify/cookie';
import files from '@fastify/static';
import fastify, { type FastifyInstance } from 'fastify';
import { callKey } from '../contract/wire.ts';
import { serveAccounts } from './accounts.ts';
import { serveBank } from './bank.ts';
import { serveCalls } from './calls.ts';
import { serveConfirmation } from './confirm-page.ts';
import { setAside } from './demo/aside.ts';
import { fillDemo } from './demo/demo.ts';
import { serveDemo } from './demo/serve.ts';
import { remindOfEnquiries } from './domain/enquiries.ts';
import { openFiles, removeForgotten } from './domain/files.ts';
import { reapplyFilesAfterSessionChange } from './domain/institutes.ts';
import { mailFeed } from './domain/mailings.ts';
import { announceSessionChanges } from './domain/moves.ts';
import { deliver } from './domain/outbox.ts';
import { serveHealth } from './health.ts';
import { log } from './log.ts';
import { servePhotos } from './photos.ts';
import { servePortal } from './portal.ts';
import './services/index.ts';
import { faultsOf, settings } from './settings.ts';
import { lockFolder } from './store/lock.ts';
import { isDamaged, isDiskFull, isForbidden, OtherVersion, store } from './store/store.ts';
import { serveFiles } from './uploads.ts';
import { serveWeb } from './web.ts';
import { serveWebsites } from './website/serve.ts';

const megabyte = 1024 * 1024;
/** Pages read the cookie of the login, and send it with uploads as well. */
const appCookies = { session: 'ovSession', login: 'ovUserLoginKey' };

/** Why this server can't start, as whoever runs it reads it. */
class CannotStart extends Error {}

// What the server keeps is for its own user alone.
process.umask(0o077);

export async function startServer() {
  const faults = faultsOf(settings);
  if (faults.length)
    throw new CannotStart(
      [...faults, 'docs/running.md has all settings. ORVELLIUM_DEMO=yes shows the demo.'].join('\n'),
    );
  const server = fastify({
    bodyLimit: 4 * megabyte,
    trustProxy: settings.proxies,
    forceCloseConnections: true,
    routerOptions: { maxParamLength: 500 },
  });
  server.addHook('onError', async (request, _, error) => {
    if ((error.statusCode ?? 500) >= 500) log('failed', { where: request.routeOptions.url, error });
  });
  await server.register(cookies);

  // The port is taken before the data is touched. Requests that come meanwhile wait for the database.
  let letRequestsIn = () => {};
  const isReady = new Promise<void>(done => {
    letRequestsIn = done;
  });
  server.addHook('onRequest', async () => isReady);
  allowOrigins(server);

  await server.register(calls => serveCalls(calls, appCookies));
  await server.register(accounts => serveAccounts(accounts, appCookies));
  server.get('/deployment.json', async (_, reply) =>
    reply.header('Cache-Control', 'no-cache').send(settings.deployment),
  );

  /** Asked by devices that want to know whether the server can be reached. */
  server.get('/ping', (_, reply) => reply.code(204).header('Cache-Control', 'no-store').send());

  await server.register(files => serveFiles(files, appCookies));
  await server.register(photos => servePhotos(photos, appCookies));

  await server.register(serveHealth);
  await server.register(serveBank);
  await server.register(serveConfirmation);
  if (settings.demo) await server.register(serveDemo);

  // An archive says its length, so that the device can show how much has come.
  await server.register(files, { root: settings.archives, prefix: '/server/', cacheControl: false, index: false });
  await server.register(files, { root: settings.pages, prefix: '/', decorateReply: false, maxAge: 0 });
  await server.register(serveWeb);
  await server.register(serveWebsites);
  await server.register(servePortal, { prefix: '/portal' });
  // Inside the device's folder the device answers. A forced reload passes it by: then the start page leads back.
  server.get('/device/*', (_, reply) => reply.sendFile('index.html', settings.pages));

  await server.listen({ port: settings.port, host: settings.host });
  if (!settings.database && !lockFolder(settings.data))
    throw new CannotStart(
      `Another server works with ${settings.data}. Name another folder in ORVELLIUM_DATA, or end it.`,
    );
  keepBuild();
  openStore();
  await openFiles();
  if (settings.demo) await fillDemo();
  letRequestsIn();
  for (const [work, pause] of [
    [removeForgotten, 3_600_000],
    [mailFeed, 30_000],
    [deliver, 30_000],
    [announceSessionChanges, 30_000],
    [remindOfEnquiries, 30_000],
  ] as const) {
    void tryWork(work);
    setInterval(tryWork, pause, work).unref();
  }
  void tryWork(reapplyFilesAfterSessionChange);
  const ready = `Orvellium is ready at http://localhost:${portOf(server)}/`;
  if (settings.demo) console.log(ready);
  else log(ready);
  return server;
}

/** Work that fails, as while the database is away, is done the next time. */
async function tryWork(work: () => unknown) {
  try {
    await work();
  } catch (error) {
    log('failed', { where: work.name, error });
  }
}

const portOf = ({ server }: FastifyInstance) => (server.address() as { port: number } | null)?.port;
/** Answers the app where it is served, and no page of anybody else. */
function allowOrigins(server: FastifyInstance) {
  const isKnown = (origin: string) =>
    settings.origins.includes(origin) ||
    ['localhost', '127.0.0.1'].some(host => origin === `http://${host}:${portOf(server)}`);
  server.addHook('onRequest', async (request, reply) => {
    const { origin } = request.headers;
    if (!origin) return;
    if (!isKnown(origin)) {
      log('refused', { origin, hint: 'ORVELLIUM_ORIGINS does not name this address.' });
      const right = settings.origins[0] ?? `http://localhost:${portOf(server)}`;
      return reply.code(403).type('text/plain').send(`The app is not at this address. Please open ${right}`);
    }
    reply.headers({
      'Access-Control-Allow-Origin': origin,
      'Access-Control-Allow-Credentials': 'true',
      'Access-Control-Expose-Headers': 'Date',
      Vary: 'Origin',
    });
    // Browsers ask before a page of another host may name its call.
    if (request.method === 'OPTIONS') {
      return reply
        .headers({ 'Access-Control-Allow-Headers': `Content-Type, ${callKey}`, 'Access-Control-Max-Age': '86400' })
        .code(204)
        .send();
    }
  });
}

function openStore() {
  try {
    store.open(settings.data);
  } catch (error) {
    const place = error instanceof OtherVersion && settings.demo && !settings.database && setAside(settings.data);
    if (!place) throw error;
    console.log(`The demo begins anew, because another version had made it. What was in it lies in ${place}`);
    store.open(settings.data);
  }
}

/** A later build leaves this one alone while this process runs. */
function keepBuild() {
  const mark = join(settings.build, 'running', String(process.pid));
  try {
    mkdirSync(dirname(mark), { recursive: true });
    writeFileSync(mark, '');
    process.on('exit', () => rmSync(mark, { force: true }));
  } catch (error) {
    // This user may not write here: then nobody builds here either, and the mark is not needed.
    log('failed', { where: 'build', error });
  }
}

// Nobody knows in which state the process is after such an error: the service manager starts a new one.
process.on('uncaughtException', error => {
  log('ended', { error });
  process.exit(1);
});
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    store.close();
    process.exit(0);
  });
}
await startServer().catch(error => {
  if (error.code === 'EADDRINUSE')
    console.error(`The port ${settings.port} is taken. Name another one: PORT=8081 npm start`);
  else if (isDiskFull(error)) console.error(`The disk is full. This version needs some room in ${settings.data}.`);
  else if (isForbidden(error)) console.error(`This user may not open ${settings.data}, or a file in it.`);
  else if (isDamaged(error))
    console.error(`The database in ${settings.data} is damaged. Bring back a backup, as docs/running.md says.`);
  // An error of the system says in its message which folder or address it refuses.
  else
    console.error(
      error instanceof CannotStart || error instanceof OtherVersion || error.syscall ? error.message : error,
    );
  process.exit(1);
});
