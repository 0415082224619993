/** What reaches the shell from outside while it is open: push messages for the modules, and the network's return. */
import type { AlertPlace, PushWord } from '../../contract/topics.ts';
import { alerts } from '../device/alerts.ts';
import { device } from '../device/device.ts';
import { push } from '../device/push.ts';
import { refresh } from './accounts.ts';
import type { CallRecord } from './database.ts';
import { focusPage, openModule, pageOf } from './menu.ts';
import { modules } from './modules.ts';
import { openAccount, opened, signInAgain } from './open-account.ts';
import { listedAccounts } from './people.ts';
import { connection, endSession, isLeaving } from './server.ts';

/** Has the modules look for what a push message announces, and show it if it was tapped. */
function pass(word: PushWord, isTapped = false) {
  // The account list names the places too, and from them follows what the device hears.
  if (word === 'places') void refresh(true);
  for (const { name, push, places } of modules) {
    const success = word === 'places' ? places : push?.word === word && ((isTapped && push.show) || push.refresh);
    if (success) (pageOf(name)?.callQueue as unknown as CallRecord[] | undefined)?.push({ success, param: [] });
  }
}

async function openNews({ account: id, word }: AlertPlace) {
  const account = listedAccounts().find(account => account.id === id);
  const module = modules.find(({ push }) => push?.word === word);
  if (!account || !module) return;
  await openAccount(account);
  if (opened.account?.id !== id) return;
  openModule(module.name);
  pass(word, true);
}

export function followServer() {
  push.onMessage(pass);
  alerts.onTap(openNews);
  // What came meanwhile is on view now.
  device.onPause(paused => paused || focusPage());
  connection.onChange(online => {
    // Its heading says so.
    focusPage();
    if (online && isLeaving()) endSession();
    else if (online) void signInAgain();
  });
  if (isLeaving()) endSession();
}
