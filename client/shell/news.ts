/** What reaches the shell from outside while it is open: push messages for the modules, and the network's return. */
import { push } from '../device/push.ts';
import type { CallRecord } from './database.ts';
import { focusPage, pageOf } from './menu.ts';
import { modules } from './modules.ts';
import { signInAgain } from './open.ts';
import { connection, endSession, isLeaving } from './server.ts';

export function followServer() {
  push.onMessage(word => {
    const module = modules.find(({ push }) => push?.word === word);
    const queue = module && (pageOf(module.name)?.callQueue as unknown as CallRecord[] | undefined);
    queue?.push({ success: module!.push!.refresh, param: [] });
  });
  connection.onChange(online => {
    // Its heading says so.
    focusPage();
    if (online && isLeaving()) endSession();
    else if (online) void signInAgain();
  });
  if (isLeaving()) endSession();
}
