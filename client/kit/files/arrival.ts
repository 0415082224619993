/** "Save" waits for the files that are still on their way. */
import { wait } from '../draw.ts';
import { say } from '../messages.ts';
import { isOnTop, screenOnTop } from '../screens.ts';
import type { Outgoing } from './outgoing.ts';

/** A screen waits already: another tap on "Save" is not another save. */
let isWaiting = false;

/** Whether all have arrived, and the person is still there. What stopped one has been told, or is told now. */
export async function haveArrived(files: () => readonly Outgoing[]) {
  const some = (state: Outgoing['state']) => files().some(file => file.state === state);
  const coming = 'Please wait. Upload in progress';
  if (some('stopped')) {
    say('Upload Failed. Please retry');
    return false;
  }
  if (isWaiting || some('recording')) {
    say(coming);
    return false;
  }
  if (!some('uploading')) return true;
  say(coming, 'note');
  const opened = screenOnTop();
  isWaiting = true;
  while (some('uploading') && isOnTop(opened)) await wait(100);
  isWaiting = false;
  return isOnTop(opened) && files().every(({ state }) => state === 'sent');
}
