/**
 * The server's clock, by which exams and tests end. It is exact to the second, because each reply to a saved answer sets
 * it. The time of `serverNow` can be a minute off.
 */
import { serverNow } from '../../../device/clock.ts';
import { storage } from '../../../device/storage.ts';
import { account } from '../../../frame/session.ts';
import { createServerClock } from '../../../kit/server-clock.ts';

export const clock = createServerClock();

/** Both times of one moment. They are stored, so that the clock goes on when the page is opened again. */
interface NotedTimes {
  /** The server's time. */
  time: number;
  /** The phone's time. */
  device: number;
}
const noteKey = `exmclock${account.id}`;
export const noteTime = () => storage.write(noteKey, { time: clock.now(), device: Date.now() } satisfies NotedTimes);
const notedBefore = storage.read<NotedTimes>(noteKey);
// The difference is negative if the phone's clock was set back meanwhile. Then it counts as 0, because a
// server's clock never goes back.
if (notedBefore) clock.set(notedBefore.time + Math.max(Date.now() - notedBefore.device, 0));
// Until it is set, the clock shows the phone's own time. If that is a day ahead, a test would be over before it begins.
else clock.set(serverNow());
