/** The shell page: decides between sign-in and account list, then wakes the device. */
import './shell.css';
import { html } from 'lit-html';
import { device } from '../device/device.ts';
import { kept } from '../device/kept.ts';
import { push } from '../device/push.ts';
import { mount } from '../kit/draw.ts';
import { accountList, contactScreen, logOut, refresh } from './accounts.ts';
import { exitQuestion, onBackKey } from './back.ts';
import { chrome } from './chrome.ts';
import { type CallRecord, openDatabase, ownership } from './database.ts';
import { prepareMediaFolders } from './media.ts';
import { pageOf } from './menu.ts';
import { modules } from './modules.ts';
import { signInAgain } from './open.ts';
import { people } from './people.ts';
import { type ScreenName, view } from './screens.ts';
import { connection } from './server.ts';
import { offerServices } from './services.ts';
import { open, signedInMark, signInScreens } from './signin.ts';
import { updateModules } from './updates.ts';

/** Versions of the installed package that need no newer one from the store. */
const storeVersions = ['1.9'];
const storeListing = 'https://store.orvellium.example/';

const screens = { ...signInScreens, accounts: accountList, contact: contactScreen } as Partial<
  Record<ScreenName, () => ReturnType<typeof html>>
>;
const updatePrompt = () => html`
  <section class="screen prompt">
    <img src="/icon.svg" alt="Orvellium"><p>New Features waiting for you</p>
    <button class="main" @click=${() => device.openOutside(storeListing)}>Update Now</button>
  </section>`;
const elsewhere = () => html`
  <div class="shade"><div class="question" role="dialog" aria-modal="true" aria-label="Open in another window">
    <p>Orvellium is open in another window.</p>
    <button class="wide" @click=${useHere}>Use it here</button></div></div>`;

async function useHere() {
  // The other window may have signed in another person, or opened another account.
  if ((kept.get('autouser') ?? '') !== people.number) return location.reload();
  openDatabase();
  await signInAgain();
}

const place = document.getElementById('app')!;
const [, home, above] = ['frames', 'home', 'above'].map(id => {
  const part = Object.assign(document.createElement('div'), { id });
  place.append(part);
  return part;
});
offerServices();

if (!people.number) open('number');
else if (kept.get('logoutdt') !== signedInMark) {
  kept.set('logoutdt', signedInMark);
  void logOut();
} else view.screen = 'accounts';

mount(home!, () => (view.inModules ? undefined : view.updateApp ? updatePrompt() : screens[view.screen]?.()));
mount(above!, () => html`${chrome()}${exitQuestion()}${ownership.elsewhere ? elsewhere() : ''}`);

/** The person sees the screen first; what follows needs no eyes. */
function wakeDevice() {
  device.onBack(onBackKey);
  openDatabase();
  view.updateApp = !storeVersions.includes(kept.get('android') ?? '');
  push.onMessage(word => {
    const module = modules.find(({ push }) => push?.word === word);
    const queue = module && (pageOf(module.name)?.callQueue as unknown as CallRecord[] | undefined);
    queue?.push({ success: module!.push!.refresh, param: [] });
  });
  connection.onChange(online => {
    if (online) void signInAgain();
  });
  void prepareMediaFolders();
  void updateModules();
  if (people.number) setTimeout(() => refresh(true), 100);
}
// A hidden window paints nothing: there the timer goes first.
const painted = new Promise(done => {
  requestAnimationFrame(() => setTimeout(done));
  setTimeout(done, 500);
});
void painted.then(wakeDevice);
