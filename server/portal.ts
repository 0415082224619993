/** The portal's page, and its calls and files: they know their caller by cookies of its own. */
import type { FastifyInstance } from 'fastify';
import { pagePolicy } from '../contract/page-policy.ts';
import { serveCalls } from './calls.ts';
import { cookieReaders } from './cookies.ts';
import { settings } from './settings.ts';
import { serveFiles } from './uploads.ts';

const portalCookies = { session: 'ovPortal', login: 'ovUserLoginKey' };

/**
 * People are signed in until they close the browser. In the frame of an institute's own site a browser sends only cookies of
 * this form, and only by https.
 */
const cookieLife = {
  path: '/portal',
  domain: undefined,
  maxAge: undefined,
  ...(settings.portalSites.length ? ({ sameSite: 'none', secure: true, partitioned: true } as const) : {}),
};

export async function servePortal(server: FastifyInstance) {
  await server.register(calls => serveCalls(calls, portalCookies, cookieLife));
  await server.register(async files => {
    // The addresses of opened files stand in the browser's history: while the portal is locked, they lead nowhere.
    files.addHook('onRequest', async (request, reply) => {
      if (!cookieReaders(portalCookies).callerIn(request)) return reply.code(404).send();
    });
    files.addHook('onSend', async (_, reply) => {
      void reply.header('Cache-Control', 'no-store');
    });
    await serveFiles(files, portalCookies);
  });
  for (const address of ['/', '/login', '/mlogin.html', '/admin.html', '/student.html']) {
    server.get(address, (_, reply) =>
      reply
        .headers({ 'Content-Security-Policy': pagePolicy('', settings.portalSites), 'Cache-Control': 'no-cache' })
        .sendFile('portal/portal.html', settings.web, { cacheControl: false }),
    );
  }
}
