/** Records sound into a row of the composer, which counts the seconds meanwhile. */
import { durationText } from '../../../contract/files.ts';
import { recordSound } from '../../device/capture.ts';
import { newName } from '../../device/media.ts';
import { formWork } from '../waiting.ts';
import type { Outgoing } from './outgoing.ts';

/**
 * Records until `file.stop` is called, and returns the sound; undefined when the person has removed the row. Throws
 * when there is no microphone.
 */
export async function recordInto(file: Outgoing) {
  file.state = 'recording';
  const recording = await recordSound();
  // The person may have removed the row while the phone was asking whether the app may use the microphone.
  if (file.removed) {
    void recording.stop();
    return;
  }
  file.name = newName(recording.extension);
  let seconds = 0;
  const timer = setInterval(() => {
    file.duration = durationText(++seconds);
  }, 1000);
  formWork.running++;
  await new Promise<void>(end => {
    const stop = () => {
      if (file.state === 'recording') file.state = 'uploading';
      end();
    };
    file.stop = stop;
    // lit-html calls this without an element when the row leaves the page: nobody is recorded after leaving the form.
    file.endWithoutRow = element => {
      if (!element) stop();
    };
  });
  formWork.running--;
  clearInterval(timer);
  const sound = await recording.stop();
  return file.removed ? undefined : sound;
}
