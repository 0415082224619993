/** What the frames' pages find on the shell's window: these names are what they are called by. */
import { alerts } from '../device/alerts.ts';
import { device } from '../device/device.ts';
import { openFile } from '../device/open-file.ts';
import { guardTaps } from '../kit/taps.ts';
import { followNumber, refresh } from './accounts.ts';
import * as chrome from './chrome.ts';
import { type CallRecord, runSql, sqlQueue } from './database.ts';
import { showFile, showLMSOvly } from './documents.ts';
import { closeGallery, launchGal } from './gallery.ts';
import * as menu from './menu.ts';
import { opened, pageFilled, pageReady, signInAgain } from './open-account.ts';
import { openBrowser } from './outside.ts';
import { connection } from './server.ts';
import { getVersion } from './version.ts';
import { worksheetServices } from './worksheets.ts';

/** Copies a list, and the lists in it; everything else is shared. */
const getArray = (list: readonly unknown[]): unknown[] =>
  list.map(item => (Array.isArray(item) ? getArray(item) : item));
/** Calls a function of another frame's page by its name. */
function routeIframeCall(id: string, success: string, param: unknown[]) {
  const frame = document.getElementById(id) as HTMLIFrameElement | null;
  (frame?.contentWindow as { callQueue?: CallRecord[] } | null | undefined)?.callQueue?.push({ success, param });
}
const doNothing = () => {};

let reopening: Promise<boolean> | undefined;
/**
 * A page's account is closed at the server: answers whether it is open again. When it can't be opened, its person may be
 * signed out.
 */
function reopen() {
  reopening ??= (async () => {
    await signInAgain();
    if (!opened.signedIn) await refresh(true);
    return !!opened.account && opened.signedIn;
  })().finally(() => {
    reopening = undefined;
  });
  return reopening;
}

const services = {
  sqlQueue,
  runSql,
  showError: chrome.showError,
  leaveScreen: chrome.leaveScreen,
  pageReady,
  pageFilled,
  startOperation: chrome.startOperation,
  endOperation: chrome.endOperation,
  showNoInternet: chrome.showNoInternet,
  hideNoInternet: chrome.hideNoInternet,
  getIgnorePrg: chrome.getIgnorePrg,
  setIgnorePrg: chrome.setIgnorePrg,
  unsetIgnorePrg: chrome.unsetIgnorePrg,
  switchCover: chrome.switchCover,
  openModule: menu.openModule,
  showMenu: menu.showMenu,
  hideMenu: menu.hideMenu,
  showMenuIcn: menu.showMenuIcn,
  hideMenuIcn: menu.hideMenuIcn,
  openOvrly: menu.openOvrly,
  closeOvrly: menu.closeOvrly,
  followDues: menu.followDues,
  checkMenu: menu.checkMenu,
  isBeside: menu.isBeside,
  getWidth: menu.getWidth,
  getHeight: menu.getHeight,
  // Pages call it when back finds nothing to close. A site is left by its own menu, and not by Escape.
  routeSwitch: WEB ? doNothing : menu.routeSwitch,
  reopen,
  switchMode: menu.switchMode,
  // The menu marks no home screens; pages of their own still say when they show theirs.
  dispHome: doNothing,
  hideHome: doNothing,
  routeIframeCall,
  getArray,
  clickRfrshUser: () => {
    void refresh();
  },
  followNumber: (person: string) => {
    void followNumber(person);
  },
  /** The person has another photo, which the list of accounts shows too. */
  updProfilePic: () => {
    void refresh(true);
  },
  launchGal,
  closeGallery,
  openBrowser,
  openFile: (WEB ? showFile : openFile) as (file: Blob, name: string, id?: string) => void,
  ...(WEB ? { showLMSOvly } : {}),
  /** Goes with every chat message. At a desk, which others use too, it is the account's. */
  getDeviceID: () => (WEB ? (opened.account?.id ?? '') : device.info.uuid),
  device: device.info,
  getVersion,
  checkIfWeb: () => WEB,
  alerts,
  ...worksheetServices,
  /** Whether the server can be reached, as the open account; `check` asks anew. */
  connection: {
    get online() {
      return connection.online && (opened.signedIn || !opened.account);
    },
    check: connection.check,
  },
};
export type ShellServices = typeof services;

export function offerServices() {
  guardTaps(window);
  Object.assign(window, services);
  Object.defineProperties(window, {
    loginCookieString: { get: () => opened.cookies },
    openAccount: { get: () => opened.account },
    isInternet: { get: () => services.connection.online },
  });
}
