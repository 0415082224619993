/** The web edition: one page for sign-in and for each kind of institute's site, and the files of all its pages. */
import files from '@fastify/static';
import type { FastifyInstance } from 'fastify';
import { pagePolicy } from '../contract/page-policy.ts';
import { settings } from './settings.ts';

const addresses = ['/login', '/switch', '/logout', '/school', '/coaching'];
/** A page for developers, which the demo alone has. */
const workbench = '/workbench';

export async function serveWeb(server: FastifyInstance) {
  await server.register(files, {
    root: settings.web,
    prefix: '/web/',
    decorateReply: false,
    extensions: ['html'],
    allowedPath: path => settings.demo || !path.startsWith(workbench),
    preCompressed: true,
    cacheControl: false,
    setHeaders(reply, path) {
      // What an address names with its hash never changes.
      const isFixed = 'ver' in (reply.request.query as object) || /\/part-\w+\.\w+$/.test(path);
      reply.header('Cache-Control', isFixed ? 'public, max-age=31536000, immutable' : 'no-cache');
      reply.header('Content-Security-Policy', pagePolicy());
    },
  });
  const show = (address: string, page: string) =>
    server.get(address, (_, reply) =>
      reply
        .headers({ 'Content-Security-Policy': pagePolicy(), 'Cache-Control': 'no-cache' })
        .sendFile(page, settings.web, { cacheControl: false }),
    );
  for (const address of addresses) show(address, 'app/login.html');
  if (settings.demo) show(workbench, 'workbench/workbench.html');
}
