/** Makes "Save" wait for files that are still uploading, and ends a recording. */
import { wait } from '../draw.ts';
import { say } from '../messages.ts';
import { isOnTop, screenOnTop } from '../screens.ts';
import { formWork } from '../waiting.ts';
import type { Outgoing } from './outgoing.ts';

/** Whether a save is waiting for its files. Another tap on "Save" must not save a second time. */
let isWaiting = false;

/** Waits until all files are uploaded. Returns false when one has failed, or when the person has left the screen. */
export async function haveArrived(files: () => readonly Outgoing[]) {
  const hasFileIn = (state: Outgoing['state']) => files().some(file => file.state === state);
  const pleaseWait = 'Please wait. Upload in progress';
  if (hasFileIn('stopped')) {
    say('Upload Failed. Please retry');
    return false;
  }
  // Who taps "Send" has finished speaking.
  for (const file of files()) {
    if (file.state === 'recording') file.stop?.();
  }
  // A file without `stop` has no sound yet: the person is still being asked to allow the microphone.
  if (isWaiting || hasFileIn('recording')) {
    say(pleaseWait);
    return false;
  }
  if (!hasFileIn('uploading')) return true;
  say(pleaseWait, 'note');
  const screen = screenOnTop();
  isWaiting = true;
  formWork.running++;
  while (hasFileIn('uploading') && isOnTop(screen)) await wait(100);
  formWork.running--;
  isWaiting = false;
  return isOnTop(screen) && files().every(({ state }) => state === 'sent');
}
