/** The web edition: one page for sign-in and for each kind of institute's site, and the files of all its pages. */
import files from '@fastify/static';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { pagePolicy } from '../contract/page-policy.ts';
import { settings } from './settings.ts';

const sites = ['/school', '/coaching'];
const addresses = ['/login', '/switch', '/logout', ...sites];
/** A page for developers, which the demo alone has. */
const workbench = '/workbench';

/** Pages write their cookies as JSON, with quotes. */
const withoutQuotes = (text = '') => text.replaceAll('"', '');
/** The site that was open last in this browser, while somebody is signed in there. */
function lastSite({ cookies, protocol, host }: FastifyRequest) {
  const address = withoutQuotes(cookies.autourl);
  if (!withoutQuotes(cookies.login) || !URL.canParse(address)) return undefined;
  const { origin, pathname } = new URL(address);
  // Any page of the domain can write the cookie: it must not lead people elsewhere.
  const isOwn = origin === `${protocol}://${host}` || settings.origins.includes(origin);
  return isOwn && sites.includes(pathname) ? origin + pathname : undefined;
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
      // An address that has a stamp or a hash in it stands for one file for good.
      const isFixed = 'ver' in (reply.request.query as object) || /\/part-\w+\.\w+$/.test(path);
      reply.header('Cache-Control', isFixed ? 'public, max-age=31536000, immutable' : 'no-cache');
      reply.header('Content-Security-Policy', pagePolicy());
    },
  });
  // Documents open in the page: what the browser shows of them itself, and the page of a viewer.
  const viewer = settings.viewer && new URL(settings.viewer).origin;
  const policy = pagePolicy()
    .replace("frame-src 'self'", `$& blob: ${viewer}`)
    .replace("object-src 'none'", 'object-src blob:');
  const show = (address: string, page: string) =>
    server.get(address, (request, reply) => {
      // Whoever comes back goes on at the last site, without waiting for the sign-in page to lead there.
      const site = address === '/login' && lastSite(request);
      if (site) return reply.header('Cache-Control', 'no-store').redirect(site);
      return reply
        .headers({ 'Content-Security-Policy': policy, 'Cache-Control': 'no-cache' })
        .sendFile(page, settings.web, { cacheControl: false });
    });
  for (const address of addresses) show(address, 'app/login.html');
  // The sign-in page's address in older links.
  server.get('/Home', (_, reply) => reply.redirect('/login'));
  if (settings.demo) show(workbench, 'workbench/workbench.html');
}
