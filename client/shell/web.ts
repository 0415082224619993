/** Starts the web edition: the page with the sign-in and the account list, or the site with an account's modules. */
import './web.css';
import { html } from 'lit-html';
import { device } from '../device/device.ts';
import * as keys from '../device/keys.ts';
import { takeOverDrafts } from '../device/own-drafts.ts';
import { storage } from '../device/storage.ts';
import { mount } from '../kit/draw.ts';
import { icon } from '../kit/icons.ts';
import { accountList, contactScreen, refreshAccounts } from './accounts.ts';
import { onBackKey } from './back.ts';
import { chrome, showToast } from './chrome.ts';
import { openDatabase } from './database.ts';
import { documentView } from './documents.ts';
import { finishForgetting } from './forget.ts';
import { askToLogOut, isAskingToLogOut, logOut, logOutQuestion } from './leaving.ts';
import { followServer } from './news.ts';
import { openAccount, signInAgain } from './open-account.ts';
import { people, updateDeployment } from './people.ts';
import { view } from './screens.ts';
import { connection } from './server.ts';
import { offerFunctionsToModules } from './services.ts';
import { openSignInScreen, signInScreens } from './signin.ts';
import { accountOfWindow, forgetSite, isNewBuild, isSite, watchSession } from './sites.ts';
import { goToAccounts } from './ways-out.ts';

/* The modules' iframes, the sign-in page, and what lies above both, such as an open file. */
const [frames, signInArea, above] = ['frames', 'home', 'above'].map(id => document.getElementById(id)!);
const screens = { ...signInScreens, accounts: accountList, contact: contactScreen };

/** Whether the app is installed in this browser. It shares the sign-in with the web edition. */
const hasApp = !!storage.readText(keys.appRoot);
/** The page that installs the app on a phone. */
const installPage = `${window.OVConfig.account}/`;
const signInPage = () => html`
  <div class="welcome"><img src="/icon.svg" alt=""><b>Orvellium</b>
    <p>Notices, chat, learning, fees and the office.</p></div>
  <main>${screens[view.screen]?.()}
    <a class="app-link" href=${installPage} target="_blank" rel="noopener">Download App</a></main>`;
function showSignIn() {
  document.title = 'Orvellium - Login';
  // Somebody who has left a site for the account list is not sent back to the site at the next visit.
  if (location.pathname === '/switch') forgetSite();
  if (people.signedInNumber) {
    view.screen = 'accounts';
    watchSession();
    void refreshAccounts({ silent: true });
  } else {
    openSignInScreen('number');
    // A window that was open during a Log Out in another one may have stored something after that.
    void finishForgetting().catch(console.error);
    // Once somebody has signed in in another window, this one shows the accounts too.
    window.addEventListener('storage', ({ key, newValue }) => {
      if (key === keys.signedInNumber && newValue) location.reload();
    });
  }
  mount(signInArea!, () => (view.inModules ? undefined : signInPage()));
  openDatabase();
}

async function showSite() {
  const account = await accountOfWindow();
  if (account) {
    document.title = `${account.organisationName} – Orvellium`;
    watchSession();
    device.onBack(onBackKey);
    // Another window may have opened another account meanwhile, and the server sends files only for the latest one.
    window.addEventListener('focus', () => {
      void signInAgain();
    });
    await takeOverDrafts(account.id).catch(console.error);
    await openAccount(account);
  }
  if (view.inModules) return;
  // The account could not be opened. The account list loads the accounts again and shows what has changed.
  if (await connection.check()) return goToAccounts();
  showToast('No internet connection.');
  connection.onChange(() => location.reload());
}

offerFunctionsToModules();
const logOutLink = (isCovered: boolean) =>
  html`<a class="log-out" href="/logout" ?inert=${isCovered} @click=${(event: Event) => {
    event.preventDefault();
    void askToLogOut();
  }}>${icon('logout')}<span>Log Out</span></a>`;
mount(above!, () => {
  const openDocument = documentView();
  // While a file or a question is open, nothing below it can be clicked or reached by keyboard.
  const isCovered = !!openDocument || isAskingToLogOut();
  frames!.inert = signInArea!.inert = isCovered;
  return html`${chrome()}${view.inModules ? logOutLink(isCovered) : ''}${openDocument}${logOutQuestion()}`;
});
if (location.pathname === '/logout') void askToLogOut();
// After an update people have to sign in again. Unlike the button "Log Out", this keeps what they have not sent yet. A
// phone that also has the app stays signed in: the app in the same browser would be signed out too.
else if (isNewBuild() && people.signedInNumber && !hasApp) void logOut();
else if (isSite()) void showSite();
else showSignIn();
followServer();
void updateDeployment();
