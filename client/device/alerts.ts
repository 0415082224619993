/** News on a phone whose app is closed. Where a browser has no push service, nobody is asked, and nothing is missing. */
import type { AlertPlace } from '../../contract/topics.ts';
import { readOpenAccount } from './accounts.ts';
import { storage } from './storage.ts';

const isThere = !WEB && 'PushManager' in window && 'Notification' in window;
/** Some phones have one for apps on the home screen alone. */
const needsHome = !WEB && !isThere && (navigator as { standalone?: boolean }).standalone === false;
/** "yes" or "no", as the person who is signed in has answered. */
const answered = 'alerts';
/** What the app was opened for. The shell soon gives the page an address without it. */
const tapped = location.hash.slice(1);

async function subscribe() {
  const { account } = window.OVConfig;
  const { pushManager } = await navigator.serviceWorker.ready;
  const applicationServerKey = await (await fetch(`${account}/push/key`)).text();
  const ask = () => pushManager.subscribe({ userVisibleOnly: true, applicationServerKey });
  const subscription = await ask().catch(async () => {
    // The browser may still know the key of a server that has lost its data since.
    await (await pushManager.getSubscription())?.unsubscribe();
    return ask();
  });
  const { endpoint: address, keys } = subscription.toJSON();
  const { ok } = await fetch(`${account}/push`, {
    method: 'POST',
    credentials: 'include',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ address, key: keys!.p256dh, secret: keys!.auth }),
  });
  if (!ok) throw new Error('The server does not know this push service.');
}
let isSubscribed = false;
async function unsubscribe() {
  isSubscribed = false;
  const { pushManager } = await navigator.serviceWorker.ready;
  await (await pushManager.getSubscription())?.unsubscribe();
}

/** Takes away what the phone shows, or that of one place. */
async function clear(place?: AlertPlace) {
  const worker = await navigator.serviceWorker.ready;
  for (const notification of await worker.getNotifications()) {
    const { account, word }: AlertPlace = notification.data;
    if (!place || (account === place.account && word === place.word)) notification.close();
  }
}

export const alerts = {
  isThere,
  needsHome,
  toHome: 'This phone shows news of a closed app that is on its home screen: tap Share, then "Add to Home Screen".',
  /** Everybody is asked once. */
  get canAsk() {
    return (needsHome || (isThere && Notification.permission !== 'denied')) && !storage.get(answered);
  },
  get areOn() {
    return isThere && Notification.permission === 'granted' && storage.get(answered) === 'yes';
  },
  /** Has to follow a tap: then the browser asks too. Answers whether it is as the person wants. */
  async answer(wanted: boolean) {
    storage.set(answered, 'no');
    if (!isThere) return !wanted;
    if (!wanted) await unsubscribe();
    else if ((await Notification.requestPermission()) !== 'granted') return false;
    else {
      await subscribe();
      storage.set(answered, 'yes');
    }
    return true;
  },
  /** Somebody is signed in, and may have said yes before. */
  begin() {
    if (isSubscribed || !alerts.areOn) return;
    isSubscribed = true;
    void subscribe().catch(console.error);
  },
  async end() {
    if (!isThere) return;
    await clear();
    await unsubscribe();
  },
  /** The open account's news of this kind are on view. */
  see(word: AlertPlace['word']) {
    const account = isThere && !document.hidden && readOpenAccount()?.id;
    if (account) void clear({ account, word });
  },
  /** Hears where a tapped notification leads, also when it has opened the app. */
  onTap(listener: (place: AlertPlace) => void) {
    if (!isThere) return;
    if (tapped) listener(Object.fromEntries(new URLSearchParams(tapped)) as unknown as AlertPlace);
    navigator.serviceWorker.addEventListener('message', ({ data }) => listener(data));
  },
};
