/** The countdown of the exam or test that is open. It runs by the server's clock, not by the phone's. */
import { connection } from '../../../frame/server.ts';
import { store } from '../../../kit/draw.ts';
import { timeLeft } from '../../../kit/server-clock.ts';
import { flush, outbox } from './answers.ts';
import { clock, noteTime } from './clock.ts';

interface Counted {
  /** The end by the server's clock, in milliseconds. */
  ends: number;
  /** Called when the time is over. */
  over(): unknown;
  /** Called to load the server's time again, after the phone has slept or was without a network. */
  hear(): unknown;
  /** Formats the remaining time. "01:29:59" if this is left out. */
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
  const leftMs = ends - clock.now();
  const time = performance.now();
  const text = write(leftMs);
  if (text !== state.text) state.text = text;
  const isBack = connection.online && !state.online;
  if (connection.online !== state.online) state.online = connection.online;
  if (leftMs <= 0) {
    stop();
    return over();
  }
  if (time - notedAt > 5000) {
    notedAt = time;
    noteTime();
  }
  const mayBeWrong = clock.hasStrayed && state.online && time - askedAt > 10_000;
  if (!isBack && !mayBeWrong) return;
  askedAt = time;
  hear();
}
// If the page is opened again without a network, its clock goes on from the time that is noted here.
window.addEventListener('pagehide', () => {
  if (timer) noteTime();
});
export const countdown = {
  text: () => state.text,
  start(counted: Counted) {
    stop();
    // The timer has to exist before the first tick, which stops it if the time is over already.
    timer = setInterval(() => tick(counted), 250);
    tick(counted);
  },
  stop,
};

/** Says whether the server has all answers. `photosLeft`: how many answers have photos that are not uploaded yet. */
export function savedText(photosLeft = 0) {
  if (!outbox.waiting && !photosLeft) return 'Saved';
  return state.online ? 'Saving...' : 'Kept on this phone';
}
export const keptText = 'Your answers are kept on this phone. They are sent as soon as there is a connection.';
