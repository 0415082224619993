/** Starts the server: one process that answers everything on one port. */
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import cookies from '@fastify/cookie';
import staticFiles from '@fastify/static';
import fastify, { type FastifyInstance } from 'fastify';
import { callKey } from '../contract/wire.ts';
import { serveAccounts } from './accounts.ts';
import { isForBank, serveBank } from './bank.ts';
import { serveCalls } from './calls.ts';
import { serveConfirmation } from './confirm-page.ts';
import { setDemoAside } from './demo/aside.ts';
import { fillDemo } from './demo/demo.ts';
import { serveDemo } from './demo/serve.ts';
import { dumpName } from './domain/backup.ts';
import { hour, minute } from './domain/clock.ts';
import { remindOfEnquiries } from './domain/enquiries.ts';
import { prepareFileFolders, removeUnusedUploads } from './domain/files.ts';
import { reapplyFilesAfterSessionChange } from './domain/institutes.ts';
import { mailFeed } from './domain/mailings.ts';
import { announceSessionsAtMidnight } from './domain/moves.ts';
import { deliver } from './domain/outbox.ts';
import { serveHealth } from './health.ts';
import { log } from './log.ts';
import { servePhotos } from './photos.ts';
import { servePortal } from './portal.ts';
import './services/index.ts';
import { serveDownloads } from './downloads.ts';
import { CannotStart, faultsOf, settings } from './settings.ts';
import { lockFolder } from './store/lock.ts';
import { isDamaged, isDiskFull, isForbidden, OtherVersion, store } from './store/store.ts';
import { serveUploads } from './uploads.ts';
import { serveWeb } from './web.ts';
import { serveWebsites } from './website/serve.ts';

const megabyte = 1024 * 1024;
/** These names can't change: pages read the cookie `ovUserLoginKey` and send it along with uploads. */
const appCookies = { session: 'ovSession', login: 'ovUserLoginKey' };

// No other user of this machine may read the files that the server writes.
process.umask(0o077);

/** Registers everything that answers requests. */
async function serveAddresses(server: FastifyInstance) {
  await server.register(calls => serveCalls(calls, appCookies));
  await server.register(accounts => serveAccounts(accounts, appCookies));
  server.get('/deployment.json', async (_, reply) =>
    reply.header('Cache-Control', 'no-cache').send(settings.deployment),
  );

  // Devices ask for this address to find out whether the server can be reached.
  server.get('/ping', (_, reply) => reply.code(204).header('Cache-Control', 'no-store').send());

  await server.register(uploads => serveUploads(uploads, appCookies));
  await server.register(downloads => serveDownloads(downloads, appCookies));
  await server.register(photos => servePhotos(photos, appCookies));

  await server.register(serveHealth);
  await server.register(serveBank);
  await server.register(serveConfirmation);
  if (settings.demo) await server.register(serveDemo);

  // Devices install and update the app from archives. `staticFiles` names the length of an archive, by which the device
  // shows the progress of the download.
  await server.register(staticFiles, {
    root: settings.archives,
    prefix: '/server/',
    cacheControl: false,
    index: false,
  });
  await server.register(staticFiles, { root: settings.pages, prefix: '/', decorateReply: false, maxAge: 0 });
  await server.register(serveWeb);
  await server.register(serveWebsites);
  await server.register(servePortal, { prefix: '/portal' });
  // A service worker answers addresses below /device/. A forced reload bypasses it and asks the server, whose start
  // page opens the app again.
  server.get('/device/*', (_, reply) => reply.sendFile('index.html', settings.pages));
}

async function startServer() {
  const faults = faultsOf(settings);
  if (faults.length)
    throw new CannotStart(
      [...faults, 'docs/running.md has all settings. ORVELLIUM_DEMO=yes shows the demo.'].join('\n'),
    );
  const server = fastify({
    bodyLimit: 4 * megabyte,
    trustProxy: settings.proxies,
    // No part of the app's own addresses has more than 100 letters, but a bank's addresses may have longer references.
    routerOptions: { maxParamLength: 500 },
  });
  server.addHook('onError', async (request, _, error) => {
    if ((error.statusCode ?? 500) >= 500) log('failed', { where: request.routeOptions.url, error });
  });
  await server.register(cookies);

  // The server takes its port before it opens the database, so a second server ends before it touches the data.
  // Requests that arrive in between wait until everything is open.
  let letRequestsIn = () => {};
  const everythingIsOpen = new Promise<void>(resolve => {
    letRequestsIn = resolve;
  });
  server.addHook('onRequest', async () => everythingIsOpen);
  refuseOtherWebsites(server);
  await serveAddresses(server);

  await server.listen({ port: settings.port, host: settings.host });
  if (!settings.database && !lockFolder(settings.data))
    throw new CannotStart(
      `Another server works with ${settings.data}. Name another folder in ORVELLIUM_DATA, or end it.`,
    );
  markBuildAsUsed();
  openStore();
  await prepareFileFolders();
  if (settings.demo) await fillDemo();
  letRequestsIn();
  startTasks();
  const readyText = `Orvellium is ready at http://localhost:${portOf(server)}/`;
  if (settings.demo) console.log(readyText);
  else log(readyText);
}

