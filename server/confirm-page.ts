/**
 * The page behind the link with which people confirm their mail address. Opening the link confirms nothing, because
 * programs that check mail open every link. People have to enter their mobile number and press the button.
 */
import type { FastifyInstance, FastifyReply } from 'fastify';
import { isValidLink, proveAddress } from './domain/recovery.ts';
import { type Content, html, raw } from './website/html.ts';

const styles = raw(`
  body { font: 1.125rem/1.5 system-ui, sans-serif; max-width: 24rem; margin: 0 auto; padding: 3rem 1.5rem; color: #1c2430 }
  h1 { font-size: 1.5rem } form { display: grid; gap: .75rem; margin-top: 2rem }
  input, button { font: inherit; min-height: 3rem; border-radius: .75rem; box-sizing: border-box; width: 100% }
  input { border: 1px solid #8a94a6; padding: 0 1rem } button { border: 0; font-weight: 600; background: #1b7543; color: #fff }
  [role=alert] { color: #b3261e; margin: 0 }`);
const page = (title: string, ...contents: Content[]) =>
  html`${raw('<!doctype html>')}<html lang="en"><meta charset="utf-8">
<meta name="viewport" content="width=device-width"><title>${title}</title><style>${styles}</style>
<h1>${title}</h1>${contents}</html>`.text;

const questionPage = (problem?: string) =>
  page(
    'Is this your mail address?',
    html`<p>Enter the mobile number with which you sign in. From then on notices and one-time passwords can reach you by mail.</p>
<form method="post"><label for="number">Mobile number</label>
<input id="number" name="number" type="tel" autocomplete="tel-national" required>
${problem && html`<p role="alert">${problem}</p>`}<button>Confirm</button></form>`,
  );
const provedPage = page('Thank you', html`<p>Your mail address is confirmed. You can close this page.</p>`);
const expiredPage = page(
  'This link is not good any more',
  html`<p>It works once, and for three days. If your address is not confirmed yet, the app asks for it again.</p>`,
);

export async function serveConfirmation(server: FastifyInstance) {
  // The page sends a form, and nothing else is accepted here. Other pages of the server keep their parsers.
  server.removeAllContentTypeParsers();
  server.addContentTypeParser('application/x-www-form-urlencoded', { parseAs: 'string' }, (_, body, done) =>
    done(null, new URLSearchParams(String(body))),
  );
  const sendPage = (reply: FastifyReply, text: string) =>
    reply
      .headers({
        'Cache-Control': 'no-store',
        'Content-Security-Policy':
          "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
      })
      .type('text/html; charset=utf-8')
      .send(text);

  interface Link {
    Params: { key: string };
  }
  server.get<Link>('/confirm/:key', (request, reply) =>
    sendPage(reply, isValidLink(request.params.key) ? questionPage() : expiredPage),
  );
  server.post<Link & { Body?: URLSearchParams }>('/confirm/:key', ({ params: { key }, body }, reply) => {
    if (proveAddress(key, body?.get('number') ?? '')) return sendPage(reply, provedPage);
    return sendPage(
      reply,
      isValidLink(key) ? questionPage('This is not the number of whoever gave this address.') : expiredPage,
    );
  });
}
