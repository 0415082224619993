/** What the frames' pages find on the shell's window: these names are what they are called by. */
import { device } from '../device/device.ts';
import { openFile } from '../device/open-file.ts';
import * as chrome from './chrome.ts';
import { runSql, sqlQueue } from './database.ts';
import { launchGal } from './gallery.ts';
import * as menu from './menu.ts';
import { opened } from './open.ts';
import { openBrowser } from './outside.ts';
import { connection } from './server.ts';

const services = {
  sqlQueue,
  runSql,
  showError: chrome.showError,
  startOperation: chrome.startOperation,
  endOperation: chrome.endOperation,
  showNoInternet: chrome.showNoInternet,
  hideNoInternet: chrome.hideNoInternet,
  getIgnorePrg: chrome.getIgnorePrg,
  setIgnorePrg: chrome.setIgnorePrg,
  unsetIgnorePrg: chrome.unsetIgnorePrg,
  switchCover: chrome.switchCover,
  showMenu: menu.showMenu,
  hideMenu: menu.hideMenu,
  showMenuIcn: menu.showMenuIcn,
  hideMenuIcn: menu.hideMenuIcn,
  openOvrly: menu.openOvrly,
  closeOvrly: menu.closeOvrly,
  checkMenu: menu.checkMenu,
  getWidth: menu.getWidth,
  getHeight: menu.getHeight,
  routeSwitch: menu.routeSwitch,
  launchGal,
  openBrowser,
  openFile,
  getDeviceID: () => device.info.uuid,
  getVersion: () => '',
  checkIfWeb: () => false,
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
  Object.assign(window, services);
  Object.defineProperties(window, {
    loginCookieString: { get: () => opened.cookies },
    isInternet: { get: () => services.connection.online },
  });
}
