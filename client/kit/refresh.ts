/** Looking for news in the background: at start, after a push message, and again when a lost connection is back. */
import { onView } from '../frame/focus.ts';
import { connection } from '../frame/server.ts';
import { wait } from './draw.ts';

const again = 2000;

export interface RefreshOptions {
  /** Also while another module is on view. */
  always?: boolean;
}

/**
 * Makes the function that asks for a refresh. `step` answers whether there may be more, or nothing when its call
 * failed. Steps never run side by side; a wish that comes during one makes one more.
 */
export function refresher(step: () => Promise<boolean | undefined>, { always }: RefreshOptions = {}) {
  let wanted = false;
  let running = false;
  return async () => {
    wanted = true;
    if (running) return;
    running = true;
    try {
      while (wanted) {
        wanted = false;
        if (!always) await onView();
        while (!connection.online) await wait(again);
        const more = await step();
        if (more || (more === undefined && !connection.online)) wanted = true;
      }
    } finally {
      running = false;
    }
  };
}
