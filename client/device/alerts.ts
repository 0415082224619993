/** Notifications that a phone shows while the app is closed. Browsers without a push service go without them. */
import type { AlertTarget } from '../../contract/topics.ts';
import { readOpenAccount } from './accounts.ts';
import { storage } from './storage.ts';

const isSupported = !WEB && 'PushManager' in window && 'Notification' in window;
/** True on phones that have a push service only for apps on the home screen. */
const needsHomeScreen = !WEB && !isSupported && (navigator as { standalone?: boolean }).standalone === false;
/** The storage key of the person's answer to whether notifications are wanted: "yes" or "no". */
const answerKey = 'alerts';
/**
 * The account and the module of the notification that opened the app, "account=12&word=chat". Empty if none has.
 * It is read at once, because the shell soon changes the page's address.
 */
const tappedNotification = location.hash.slice(1);

async function subscribe() {
  // The server for accounts also keeps the push subscriptions.
  const server = window.OVConfig.account;
  const { pushManager } = await navigator.serviceWorker.ready;
  const applicationServerKey = await (await fetch(`${server}/push/key`)).text();
  const createSubscription = () => pushManager.subscribe({ userVisibleOnly: true, applicationServerKey });
  const subscription = await createSubscription().catch(async () => {
    // Browsers refuse a new key while they have a subscription with another one. That happens when the server has lost
    // its data, and with them the old key.
    await (await pushManager.getSubscription())?.unsubscribe();
    return createSubscription();
  });
  const { endpoint: address, keys } = subscription.toJSON();
  const { ok } = await fetch(`${server}/push`, {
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

/** Removes those of the app's notifications from the phone for which `isMeant` returns true. */
async function removeNotifications(isMeant: (target: AlertTarget) => boolean) {
  const worker = await navigator.serviceWorker.ready;
  for (const notification of await worker.getNotifications()) {
    if (isMeant(notification.data)) notification.close();
  }
}

export const alerts = {
  isSupported,
  needsHomeScreen,
  homeScreenHint:
    'This phone shows news of a closed app that is on its home screen: tap Share, then "Add to Home Screen".',
  /** Whether to ask if notifications are wanted. Nobody who has answered is asked again. */
  get canAsk() {
    const canBeAllowed = needsHomeScreen || (isSupported && Notification.permission !== 'denied');
    return canBeAllowed && !storage.readText(answerKey);
  },
  get areOn() {
    return isSupported && Notification.permission === 'granted' && storage.readText(answerKey) === 'yes';
  },
  /**
   * Turns notifications on or off. If that fails, returns what the person can do. Call it from a tap: browsers ask for
   * their own permission only then.
   */
  async answer(wanted: boolean): Promise<string | undefined> {
    // The answer stays "no" if the browser denies its permission or the subscription fails.
    storage.writeText(answerKey, 'no');
    if (!isSupported) return wanted ? alerts.homeScreenHint : undefined;
    try {
      if (!wanted) {
        await unsubscribe();
        return undefined;
      }
      if ((await Notification.requestPermission()) !== 'granted')
        return 'Please allow notifications in the settings of your browser.';
      await subscribe();
      storage.writeText(answerKey, 'yes');
      return undefined;
    } catch (error) {
      console.error(error);
      return 'This could not be changed. Please try again later.';
    }
  },
  /** Subscribes again after a start or a sign-in, if the person wants notifications. */
  subscribeAgain() {
    if (isSubscribed || !alerts.areOn) return;
    isSubscribed = true;
    void subscribe().catch(error => {
      isSubscribed = false;
      console.error(error);
    });
  },
  /** Removes all notifications and the subscription when the person signs out. */
  async removeAll() {
    if (!isSupported) return;
    await removeNotifications(() => true);
    await unsubscribe();
  },
  /** Removes the notifications of accounts that are gone. `accounts` has the ids of those that the person still has. */
  removeOfEnded(accounts: readonly string[]) {
    if (isSupported) void removeNotifications(target => !accounts.includes(target.account));
  },
  /**
   * Removes the open account's notifications of a module whose news are on view now. If these are only the news about one
   * record, such as the messages of a group, its id is in `record`.
   */
  removeSeen(word: AlertTarget['word'], record?: string) {
    if (!isSupported || document.hidden) return;
    const openAccount = readOpenAccount()?.id;
    void removeNotifications(
      target =>
        target.account === openAccount && target.word === word && (record === undefined || target.about === record),
    );
  },
  /** Calls the listener for each tapped notification, also for the one that has opened the app. */
  onTap(listener: (target: AlertTarget) => void) {
    if (!isSupported) return;
    if (tappedNotification) {
      listener(Object.fromEntries(new URLSearchParams(tappedNotification)) as unknown as AlertTarget);
    }
    navigator.serviceWorker.addEventListener('message', ({ data }) => listener(data));
  },
};
