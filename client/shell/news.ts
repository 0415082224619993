/** What reaches the shell from outside while it is open: push messages for the modules, and the network's return. */
import { push } from '../device/push.ts';
import { refresh } from './accounts.ts';
import type { CallRecord } from './database.ts';
import { focusPage, pageOf } from './menu.ts';
import { modules } from './modules.ts';
import { signInAgain } from './open.ts';
import { connection, endSession, isLeaving } from './server.ts';

export function followServer() {
  push.onMessage(word => {
    // The account list names the places too, and from them follows what the device hears.
    if (word === 'places') void refresh(true);
    for (const { name, push, places } of modules) {
      const success = word === 'places' ? places : push?.word === word && push.refresh;
      if (success) (pageOf(name)?.callQueue as unknown as CallRecord[] | undefined)?.push({ success, param: [] });
    }
  });
  connection.onChange(online => {
    // Its heading says so.
    focusPage();
    if (online && isLeaving()) endSession();
    else if (online) void signInAgain();
  });
  if (isLeaving()) endSession();
}