/** Starts the background tasks. Each runs now, and again whenever its pause is over. */
function startTasks() {
  for (const [task, pause] of [
    [removeUnusedUploads, hour],
    [mailFeed, minute / 2],
    [deliver, minute / 2],
    [announceSessionsAtMidnight, minute / 2],
    [remindOfEnquiries, minute / 2],
  ] as const) {
    void runTask(task);
    setInterval(runTask, pause, task).unref();
  }
  // The file of an institute is applied again if its academic session has changed while no server was running.
  void runTask(reapplyFilesAfterSessionChange);
}

/**
 * Runs a background task. When it fails, for example because the database can't be reached, the next run makes up for
 * it.
 */
async function runTask(task: () => unknown) {
  try {
    await task();
  } catch (error) {
    log('failed', { where: task.name, error });
  }
}

const portOf = ({ server }: FastifyInstance) => (server.address() as { port: number } | null)?.port;
/** Refuses calls from pages of other websites. Browsers name the website of the calling page in the header "Origin". */
function refuseOtherWebsites(server: FastifyInstance) {
  const isKnown = (origin: string) =>
    settings.origins.includes(origin) ||
    ['localhost', '127.0.0.1'].some(host => origin === `http://${host}:${portOf(server)}`);
  server.addHook('onRequest', async (request, reply) => {
    const { origin } = request.headers;
    if (!origin || isForBank(request)) return;
    if (!isKnown(origin)) {
      log('refused', { origin, hint: 'ORVELLIUM_ORIGINS does not name this address.' });
      const rightAddress = settings.origins[0] ?? `http://localhost:${portOf(server)}`;
      return reply.code(403).type('text/plain').send(`The app is not at this address. Please open ${rightAddress}`);
    }
    reply.headers({
      'Access-Control-Allow-Origin': origin,
      'Access-Control-Allow-Credentials': 'true',
      'Access-Control-Expose-Headers': 'Date',
      Vary: 'Origin',
    });
    // Before a page calls a server on another host, the browser asks with OPTIONS whether it may send these headers.
    if (request.method === 'OPTIONS') {
      return reply
        .headers({ 'Access-Control-Allow-Headers': `Content-Type, ${callKey}`, 'Access-Control-Max-Age': '86400' })
        .code(204)
        .send();
    }
  });
}

/** A restored backup of a PostgreSQL database is no use to a server that would start with a new, empty SQLite file. */
function refuseDumpWithoutDatabase() {
  const dump = join(settings.data, dumpName);
  if (settings.database || !existsSync(dump) || existsSync(join(settings.data, 'orvellium.sqlite'))) return;
  throw new CannotStart(
    `The data is in ${dump}. Restore it into a PostgreSQL database, as docs/running.md says, and name that in ORVELLIUM_DATABASE.`,
  );
}
/** Opens the database. If it has a demo that was made by another version of the app, a new demo replaces it. */
function openStore() {
  refuseDumpWithoutDatabase();
  try {
    store.open(settings.data);
  } catch (error) {
    const isOldDemo = error instanceof OtherVersion && settings.demo && !settings.database;
    const folderOfOldDemo = isOldDemo && setDemoAside(settings.data);
    if (!folderOfOldDemo) throw error;
    console.log(`The demo begins anew, because another version had made it. What was in it lies in ${folderOfOldDemo}`);
    store.open(settings.data);
  }
  refuseEmptyDatabase();
}
/**
 * Whoever sets ORVELLIUM_DATABASE for a school that has begun with the SQLite file would start a server without any
 * institute: nobody could sign in, and everything would seem lost.
 */
function refuseEmptyDatabase() {
  if (!settings.database || settings.demo || store.one('select 1 from organisation')) return;
  const file = join(settings.data, 'orvellium.sqlite');
  if (existsSync(file)) {
    throw new CannotStart(
      `The database in ORVELLIUM_DATABASE is empty, and the data so far is in ${file}. To copy it there, run dist/server/to-postgres.js. To begin anew, name another folder in ORVELLIUM_DATA.`,
    );
  }
}

/** Leaves a file that keeps later builds from deleting this one while the server runs from it. */
function markBuildAsUsed() {
  const mark = join(settings.build, 'running', String(process.pid));
  try {
    mkdirSync(dirname(mark), { recursive: true });
    writeFileSync(mark, '');
    process.on('exit', () => rmSync(mark, { force: true }));
  } catch (error) {
    // If the server may not write into the folder of the build, nobody builds there either, so no build is in danger.
    log('failed', { where: 'build', error });
  }
}

// After an uncaught error the process may be in any state. It ends, and the service manager starts a new one.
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

/**
 * Why the server can't start, for the person who runs it. An unexpected error is returned whole, with its stack trace.
 */
function explain(error: Error & { code?: string; syscall?: string }) {
  if (error.code === 'EADDRINUSE') return `The port ${settings.port} is taken. Name another one: PORT=8081 npm start`;
  if (isDiskFull(error)) return `The disk is full. This version needs some room in ${settings.data}.`;
  if (isForbidden(error)) return `This user may not open ${settings.data}, or a file in it.`;
  if (isDamaged(error))
    return `The database in ${settings.data} is damaged. Bring back a backup, as docs/running.md says.`;
  if (error instanceof CannotStart || error instanceof OtherVersion) return error.message;
  // Errors of the operating system have a `syscall`. Their messages say which folder or address was refused.
  return error.syscall ? error.message : error;
}
await startServer().catch(error => {
  console.error(explain(error));
  process.exit(1);
});
