/** Looks for news in the background: at the start, after a push message, and when a lost connection is back. */
import { connection } from '../frame/server.ts';
import { wait } from './draw.ts';
import { untilOnView } from './focus.ts';

const firstPauseMs = 2000;
const longestPauseMs = 60_000;

export interface RefreshOptions {
  /** Looks for news even while the shell shows another module. */
  alsoWhenHidden?: boolean;
}

/**
 * Returns the function that starts a refresh. A refresh calls `fetchNews` until that returns false, which means that
 * there is no more news. When `fetchNews` returns undefined, its call has failed, and it is tried again after longer
 * and longer pauses. Only one refresh runs at a time: when another is started meanwhile, it follows at the end.
 */
export function createRefresher(
  fetchNews: () => Promise<boolean | undefined>,
  { alsoWhenHidden }: RefreshOptions = {},
) {
  let isWanted = false;
  let isRunning = false;
  /** Ends the pause that is running, if any. */
  let endPause = () => {};
  const pause = (time: number) =>
    Promise.race([
      wait(time),
      new Promise<void>(resolve => {
        endPause = resolve;
      }),
    ]);
  async function untilPossible() {
    if (!alsoWhenHidden) await untilOnView();
    while (!connection.online) await wait(firstPauseMs);
  }

  async function refresh() {
    isRunning = true;
    let pauseMs = firstPauseMs;
    try {
      while (isWanted) {
        isWanted = false;
        await untilPossible();
        const hasMore = await fetchNews();
        const hasFailed = hasMore === undefined;
        if (!hasFailed) pauseMs = firstPauseMs;
        // When another refresh was started during the failed call, the next try follows without a pause.
        if (hasFailed && !isWanted) {
          await pause(pauseMs);
          pauseMs = Math.min(pauseMs * 2, longestPauseMs);
        }
        if (hasMore || hasFailed) isWanted = true;
      }
    } finally {
      isRunning = false;
    }
  }
  return async () => {
    isWanted = true;
    endPause();
    if (!isRunning) await refresh();
  };
}
