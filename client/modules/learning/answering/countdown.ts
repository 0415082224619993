/** The time that is left of an exam or test: by the server's clock, whatever the phone says. One counts at a time. */
import { connection } from '../../../frame/server.ts';
import { store } from '../../../kit/draw.ts';
import { timeLeft } from '../../../kit/server-clock.ts';
import { flush, outbox } from './answers.ts';
import { clock, noteTime } from './clock.ts';

interface Counted {
  /** The server's time, in milliseconds. */
  ends: number;
  /** What happens at the end. */
  over(): unknown;
  /** Asks for the server's time: the phone slept, or was without a network and may have counted wrong. */
  hear(): unknown;
  /** How the milliseconds that are left are written. */
  text?(leftMs: number): string;
}

const state = store({ text: '', online: true });
let timer: ReturnType<typeof setInterval> | undefined;
/** When the server was last asked for the time, and when the time was last noted for the next run of the page. */
let askedAt = 0;
let notedAt = 0;
function stop() {
  clearInterval(timer);
  timer = undefined;
  void flush();
}
function tick({ ends, over, hear, text: write = timeLeft }: Counted) {
  const left = ends - clock.now();
  const time = performance.now();
  const text = write(left);
  if (text !== state.text) state.text = text;
  const isBack = connection.online && !state.online;
  if (connection.online !== state.online) state.online = connection.online;
  if (left <= 0) {
    stop();
    return over();
  }
  if (time - notedAt > 5000) {
    notedAt = time;
    noteTime();
  }
  const mayBeWrong = clock.strayed && state.online && time - askedAt > 10_000;
  if (!isBack && !mayBeWrong) return;
  askedAt = time;
  hear();
}
// A page that is opened again without a network goes on from this time.
window.addEventListener('pagehide', () => {
  if (timer) noteTime();
});
export const countdown = {
  text: () => state.text,
  start(counted: Counted) {
    stop();
    // The timer comes first: an end that has passed already stops it in the same moment.
    timer = setInterval(() => tick(counted), 250);
    tick(counted);
  },
  stop,
};

/** Whether the answers are at the server, with their photos. */
export function savedText(photosLeft = 0) {
  if (!outbox.waiting && !photosLeft) return 'Saved';
  return state.online ? 'Saving...' : 'Kept on this phone';
}
export const keptText = 'Your answers are kept on this phone. They are sent as soon as there is a connection.';
