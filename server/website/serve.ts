/** Serves the institutes' public websites. Their pages run no scripts and need no session. */
import type { FastifyInstance, FastifyReply } from 'fastify';
import { pictureSite } from '../../contract/video-links.ts';
import { type Design, designs } from '../../contract/website.ts';
import { siteOf } from '../domain/published.ts';
import { websiteParts } from '../domain/website.ts';
import { firstPage } from './first-page.ts';
import { albumPage, missingPage, newsPage, type View, videosPage } from './pages.ts';

/**
 * The sandbox gives a page an origin of its own, so it can't reach what the app stores under the server's address. No
 * script runs, because `default-src` allows none. The sandbox allows them only since browsers otherwise ignore
 * `loading="lazy"`, and load all pictures of a long album at once.
 */
const policy = [
  "default-src 'none'",
  `img-src 'self' ${pictureSite}`,
  "style-src 'unsafe-inline'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
  'sandbox allow-scripts allow-popups allow-popups-to-escape-sandbox allow-top-navigation-by-user-activation allow-downloads',
].join('; ');
/** For visitors of an institute that has no website. */
const notFoundPage =
  '<!doctype html><html lang="en"><meta name="viewport" content="width=device-width"><title>Not found</title><p>There is no such page here yet.</p></html>';

interface Address {
  /** `number` is that of an album. Other pages have none. */
  Params: { branch: string; number: string };
  Querystring: { design?: string };
}
const isDesign = (name: string | undefined): name is Design =>
  (designs as readonly (string | undefined)[]).includes(name);

export async function serveWebsites(server: FastifyInstance) {
  /** `draw` returns undefined when the website has no such page. */
  const serve = (path: string, draw: (view: View, number: string) => string | undefined) =>
    server.get<Address>(`/site/:branch${path}`, ({ params, query: { design: preview } }, reply) => {
      const site = siteOf(params.branch);
      const parts = site ? websiteParts(site.branch) : [];
      // A design can be previewed before the website has any content.
      const isVisible = parts.length > 0 || isDesign(preview);
      if (!site || !isVisible) return send(reply.code(404), notFoundPage);
      const chosen = parts.find(({ section }) => section === 'design')?.texts.name;
      const design = [preview, chosen].find(isDesign) ?? designs[0];
      const previewQuery = isDesign(preview) ? `?design=${preview}` : '';
      const view = { site, parts, design, previewQuery };
      const page = draw(view, params.number);
      return page ? send(reply, page) : send(reply.code(404), missingPage(view));
    });
  // People type the first page's address themselves, some with a slash at the end.
  for (const path of ['', '/']) serve(path, firstPage);
  serve('/news', newsPage);
  serve('/videos', videosPage);
  serve('/album/:number', albumPage);
  serve('/*', () => undefined);
}
const send = (reply: FastifyReply, page: string) =>
  reply
    .headers({ 'Content-Security-Policy': policy, 'X-Content-Type-Options': 'nosniff', 'Cache-Control': 'no-cache' })
    .type('text/html; charset=utf-8')
    .send(page);
