/**
 * Push messages come through a stream from the server. Each is sent to a topic, which stands for some people, such as the
 * students of a class. The device subscribes to the topics of its accounts. A message is a single word, such as "chat",
 * and makes the modules that know this word look for news.
 */
import type { PushWord } from '../../contract/topics.ts';
import * as keys from './keys.ts';
import { storage } from './storage.ts';

const topics = new Set(storage.read<string[]>(keys.subscribedTopics));
const listeners: ((word: PushWord) => void)[] = [];
let stream: EventSource | undefined;
let openTimer: ReturnType<typeof setTimeout> | undefined;

/** How long the app waits before it replaces a stream that has failed. Each further failure doubles the time. */
const firstPauseMs = 3000;
const longestPauseMs = 300_000;
let pauseMs = firstPauseMs;
/** Which side interrupted the stream. While it is set, messages may have been missed. */
let interruptedBy: 'phone' | 'server' | undefined;
window.addEventListener('offline', () => {
  interruptedBy = 'phone';
});
/**
 * After a restart of the server all phones connect in the same second. Each waits for a random part of this time before
 * it looks for news, so that they don't all ask at once.
 */
const spreadMs = 25_000;
let newsTimer: ReturnType<typeof setTimeout> | undefined;
/** When a stream takes longer than this to open, the pages look for messages that they have missed meanwhile. */
const slowOpeningMs = 500;

/** Opens a new stream for the changed topics. The timer lets several changes in a row share one stream. */
function reopen() {
  storage.write(keys.subscribedTopics, [...topics]);
  clearTimeout(openTimer);
  openTimer = setTimeout(open);
}
function open() {
  clearTimeout(openTimer);
  // Messages can be missed between the end of the old stream and the beginning of the new one. Only this phone changes
  // its stream now, so it can look for them without waiting.
  if (stream) interruptedBy ??= 'phone';
  const began = performance.now();
  stream?.close();
  stream = undefined;
  if (!topics.size || !listeners.length) return;
  const opened = new EventSource(
    `${window.OVConfig.account}/push?topics=${encodeURIComponent([...topics].join(','))}`,
    {
      withCredentials: true,
    },
  );
  stream = opened;
  opened.onerror = () => {
    interruptedBy ??= 'server';
    // After a lost connection the browser opens the stream again by itself. It gives up when the reply is no stream, such
    // as a proxy's error page while the server restarts.
    if (opened.readyState === EventSource.CLOSED && opened === stream) {
      openTimer = setTimeout(open, pauseMs);
      pauseMs = Math.min(pauseMs * 2, longestPauseMs);
    }
  };
  opened.onopen = () => {
    // Messages that were sent while no stream was open are lost, so every module looks for news.
    if (interruptedBy || performance.now() - began > slowOpeningMs) {
      clearTimeout(newsTimer);
      newsTimer = setTimeout(lookForNews, interruptedBy === 'server' ? Math.random() * spreadMs : 0);
    }
    interruptedBy = undefined;
    pauseMs = firstPauseMs;
  };
  opened.onmessage = event => tell(event.data);
}
const tell = (word: PushWord) => {
  for (const listener of listeners) listener(word);
};
/** Makes all modules look for news: the community does so for the word "share", all others for "places". */
function lookForNews() {
  tell('share');
  tell('places');
}

export const push = {
  subscribe(names: readonly string[]) {
    const added = names.filter(name => !topics.has(name));
    for (const name of added) topics.add(name);
    if (added.length) reopen();
  },
  unsubscribe(names: readonly string[]) {
    const removed = names.filter(name => topics.has(name));
    for (const name of removed) topics.delete(name);
    if (removed.length) reopen();
  },
  onMessage(listener: (word: PushWord) => void) {
    listeners.push(listener);
    reopen();
  },
};

/**
 * A stream can die unnoticed while the phone is offline. A new one makes the modules look for what they have missed.
 */
window.addEventListener('online', () => {
  if (stream) open();
});

/**
 * After this long in the background a new stream is opened, because the old one can have died while the phone slept.
 */
const longBackgroundMs = 60_000;
let hiddenSince = 0;
document.addEventListener('visibilitychange', () => {
  if (document.hidden) hiddenSince = Date.now();
  else if (stream && Date.now() - hiddenSince > longBackgroundMs) open();
});
