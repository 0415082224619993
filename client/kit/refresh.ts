/** Looks for news in the background: at the start, after a push message, and when a lost connection is back. */
import { connection } from '../frame/server.ts';
import { wait } from './draw.ts';
import { untilOnView } from './focus.ts';

const firstPauseMs = 2000;
const longestPauseMs = 60_000;

export interface RefreshOptions {
  /** Looks for news also while another module is on view. */
  always?: boolean;
}

/**
 * Returns the function that starts a refresh. `step` fetches news and answers whether there may be more. When its call
 * failed it answers undefined, and runs again after longer and longer pauses. Two steps never run at the same time: a
 * refresh that is started during one comes after it, without a pause.
 */
export function createRefresher(step: () => Promise<boolean | undefined>, { always }: RefreshOptions = {}) {
  let wanted = false;
  let running = false;
  let wake = () => {};
  const pause = (time: number) =>
    Promise.race([
      wait(time),
      new Promise<void>(now => {
        wake = now;
      }),
    ]);
  return async () => {
    wanted = true;
    wake();
    if (running) return;
    running = true;
    try {
      for (let pauseMs = firstPauseMs; wanted; ) {
        wanted = false;
        if (!always) await untilOnView();
        while (!connection.online) await wait(firstPauseMs);
        const more = await step();
        if (more !== undefined) pauseMs = firstPauseMs;
        else if (!wanted) {
          await pause(pauseMs);
          pauseMs = Math.min(pauseMs * 2, longestPauseMs);
        }
        if (more !== false) wanted = true;
      }
    } finally {
      running = false;
    }
  };
}
