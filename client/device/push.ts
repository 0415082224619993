/** Push messages: a stream from the server, opened for the topics that the device holds. */
import type { PushWord } from '../../contract/topics.ts';
import * as keys from './keys.ts';
import { storage } from './storage.ts';

const topics = new Set(storage.read<string[]>(keys.heldTopics));
const listeners: ((word: PushWord) => void)[] = [];
let stream: EventSource | undefined;
let openTimer: ReturnType<typeof setTimeout> | undefined;

const firstPauseMs = 3000;
const longestPauseMs = 300_000;
let pauseMs = firstPauseMs;
/** Who had no line while something may have been told, so that no stream was open. */
let missedBy: 'phone' | 'server' | undefined;
let lookTimer: ReturnType<typeof setTimeout> | undefined;
/** After a restart of the server all phones are back in the same second: they look for news one after the other. */
const spreadMs = 25_000;
window.addEventListener('offline', () => {
  missedBy = 'phone';
});
/** On a busy line a stream opens later than the pages that it is for, which may have missed something by then. */
const promptMs = 500;

/** Several changes of the topics open one new stream. */
function reopen() {
  storage.write(keys.heldTopics, [...topics]);
  clearTimeout(openTimer);
  openTimer = setTimeout(open);
}
function open() {
  clearTimeout(openTimer);
  if (stream) missedBy ??= 'phone';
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
    missedBy ??= 'server';
    // After an answer that is no stream, as of a proxy whose server restarts, the browser itself asks no more.
    if (opened.readyState === EventSource.CLOSED && opened === stream) {
      openTimer = setTimeout(open, pauseMs);
      pauseMs = Math.min(pauseMs * 2, longestPauseMs);
    }
  };
  opened.onopen = () => {
    // Whatever came while the stream was down is gone: every module looks for itself.
    if (missedBy || performance.now() - began > promptMs) {
      clearTimeout(lookTimer);
      lookTimer = setTimeout(tellAll, missedBy === 'server' ? Math.random() * spreadMs : 0);
    }
    missedBy = undefined;
    pauseMs = firstPauseMs;
  };
  opened.onmessage = event => tell(event.data);
}
const tell = (word: PushWord) => {
  for (const listener of listeners) listener(word);
};
/** Who looks for places looks for all its news with them. */
function tellAll() {
  tell('share');
  tell('places');
}

export const push = {
  subscribe(names: readonly string[]) {
    const fresh = names.filter(name => !topics.has(name));
    for (const name of fresh) topics.add(name);
    if (fresh.length) reopen();
  },
  unsubscribe(names: readonly string[]) {
    if (names.filter(name => topics.delete(name)).length) reopen();
  },
  onMessage(listener: (word: PushWord) => void) {
    listeners.push(listener);
    reopen();
  },
};

/** A stream can die unnoticed while the phone has no line, and what came through it then could not be looked for. */
window.addEventListener('online', () => {
  if (stream) open();
});

/** A stream can also die while the phone sleeps. */
const napMs = 60_000;
let hiddenSince = 0;
document.addEventListener('visibilitychange', () => {
  if (document.hidden) hiddenSince = Date.now();
  else if (stream && Date.now() - hiddenSince > napMs) open();
});
