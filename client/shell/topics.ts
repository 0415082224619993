/**
 * Subscribes the device to push messages for the person's accounts. Each message is sent to a topic, which stands for
 * some people, such as the students of a class.
 */
import type { Account } from '../../contract/records.ts';
import { topicsOfAll } from '../../contract/topics.ts';
import { alerts } from '../device/alerts.ts';
import * as keys from '../device/keys.ts';
import { push } from '../device/push.ts';
import { storage } from '../device/storage.ts';

const topicOfEverybody = () => `${window.OVConfig.topicPrfx}ovall`;

/** Subscribes to the topics of these accounts, and unsubscribes from those of accounts that are gone. */
export function followAccounts(accounts: readonly Account[]) {
  const topics = topicsOfAll(accounts, window.OVConfig.topicPrfx);
  const before = storage.read<string[]>(keys.accountTopics) ?? [];
  push.subscribe(topics.filter(topic => !before.includes(topic)));
  push.unsubscribe(before.filter(topic => !topics.includes(topic)));
  storage.write(keys.accountTopics, topics);
  // Notifications for the closed app have a subscription of their own.
  alerts.subscribeAgain();
  alerts.removeOfEnded(accounts.map(({ id }) => id));
}

/** Unsubscribes at Log Out from the topics of all accounts. The device keeps only the topic that everybody has. */
export function forgetTopics() {
  void alerts.removeAll().catch(console.error);
  const topics = storage.read<string[]>(keys.accountTopics);
  if (!topics) return;
  const topicsOfAccounts = topics.filter(topic => topic !== topicOfEverybody());
  push.unsubscribe(topicsOfAccounts);
  if (WEB) unsubscribeOtherPages(topicsOfAccounts);
  storage.remove(keys.accountTopics);
}
/**
 * Other pages of the same domain may have registered this browser with a push service. Without this call the next
 * person at the computer would get the messages of the person who has signed out.
 */
function unsubscribeOtherPages(topics: readonly string[]) {
  // The cookie "rmtopics" tells those pages that the topics are gone. In "fbtoken" they have stored the browser's token
  // for the push service.
  window.setCookie('rmtopics', '1', 365);
  const token = window.getCookie('fbtoken').replaceAll('"', '');
  if (!token || !topics.length) return;
  void fetch(`${window.OVConfig.ux}/appweb/unsubscribeFCM.php`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
    body: `token=${token}&topic=${topics.join(',')}`,
    keepalive: true,
  }).catch(console.error);
}
