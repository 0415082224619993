/** What reaches the shell from outside while it is open: push messages for the modules, and the network's return. */
import type { AlertTarget, PushWord } from '../../contract/topics.ts';
import { alerts } from '../device/alerts.ts';
import { device } from '../device/device.ts';
import { push } from '../device/push.ts';
import { notRefreshed, refreshAccounts } from './accounts.ts';
import { showToast } from './chrome.ts';
import { focusPage, pageOf } from './menu.ts';
import { type Module, modules } from './modules.ts';
import { accountIsClosed, openAccount, opened, signInAgain } from './open-account.ts';
import { listedAccounts } from './people.ts';
import { connection, endSession, hasUnreportedLogOut } from './server.ts';

/**
 * The name of the page's function that fetches what a push message announces. When the notification was tapped, it is
 * the function that also shows the news. Undefined when the message doesn't concern the module.
 */
function functionNameFor(module: Module, word: PushWord, isTapped: boolean) {
  if (word === 'places') return module.refreshPlaces;
  if (module.push?.word !== word) return undefined;
  return isTapped ? module.push.show : module.push.refresh;
}
/**
 * Passes a push message on to the modules' pages. `tapped` is set when somebody has tapped its notification. Then the
 * page also shows what the message announces.
 */
function passOn(word: PushWord, tapped?: AlertTarget) {
  // The account list names people's places too, and the device's push topics follow from it.
  if (word === 'places') void refreshAccounts({ silent: true });
  for (const module of modules) {
    const functionName = functionNameFor(module, word, !!tapped);
    if (!functionName) continue;
    // The page calls the function whose name it finds in `success`, with the arguments in `param`.
    pageOf(module.name)?.callQueue?.push({ success: functionName, param: tapped?.about ? [tapped.about] : [] });
  }
}

/** Opens the account and the module of a notification that was tapped. */
async function openNews(tapped: AlertTarget) {
  const { account: id, word } = tapped;
  const findAccount = () => listedAccounts().find(account => account.id === id);
  // The news can be about a second child, whom the office has admitted since the app was last open.
  const hasNewestList = !findAccount() && (await refreshAccounts({ silent: true }));
  const account = findAccount();
  const module = modules.find(({ push }) => push?.word === word);
  if (!account) {
    // The institute has ended the account since the notification came.
    if (hasNewestList) return showToast(accountIsClosed);
    return showToast(connection.online ? notRefreshed : 'No internet connection.');
  }
  if (!module) return;
  // No other module is on view in between: that would remove its notifications, although nobody has seen its news.
  await openAccount(account, module.name);
  // The account could not be opened, or the person has tapped another one meanwhile.
  if (opened.account?.id !== id) return;
  passOn(word, tapped);
}

export function followServer() {
  push.onMessage(word => passOn(word));
  alerts.onTap(openNews);
  // People who come back to the app see the news on its pages. The pages then have the notifications removed.
  device.onPause(isPaused => {
    if (!isPaused) focusPage();
  });
  connection.onChange(isOnline => {
    // The page on view has to show or hide "Offline".
    focusPage();
    if (!isOnline) return;
    if (hasUnreportedLogOut()) endSession();
    else void signInAgain();
  });
  // Somebody has logged out without a network, and the server has still to hear of it.
  if (hasUnreportedLogOut()) endSession();
}
