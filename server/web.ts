/** Serves the web edition. People open it at /login, and then work at /school or /coaching. */
import files from '@fastify/static';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { pagePolicy } from '../contract/page-policy.ts';
import { settings } from './settings.ts';

const sites = ['/school', '/coaching'];
const addresses = ['/login', '/switch', '/logout', ...sites];
/** A page for developers, which only the demo serves. */
const workbench = '/workbench';
/** The page of the shell, which shows the sign-in or the open account. It is served at all `addresses`. */
const shellPage = 'app/login.html';

/** The app's pages write their cookies as JSON texts, with quotes. */
const withoutQuotes = (text = '') => text.replaceAll('"', '');
/** The site that was last open in this browser, if somebody is still signed in. */
function lastSite({ cookies, protocol, host }: FastifyRequest) {
  const address = withoutQuotes(cookies.autourl);
  if (!withoutQuotes(cookies.login) || !URL.canParse(address)) return undefined;
  const { origin, pathname } = new URL(address);
  // Other sites of the domain can write this cookie too, and must not be able to send people to a foreign address.
  const isOriginOfApp = origin === `${protocol}://${host}` || settings.origins.includes(origin);
  return isOriginOfApp && sites.includes(pathname) ? origin + pathname : undefined;
}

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
      // Addresses with a hash, as "login.js?ver=1a2b" or "part-1a2b.js", change whenever their file does. So browsers
      // may keep these files for a year without asking again. Compressed ones have a path that ends in ".js.gz".
      const hasHash = 'ver' in (reply.request.query as object) || /\/part-\w+\.\w+(\.gz)?$/.test(path);
      reply.header('Cache-Control', hasHash ? 'public, max-age=31536000, immutable' : 'no-cache');
      reply.header('Content-Security-Policy', pagePolicy());
    },
  });
  // The app's page shows documents in frames. Some come from memory ("blob:"), others from the viewer in the settings.
  // "$&" stands for the replaced text, to which these sources are added.
  const viewer = settings.viewer && new URL(settings.viewer).origin;
  const policy = pagePolicy()
    .replace("frame-src 'self'", `$& blob: ${viewer}`)
    .replace("object-src 'none'", 'object-src blob:');
  const servePage = (address: string, page: string) =>
    server.get(address, (request, reply) => {
      // People who are still signed in go to their last site at once. The sign-in page would lead there more slowly.
      const site = address === '/login' && lastSite(request);
      if (site) return reply.header('Cache-Control', 'no-store').redirect(site);
      return reply
        .headers({ 'Content-Security-Policy': policy, 'Cache-Control': 'no-cache' })
        .sendFile(page, settings.web, { cacheControl: false });
    });
  for (const address of addresses) servePage(address, shellPage);
  // Older links lead to the sign-in page by this address.
  server.get('/Home', (_, reply) => reply.redirect('/login'));
  if (settings.demo) servePage(workbench, 'workbench/workbench.html');
}
