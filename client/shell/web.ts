/** The shell of the web edition: sign-in and the account list, or the modules of the open account on its site. */
import './web.css';
import { html } from 'lit-html';
import type { Account } from '../../contract/records.ts';
import { device } from '../device/device.ts';
import { kept } from '../device/kept.ts';
import { mount } from '../kit/draw.ts';
import { icon } from '../kit/icons.ts';
import { accountList, contactScreen, logOut, refresh } from './accounts.ts';
import { onBackKey } from './back.ts';
import { chrome } from './chrome.ts';
import { openDatabase } from './database.ts';
import { unsentHere } from './forget.ts';
import { followServer } from './news.ts';
import { openAccount, signInAgain } from './open.ts';
import { people } from './people.ts';
import { view } from './screens.ts';
import { connection } from './server.ts';
import { offerServices } from './services.ts';
import { open, signedInMark, signInScreens } from './signin.ts';
import { forgetSite, goToLastSite, isSite, ownAccount, watchSession } from './sites.ts';

const [home, above] = ['home', 'above'].map(id => document.getElementById(id)!);
const screens = { ...signInScreens, accounts: accountList, contact: contactScreen };

/** `forgets` when the person wants to leave; a new build only asks for a new sign-in. */
function leave(forgets: boolean) {
  // The page that comes back must not log out again.
  history.replaceState(null, '', '/login');
  void logOut(forgets);
}
/** What was not sent has nobody to wait for on a shared computer. */
const unsent = location.pathname === '/logout' && people.number ? unsentHere() : '';
const leaveQuestion = () => html`
  <div class="layer box"><div class="panel" role="dialog" aria-modal="true" aria-label="Log Out">
    <p class="of-what danger">Not sent yet: ${unsent}</p>
    <p class="ask">Log Out deletes what was not sent. Are you sure ?</p>
    <div class="answers"><button class="main soft" autofocus @click=${() => location.replace('/login')}>No</button>
      <button class="main danger" @click=${() => leave(true)}>Yes</button></div></div></div>`;

const signInPage = () => html`
  <div class="welcome"><img src="/icon.svg" alt=""><b>Orvellium</b>
    <p>Notices, chat, learning, fees and the office.</p></div>
  <main>${screens[view.screen]?.()}</main>`;
function showSignIn() {
  if (location.pathname !== '/login') forgetSite();
  else if (people.number && goToLastSite()) return;
  if (people.number) {
    view.screen = 'accounts';
    watchSession();
    void refresh(true);
  } else open('number');
  mount(home!, () => (view.inModules ? undefined : signInPage()));
}

async function showSite(account: Account) {
  document.title = `${account.organisationName} – Orvellium`;
  watchSession();
  device.onBack(onBackKey);
  // What the window itself opens goes by the account that was opened last.
  window.addEventListener('focus', () => void signInAgain());
  await openAccount(account);
  // The list says why, and has the accounts as they are now.
  if (!view.inModules && connection.online) window.cmnLogOut();
}

offerServices();
openDatabase();
const leaveLink = () => html`<a class="log-out" href="/logout">${icon('logout')}<span>Log Out</span></a>`;
mount(above!, () => html`${chrome()}${view.inModules ? leaveLink() : ''}${unsent ? leaveQuestion() : ''}`);
const account = ownAccount();
if (location.pathname === '/logout') unsent || leave(true);
else if (people.number && kept.get('logoutdt') !== signedInMark) leave(false);
else if (!isSite()) showSignIn();
else if (account && people.number) void showSite(account);
else window.cmnLogOut();
followServer();
