/** Addresses that only the demo serves, for testers: its outbox, its clock, and the account for trying the portal. */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { now, setClock, wireTime } from '../domain/clock.ts';
import { remindOfEnquiries } from '../domain/enquiries.ts';
import { announceSessionsAtMidnight } from '../domain/moves.ts';
import { readOutbox } from '../domain/outbox.ts';
import { settings } from '../settings.ts';
import { outboxPage } from './outbox-page.ts';

/**
 * Whether a request comes from this machine. The host name is checked too: otherwise a website whose name points to
 * this machine could read the outbox.
 */
const isLocal = (request: FastifyRequest) =>
  /^(127\.|::1$|::ffff:127\.)/.test(request.ip) &&
  /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/.test(request.headers.host ?? '');

export async function serveDemo(server: FastifyInstance) {
  server.get('/outbox.json', async (request, reply) => (isLocal(request) ? readOutbox() : reply.code(404).send()));
  server.get('/outbox', async (request, reply) =>
    isLocal(request) ? reply.type('text/html').send(outboxPage(readOutbox())) : reply.code(404).send(),
  );
  // The workbench signs in to the portal with this account.
  server.get('/test-account.json', async (request, reply) => {
    const [, user, password] = /^(.+?):(.+)$/.exec(settings.testAccount) ?? [];
    return isLocal(request) && user ? [user, password] : reply.code(404).send();
  });
  // "/clock?now=2027-04-01T07:30%2B05:30" sets the server's clock, and "/clock" sets it back to the present.
  server.post<{ Querystring: { now?: string } }>('/clock', async (request, reply) => {
    if (!isLocal(request)) return reply.code(404).send();
    const time = request.query.now ? Date.parse(request.query.now) : Date.now();
    if (Number.isNaN(time)) return reply.code(400).send('This is no time.');
    setClock(time);
    // The server does these two things every half minute anyway, but testers shouldn't have to wait.
    await announceSessionsAtMidnight();
    remindOfEnquiries();
    return { now: wireTime(now()) };
  });
}
