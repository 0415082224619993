/**
 * Serves the portal's page, calls and files. The portal has its own cookies, so signing in there doesn't touch the app.
 */
import type { FastifyInstance } from 'fastify';
import { pagePolicy } from '../contract/page-policy.ts';
import { serveCalls } from './calls.ts';
import { cookieReaders } from './cookies.ts';
import { serveDownloads } from './downloads.ts';
import { settings } from './settings.ts';
import { serveUploads } from './uploads.ts';

/** The cookie `login` has the same name as in the app, because pages read it. Its path keeps the two apart. */
const portalCookies = { session: 'ovPortal', login: 'ovUserLoginKey' };

/** The options in which the portal's cookies differ from those of the app. */
const cookieSettings = {
  path: '/portal',
  // The cookies go only to this server, and not to others of the same domain.
  domain: undefined,
  // People stay signed in until they close the browser.
  maxAge: undefined,
  // In a frame on an institute's own site, browsers send only partitioned cookies, and only over https.
  ...(settings.portalSites.length ? ({ sameSite: 'none', secure: true, partitioned: true } as const) : {}),
};

export async function servePortal(server: FastifyInstance) {
  await server.register(calls => serveCalls(calls, portalCookies, cookieSettings));
  await server.register(async files => {
    // People can lock the portal until they enter their password again. Meanwhile nobody can open files from the
    // browser's history.
    files.addHook('onRequest', async (request, reply) => {
      if (!cookieReaders(portalCookies).callerIn(request)) return reply.code(404).send();
    });
    files.addHook('onSend', async (_, reply) => {
      void reply.header('Cache-Control', 'no-store');
    });
    await serveUploads(files, portalCookies);
    await serveDownloads(files, portalCookies);
  });
  // All of these addresses open the portal. The sites of institutes link to the last three.
  for (const address of ['/', '/login', '/mlogin.html', '/admin.html', '/student.html']) {
    server.get(address, (_, reply) =>
      reply
        .headers({
          'Content-Security-Policy': pagePolicy({ framingSites: settings.portalSites }),
          'Cache-Control': 'no-cache',
        })
        .sendFile('portal/portal.html', settings.web, { cacheControl: false }),
    );
  }
}
