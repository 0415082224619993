/** Starts the app on a phone: draws the sign-in or the account list, and then starts everything that can wait. */
import './shell.css';
import { html } from 'lit-html';
import { readOpenAccount } from '../device/accounts.ts';
import { wasPickingInterrupted } from '../device/capture.ts';
import { device } from '../device/device.ts';
import { readInstalled, shellAddress } from '../device/installed.ts';
import * as keys from '../device/keys.ts';
import { isDeviceFull } from '../device/media.ts';
import { storage } from '../device/storage.ts';
import { mount } from '../kit/draw.ts';
import { accountList, contactScreen, refreshAccounts } from './accounts.ts';
import { exitQuestion, onBackKey } from './back.ts';
import { chrome, showToast } from './chrome.ts';
import { databaseState, openDatabase } from './database.ts';
import { replaceStoredList, storeAccountList } from './drawn.ts';
import { finishForgetting } from './forget.ts';
import { isAskingToLogOut, logOut, logOutQuestion } from './leaving.ts';
import { prepareMediaFolders } from './media.ts';
import { followServer } from './news.ts';
import { opened, signInAgain } from './open-account.ts';
import { deployment, isOtherPerson, leavePersonBefore, people, updateDeployment } from './people.ts';
import { view } from './screens.ts';
import { offerFunctionsToModules } from './services.ts';
import { openSignInScreen, signInMarkValue, signInScreens } from './signin.ts';
import { updateModules } from './updates.ts';

/** The versions of the package for Android that need no update. iPhones store such a version too: see `shellAddress`. */
const currentPackages = ['1.9'];

const screens = { ...signInScreens, accounts: accountList, contact: contactScreen };
/** Nobody is asked to update if the server has no setting for the app's page in an app store. */
const isOutdated = () => !!deployment.store && !currentPackages.includes(storage.readText(keys.androidPackage) ?? '');
const updatePrompt = () => html`
  <section class="screen prompt">
    <img src="/icon.svg" alt="Orvellium"><p>New Features waiting for you</p>
    <button class="main" @click=${() => device.openOutside(deployment.store)}>Update Now</button>
  </section>`;
const otherWindowQuestion = () => html`
  <div class="layer box"><div class="panel" role="dialog" aria-modal="true" aria-label="Open in another window">
    <p class="ask">Orvellium is open in another window.</p>
    <div class="answers"><button class="main" @click=${useHere}>Use it here</button></div></div></div>`;

async function useHere() {
  // The other window may have signed in another person, or opened another account.
  if (isOtherPerson()) return location.reload();
  openDatabase();
  await signInAgain();
}

/**
 * The web edition can be open in the same browser. The person may have logged out there, or opened another account: then
 * the server ignores the calls of this window until its account is signed in again.
 */
function followWebEdition() {
  // A second window with the app asks first who goes on.
  if (databaseState.isInOtherWindow || view.isLoggingOut) return;
  if (leavePersonBefore()) return;
  if (readOpenAccount()?.id !== opened.account?.id || !opened.signedIn) void signInAgain();
}

// The service worker serves the installed app at "/" too. The window then takes the shell's own address.
if (location.pathname === '/') history.replaceState(history.state, '', shellAddress);
// The app's address has the versions of its packages in the stores: "?android=1.9&ios=1.1".
const parameters = new URLSearchParams(location.search);
for (const platform of [keys.androidPackage, keys.iosPackage]) {
  const version = parameters.get(platform);
  if (version !== null) storage.writeText(platform, version);
}
// If this entry is missing, the browser has deleted `localStorage`, but not the app's files. The installer stores it
// again.
if (!storage.readText(keys.appRoot)) location.replace('/?install');

/* The modules' iframes, the shell's own screens, and what lies above both, such as messages. */
const [frames, home, above] = ['frames', 'home', 'above'].map(id => document.getElementById(id)!);
offerFunctionsToModules();

if (!people.signedInNumber) openSignInScreen('number');
else if (storage.readText(keys.signInMark) !== signInMarkValue) {
  // The person has signed in with an older version of the app, and has to sign in again. The mark is stored first, so
  // that this happens only once.
  storage.writeText(keys.signInMark, signInMarkValue);
  void logOut();
} else view.screen = 'accounts';

// The window may already show the account list as it was stored at the last start. Now the real screen replaces it.
replaceStoredList(home!, () =>
  mount(home!, () =>
    view.inModules ? undefined : html`<main>${isOutdated() ? updatePrompt() : screens[view.screen]?.()}</main>`,
  ),
);
mount(above!, () => {
  // While a question is open, nothing below it can be tapped or reached by keyboard.
  const isQuestionOpen =
    view.isAskingToExit || view.isLoggingOut || isAskingToLogOut() || databaseState.isInOtherWindow;
  frames!.inert = isQuestionOpen;
  home!.inert = isQuestionOpen;
  return html`${chrome()}${exitQuestion()}${logOutQuestion()}${databaseState.isInOtherWindow ? otherWindowQuestion() : ''}`;
});

window.addEventListener('unhandledrejection', ({ reason }) => {
  if (isDeviceFull(reason)) showToast('This device has no space left. Please free some and try again.');
});

/** Starts everything that the first screen doesn't need. */
function startBackgroundWork() {
  device.onBack(onBackKey);
  device.onPause(isPaused => {
    if (!isPaused) followWebEdition();
  });
  openDatabase();
  // The app may have been closed during a Log Out, before all data of the last person was deleted.
  if (!people.signedInNumber) void finishForgetting().catch(console.error);
  followServer();
  void updateDeployment();
  void prepareMediaFolders();
  void updateModules();
  // A private window deletes its files when nothing has read them for ten minutes.
  setInterval(() => {
    void readInstalled();
  }, 4 * 60_000);
  if (people.signedInNumber) setTimeout(() => refreshAccounts({ silent: true }), 100);
  if (wasPickingInterrupted()) {
    showToast('The app was closed while you were adding a file. If it is missing, please add it again.');
  }
  if (view.screen === 'accounts' && !view.inModules) storeAccountList(home!);
}
// A hidden window never paints, so there the timer starts the work.
const painted = new Promise(done => {
  new PerformanceObserver(done).observe({ type: 'paint', buffered: true });
  setTimeout(done, 500);
});
void painted.then(startBackgroundWork);
