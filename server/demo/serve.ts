/** What the demo alone has: for this machine only, also when a page of another name points here. */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { now, setClock, wireTime } from '../domain/clock.ts';
import { remindOfEnquiries } from '../domain/enquiries.ts';
import { announceSessionChanges } from '../domain/moves.ts';
import { readOutbox } from '../domain/outbox.ts';
import { settings } from '../settings.ts';
import { outboxPage } from './outbox-page.ts';

const here = (request: FastifyRequest) =>
  /^(127\.|::1$|::ffff:127\.)/.test(request.ip) &&
  /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/.test(request.headers.host ?? '');

export async function serveDemo(server: FastifyInstance) {
  server.get('/outbox.json', async (request, reply) => (here(request) ? readOutbox() : reply.code(404).send()));
  server.get('/outbox', async (request, reply) =>
    here(request) ? reply.type('text/html').send(outboxPage(readOutbox())) : reply.code(404).send(),
  );
  server.get('/test-account.json', async (request, reply) => {
    const [, user, password] = /^(.+?):(.+)$/.exec(settings.testAccount) ?? [];
    return here(request) && user ? [user, password] : reply.code(404).send();
  });
  server.post<{ Querystring: { now?: string } }>('/clock', async (request, reply) => {
    if (!here(request)) return reply.code(404).send();
    const time = request.query.now ? Date.parse(request.query.now) : Date.now();
    if (Number.isNaN(time)) return reply.code(400).send('This is no time.');
    setClock(time);
    await announceSessionChanges();
    remindOfEnquiries();
    return { now: wireTime(now()) };
  });
}
