/** Push messages to the devices that hold a topic. A message is one word: which module should look for news. */
import type { FastifyReply } from 'fastify';
import { type PushWord, topicsOfAll } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import { accountsOf } from './accounts.ts';
import { hold, mayHold } from './budget.ts';
import { topicsOfStudents } from './places.ts';
import { type Session, sessionsEndedWord } from './signin.ts';

const prefixes = ['', 'ts'];
const keepAlivePause = 25_000;
/** News between servers is short. */
const mostTopics = 300;
/** The open streams that listen to each topic. */
const streams = new Map<string, Set<FastifyReply>>();
/** The session of each open stream, the oldest first. */
const owners = new Map<FastifyReply, Session>();
function closeStreams(isTheirs: (owner: Session) => boolean) {
  for (const [reply, owner] of owners) {
    if (isTheirs(owner)) reply.raw.destroy();
  }
}
function closeOldestStream(phone: string) {
  const oldest = [...owners].find(([, owner]) => owner.phone === phone);
  oldest?.[0].raw.destroy();
}

/** Opens a device's stream for the topics that it asks for and that belong to its own accounts. */
export function openStream(session: Session, asked: readonly string[], reply: FastifyReply) {
  const accounts = accountsOf(session.phone);
  const allowed = new Set(prefixes.flatMap(prefix => topicsOfAll(accounts, prefix)));
  // Servers of one deployment share their topics whatever prefix its pages use.
  const topics = asked.filter(topic => allowed.has(topic)).map(topic => topic.replace(/^ts/, ''));
  // The oldest stream is most likely that of a phone that has lost its network since.
  if (!mayHold('streams', session.phone)) closeOldestStream(session.phone);
  const release = hold('streams', session.phone);
  owners.set(reply, session);
  reply.hijack();
  reply.raw.writeHead(200, {
    ...(reply.getHeaders() as Record<string, string>),
    'Content-Type': 'text/event-stream',
    'Cache-Control': 'no-store',
  });
  reply.raw.write('retry: 1000\n\n');
  store.listen(passOn, reconnectAll);
  for (const topic of topics) streams.set(topic, (streams.get(topic) ?? new Set()).add(reply));
  const timer = setInterval(() => reply.raw.write(':\n\n'), keepAlivePause);
  reply.raw.on('close', () => {
    clearInterval(timer);
    release();
    owners.delete(reply);
    for (const topic of topics) {
      streams.get(topic)?.delete(reply);
      if (!streams.get(topic)?.size) streams.delete(topic);
    }
  });
}

/** Tells every device that holds one of the topics, whichever server it has reached. */
export function notify(topics: Iterable<string>, word: PushWord) {
  const asked = [...topics];
  const wanted = [...new Set([...asked, ...asked.flatMap(topicsOfStudents)])];
  for (let at = 0; at < wanted.length; at += mostTopics)
    store.broadcast([word, ...wanted.slice(at, at + mostTopics)].join(' '));
}
/** Passes on what one of the servers has told all of them. */
function passOn(news: string) {
  // Behind the word stand topics, or the hashes of the sessions that have ended.
  const [word, ...names] = news.split(' ');
  if (word === sessionsEndedWord) return closeStreams(({ hash }) => names.includes(hash));
  const listening = new Set(names.flatMap(topic => [...(streams.get(topic) ?? [])]));
  for (const reply of listening) reply.raw.write(`data: ${word}\n\n`);
}
/** Devices come back by themselves, and then look for everything that they may have missed. */
function reconnectAll() {
  for (const reply of new Set([...streams.values()].flatMap(open => [...open]))) reply.raw.end();
}
