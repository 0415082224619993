/** The countdown of the exam or test that is open. It runs by the server's clock, not by the phone's. */
import { connection } from '../../../frame/server.ts';
import { store } from '../../../kit/draw.ts';
import { timeLeft } from '../../../kit/server-clock.ts';
import { flush, outbox } from './answers.ts';
import { clock, noteTime } from './clock.ts';

interface CountdownSettings {
  /** When the time is over, by the server's clock in milliseconds. */
  endsAt: number;
  afterEnd(): unknown;
  /** Called after the phone has slept or was offline, because its copy of the server's clock may be wrong. */
  askForTime(): unknown;
  /** Turns the remaining time into the text on the screen, "01:29:59" by default. */
  format?(leftMs: number): string;
}

/** `online`: whether the phone had a connection at the last tick. */
const state = store({ text: '', online: true });
let timer: ReturnType<typeof setInterval> | undefined;
/** When the server was last asked for the time. */
let askedAt = 0;
/** When `noteTime` last stored the time, so that the clock can go on from it if the page is opened again. */
let notedAt = 0;
const tickMs = 250;
const noteEveryMs = 5000;
/** While the clock may be wrong, the server is asked for the time at most this often. */
const askEveryMs = 10_000;
/** Ends the countdown, and immediately sends the answers that still wait to be sent. */
function stop() {
  clearInterval(timer);
  timer = undefined;
  void flush();
}
function tick({ endsAt, afterEnd, askForTime, format = timeLeft }: CountdownSettings) {
  const leftMs = endsAt - clock.now();
  const tickedAt = performance.now();
  const text = format(leftMs);
  const isBackOnline = connection.online && !state.online;
  // Each value that is given to the state draws the page again, so only changes are written.
  if (text !== state.text) state.text = text;
  if (connection.online !== state.online) state.online = connection.online;
  if (leftMs <= 0) {
    stop();
    return afterEnd();
  }
  if (tickedAt - notedAt > noteEveryMs) {
    notedAt = tickedAt;
    noteTime();
  }
  const mustAskAgain = clock.hasStrayed && state.online && tickedAt - askedAt > askEveryMs;
  if (!isBackOnline && !mustAskAgain) return;
  askedAt = tickedAt;
  askForTime();
}
window.addEventListener('pagehide', () => {
  if (timer) noteTime();
});
export const countdown = {
  text: () => state.text,
  start(settings: CountdownSettings) {
    stop();
    // The timer has to exist before the first tick, which stops it if the time is over already.
    timer = setInterval(() => tick(settings), tickMs);
    tick(settings);
  },
  stop,
};

/** Says whether the server has all answers. `photosLeft`: how many answers have photos that are not uploaded yet. */
export function savedText(photosLeft = 0) {
  if (!outbox.waitingCount && !photosLeft) return 'Saved';
  return state.online ? 'Saving...' : 'Kept on this phone';
}
export const keptText = 'Your answers are kept on this phone. They are sent as soon as there is a connection.';
