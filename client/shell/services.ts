/** The functions that modules' pages call on the shell's window. Separately installed pages rely on these names. */
import { alerts } from '../device/alerts.ts';
import { device } from '../device/device.ts';
import { openFile } from '../device/open-file.ts';
import { guardTaps } from '../kit/taps.ts';
import { followNumber, refreshAccounts } from './accounts.ts';
import { chromeServices } from './chrome.ts';
import { type CallRecord, runSql, sqlQueue } from './database.ts';
import { showFile, showLMSOvly } from './documents.ts';
import { closeGallery, showInGallery } from './gallery.ts';
import * as menu from './menu.ts';
import { modules } from './modules.ts';
import { opened, pageFilled, pageReady, signInAgain } from './open-account.ts';
import { openBrowser } from './outside.ts';
import { connection } from './server.ts';
import { getVersion } from './version.ts';
import { worksheetServices } from './worksheets.ts';

/** Copies a list and the lists in it, but no other values. Only separately installed pages call this. */
const getArray = (list: readonly unknown[]): unknown[] =>
  list.map(item => (Array.isArray(item) ? getArray(item) : item));
/** Calls a function of another frame's page, which reads these calls from its `callQueue`. */
function routeIframeCall(frameId: string, functionName: string, args: unknown[]) {
  const frame = document.getElementById(frameId) as HTMLIFrameElement | null;
  const page = frame?.contentWindow as { callQueue?: CallRecord[] } | null | undefined;
  page?.callQueue?.push({ success: functionName, param: args });
}
const doNothing = () => {};
/** Removes the notifications of the news on a page's first screen. */
function newsSeen(frameId: string) {
  const word = modules.find(({ frame }) => frame?.id === frameId)?.push?.word;
  if (word) alerts.removeSeen(word);
}

let reopening: Promise<boolean> | undefined;
/**
 * Opens the account again when the server has closed it. Returns false when this fails. Several pages can call this at
 * once, and then share one attempt.
 */
function reopen() {
  reopening ??= (async () => {
    await signInAgain();
    // The server may have signed the person out. Loading the account list finds this out, and then logs out here too.
    if (!opened.signedIn) await refreshAccounts({ silent: true });
    return !!opened.account && opened.signedIn;
  })().finally(() => {
    reopening = undefined;
  });
  return reopening;
}

const services = {
  sqlQueue,
  runSql,
  ...chromeServices,
  // A page calls `pageReady` when it has drawn its first screen, and `pageFilled` when this shows the server's data.
  pageReady,
  pageFilled,
  // A page calls this when people see its first screen, which has the news that notifications announce.
  newsSeen,
  openModule: menu.openModule,
  showMenu: menu.showMenu,
  hideMenu: menu.hideMenu,
  // "MenuIcn" is the button that shows and hides the menu.
  showMenuIcn: menu.showMenuIcn,
  hideMenuIcn: menu.hideMenuIcn,
  // Pages call these two when they open and close an overlay that fills the window. It hides the menu.
  openOvrly: menu.openOvrly,
  closeOvrly: menu.closeOvrly,
  // The Activity page calls this when it knows whether the student owes fees. If so, the other modules are locked.
  followDues: menu.followDues,
  // These two tell whether a module is on view, and whether it is in the small frame beside the open module.
  checkMenu: menu.checkMenu,
  isBeside: menu.isBeside,
  getWidth: menu.getWidth,
  getHeight: menu.getHeight,
  // Pages call this when the back key finds nothing to close. In the web edition that key never leaves the modules.
  routeSwitch: WEB ? doNothing : menu.openAccountList,
  reopen,
  // Turns the screen to landscape or portrait.
  switchMode: menu.switchMode,
  // Separately installed pages call these two when they open or leave their home screen. The shell needs neither.
  dispHome: doNothing,
  hideHome: doNothing,
  routeIframeCall,
  getArray,
  clickRfrshUser: () => {
    void refreshAccounts();
  },
  /** The Activity page calls this when the person has changed the phone number with which this device is signed in. */
  followNumber: (numberKey: string) => {
    void followNumber(numberKey);
  },
  /** Pages call this when the person has a new photo, which the account list shows too. */
  updProfilePic: () => {
    void refreshAccounts({ silent: true });
  },
  launchGal: showInGallery,
  closeGallery,
  openBrowser,
  openFile: (WEB ? showFile : openFile) as (file: Blob, name: string, fileId?: string) => void,
  // Shows a web page in a layer over the app. Only the web edition has this layer.
  ...(WEB ? { showLMSOvly } : {}),
  /** Sent with every chat message. In the web edition it is the account's id, because people share the computer. */
  getDeviceID: () => (WEB ? (opened.account?.id ?? '') : device.info.uuid),
  device: device.info,
  getVersion,
  checkIfWeb: () => WEB,
  alerts,
  ...worksheetServices,
  /** Whether the server can be reached and the open account is signed in. `check` asks the server. */
  connection: {
    get online() {
      return connection.online && (opened.signedIn || !opened.account);
    },
    /** Whether the network is there, but the server no longer lets anybody open this account. */
    get isAccountClosed() {
      return connection.online && opened.isRefused;
    },
    check: connection.check,
  },
};
export type ShellServices = typeof services;

export function offerFunctionsToModules() {
  // All pages share a record of the last tap, which is kept on this window.
  guardTaps(window);
  Object.assign(window, services);
  Object.defineProperties(window, {
    loginCookieString: { get: () => opened.cookies },
    openAccount: { get: () => opened.account },
    isInternet: { get: () => services.connection.online },
  });
}
