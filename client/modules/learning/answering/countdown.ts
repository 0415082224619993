/** The time that is left of an exam or test: by the server's clock, whatever the phone says. One counts at a time. */
import { connection } from '../../../frame/server.ts';
import { store } from '../../../kit/draw.ts';
import { timeLeft } from '../../../kit/server-clock.ts';
import { clock, flush, noteTime, outbox } from './answers.ts';

interface Counted {
  /** The server's time, in milliseconds. */
  ends: number;
  over(): unknown;
  /** Asks for the server's time: the phone slept, or was without a network and may have counted wrong. */
  hear(): unknown;
  /** How the time is written. */
  text?(left: number): string;
}

const state = store({ text: '', online: true });
let timer: ReturnType<typeof setInterval> | undefined;
/** When it last asked for the time. */
let heard = 0;
/** When it last noted it. */
let noted = 0;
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
  if (time - noted > 5000) {
    noted = time;
    noteTime();
  }
  if (!isBack && !(clock.strayed && state.online && time - heard > 10_000)) return;
  heard = time;
  hear();
}
// A page that is opened again without a network goes on from here.
window.addEventListener('pagehide', () => timer && noteTime());
export const countdown = {
  text: () => state.text,
  start(counted: Counted) {
    stop();
    // First, so that an end that has passed already stops it.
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
