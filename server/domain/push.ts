/** Push messages to the devices that hold a topic. A message is one word: which module should look for news. */
import type { FastifyReply } from 'fastify';
import { type PushWord, topicsOfAll } from '../../contract/topics.ts';
import { accountsOf } from './accounts.ts';
import { taughtIn } from './places.ts';
import type { Session } from './signin.ts';

const prefixes = ['', 'ts'];
const alive = 25_000;
const streams = new Map<FastifyReply, Set<string>>();

/** Opens a device's stream for the topics that it asks for and that belong to its own accounts. */
export function openStream(session: Session, asked: readonly string[], reply: FastifyReply) {
  const accounts = accountsOf(session.phone);
  const own = new Set(prefixes.flatMap(prefix => topicsOfAll(accounts, prefix)));
  // Servers of one deployment share their topics whatever prefix its pages use.
  const topics = asked.filter(topic => own.has(topic)).map(topic => topic.replace(/^ts/, ''));
  reply.hijack();
  reply.raw.writeHead(200, {
    ...(reply.getHeaders() as Record<string, string>),
    'Content-Type': 'text/event-stream',
    'Cache-Control': 'no-store',
  });
  reply.raw.write('retry: 1000\n\n');
  streams.set(reply, new Set(topics));
  const timer = setInterval(() => reply.raw.write(':\n\n'), alive);
  reply.raw.on('close', () => {
    clearInterval(timer);
    streams.delete(reply);
  });
}

/** Tells every device that holds one of the topics, once. */
export function notify(topics: Iterable<string>, word: PushWord) {
  const asked = [...topics];
  const wanted = [...asked, ...asked.flatMap(taughtIn)];
  for (const [reply, held] of streams) if (wanted.some(topic => held.has(topic))) reply.raw.write(`data: ${word}\n\n`);
}
