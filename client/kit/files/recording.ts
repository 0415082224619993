/** Records sound into a row of the composer, which counts the seconds meanwhile. */
import { durationText } from '../../../contract/files.ts';
import { recordSound } from '../../device/capture.ts';
import { newName } from '../../device/media.ts';
import type { Outgoing } from './outgoing.ts';

/**
 * Records until `item.stop` is called, and returns the sound; undefined when the row was removed. Throws without a
 * microphone.
 */
export async function recordInto(item: Outgoing) {
  item.state = 'recording';
  const recording = await recordSound();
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
    // The recording ends with its row: nobody is recorded after leaving the form.
    item.onRow = element => {
      if (!element) stop();
    };
  });
  clearInterval(timer);
  item.state = 'uploading';
  const sound = await recording.stop();
  return item.removed ? undefined : sound;
}
