/** The server's clock for exams and tests: the server tells the time with every answer that it takes. */
import { storage } from '../../../device/storage.ts';
import { account } from '../../../frame/session.ts';
import { createServerClock } from '../../../kit/server-clock.ts';

export const clock = createServerClock();

/** What the server's clock and the phone's own said at one moment: the phone's may be corrected while an exam runs. */
interface Noted {
  time: number;
  device: number;
}
const noteKey = `exmclock${account.id}`;
export const noteTime = () => storage.write(noteKey, { time: clock.now(), device: Date.now() } satisfies Noted);
const notedBefore = storage.read<Noted>(noteKey);
// A phone that is set back while the page is closed gives nobody more time.
if (notedBefore) clock.set(notedBefore.time + Math.max(Date.now() - notedBefore.device, 0));
