/** Sends push messages to the devices that are subscribed to a topic. A message is one word, such as "chat". */
import type { FastifyReply } from 'fastify';
import { type PushWord, topicsOfAll } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import { accountsOf } from './accounts.ts';
import { hold, mayHold } from './budget.ts';
import { topicsOfStudents } from './places.ts';
import { type Session, sessionsEndedWord } from './signin.ts';

/** Pages put this before their topics, except in production (`client/config/properties.ts`). No topic begins with it. */
const pagePrefix = 'ts';
const withoutPrefix = (topic: string) => (topic.startsWith(pagePrefix) ? topic.slice(pagePrefix.length) : topic);
const keepAliveMs = 25_000;
/** The number of topics in one message between servers, whose length is limited. */
const mostTopics = 300;
/** The open streams that listen to each topic. */
const streams = new Map<string, Set<FastifyReply>>();
/** The session of each open stream, the oldest first. */
const sessions = new Map<FastifyReply, Session>();
function closeStreams(isToClose: (session: Session) => boolean) {
  for (const [reply, session] of sessions) {
    if (isToClose(session)) reply.raw.destroy();
  }
}
function closeOldestStream(phone: string) {
  const oldest = [...sessions].find(([, session]) => session.phone === phone);
  oldest?.[0].raw.destroy();
}

/** Opens a stream for a device. The device gets only the topics of its own accounts. */
export function openStream(session: Session, requestedTopics: readonly string[], reply: FastifyReply) {
  const accounts = accountsOf(session.phone);
  const allowed = new Set(['', pagePrefix].flatMap(prefix => topicsOfAll(accounts, prefix)));
  // Servers of one deployment share their topics whatever prefix its pages use.
  const topics = requestedTopics.filter(topic => allowed.has(topic)).map(withoutPrefix);
  // The oldest stream is most likely that of a phone that has lost its network since.
  if (!mayHold('streams', session.phone)) closeOldestStream(session.phone);
  const release = hold('streams', session.phone);
  sessions.set(reply, session);
  reply.hijack();
  reply.raw.writeHead(200, {
    ...(reply.getHeaders() as Record<string, string>),
    'Content-Type': 'text/event-stream',
    'Cache-Control': 'no-store',
  });
  reply.raw.write('retry: 1000\n\n');
  // Only the first call connects this server with the others.
  store.listen(handleBroadcast, reconnectAll);
  for (const topic of topics) {
    const streamsOfTopic = streams.get(topic) ?? new Set();
    streams.set(topic, streamsOfTopic.add(reply));
  }
  // An empty comment now and then keeps proxies from closing a stream without messages.
  const timer = setInterval(() => reply.raw.write(':\n\n'), keepAliveMs);
  reply.raw.on('close', () => {
    clearInterval(timer);
    release();
    sessions.delete(reply);
    for (const topic of topics) {
      streams.get(topic)?.delete(reply);
      if (!streams.get(topic)?.size) streams.delete(topic);
    }
  });
}

/** Sends a word to all devices that are subscribed to one of the topics, also to those that another server serves. */
export function notify(topics: Iterable<string>, word: PushWord) {
  const namedTopics = [...topics];
  // After a student was moved, the phone still listens to the old class for a while. So news of a class also go to the
  // topic of each student.
  const allTopics = [...new Set([...namedTopics, ...namedTopics.flatMap(topicsOfStudents)])];
  for (let start = 0; start < allTopics.length; start += mostTopics)
    store.broadcast([word, ...allTopics.slice(start, start + mostTopics)].join(' '));
}
/** Handles a message that one of the servers has sent to all of them, this one included. */
function handleBroadcast(message: string) {
  // After the word come the topics, or the hashes of the sessions that have ended.
  const [word, ...topicsOrHashes] = message.split(' ');
  if (word === sessionsEndedWord) return closeStreams(({ hash }) => topicsOrHashes.includes(hash));
  const listening = new Set(topicsOrHashes.flatMap(topic => [...(streams.get(topic) ?? [])]));
  for (const reply of listening) reply.raw.write(`data: ${word}\n\n`);
}
/**
 * Ends all streams when messages may have been lost. The devices connect again by themselves, and then look for news.
 */
function reconnectAll() {
  for (const reply of sessions.keys()) reply.raw.end();
}
