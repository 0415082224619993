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
  let isRunning = false;
  /** Whether another refresh was started since `fetchNews` was last called. */
  let isStartedAgain = false;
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
    let hasMore: boolean | undefined = true;
    try {
      while (hasMore !== false || isStartedAgain) {
        isStartedAgain = false;
        await untilPossible();
        hasMore = await fetchNews();
        const hasFailed = hasMore === undefined;
        if (!hasFailed) {
          pauseMs = firstPauseMs;
        } else if (!isStartedAgain) {
          // A refresh that was started during the failed call follows without a pause.
          await pause(pauseMs);
          pauseMs = Math.min(pauseMs * 2, longestPauseMs);
        }
      }
    } finally {
      isRunning = false;
    }
  }
  return async () => {
    isStartedAgain = true;
    endPause();
    if (!isRunning) await refresh();
  };
}
