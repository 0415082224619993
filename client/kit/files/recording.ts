/** A recording is a row from its first second on, and counts them. */
import { durationText } from '../../../contract/files.ts';
import { record } from '../../device/capture.ts';
import { newName } from '../../device/media.ts';
import type { Outgoing } from './outgoing.ts';

/** What was recorded until the row's `stop`; nothing when the row was removed. It fails without a microphone. */
export async function recordInto(item: Outgoing) {
  item.state = 'recording';
  const recording = await record();
  if (item.removed) {
    void recording.stop();
    return;
  }
  item.name = newName(recording.extension);
  let seconds = 0;
  const timer = setInterval(() => {
    item.duration = durationText(++seconds);
  }, 1000);
  await new Promise<void>(stop => {
    item.stop = stop;
    // Nobody is recorded any longer once the form is left.
    item.onRow = element => {
      if (!element) stop();
    };
  });
  clearInterval(timer);
  item.state = 'uploading';
  const sound = await recording.stop();
  return item.removed ? undefined : sound;
}
