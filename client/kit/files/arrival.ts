/** Makes "Save" wait for files that are still uploading. */
import { wait } from '../draw.ts';
import { say } from '../messages.ts';
import { isOnTop, screenOnTop } from '../screens.ts';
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
  if (isWaiting || hasFileIn('recording')) {
    say(pleaseWait);
    return false;
  }
  if (!hasFileIn('uploading')) return true;
  say(pleaseWait, 'note');
  const opened = screenOnTop();
  isWaiting = true;
  while (hasFileIn('uploading') && isOnTop(opened)) await wait(100);
  isWaiting = false;
  return isOnTop(opened) && files().every(({ state }) => state === 'sent');
}
