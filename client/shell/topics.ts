/** Keeps the device subscribed to the topics of the person's accounts. */
import type { Account } from '../../contract/records.ts';
import { topicsOfAll } from '../../contract/topics.ts';
import { kept } from '../device/kept.ts';
import { push } from '../device/push.ts';

const stored = 'ptopics';
const everybody = () => `${window.OVConfig.topicPrfx}ovall`;

/** Computed afresh each time: topics of an account that is gone go with it. */
export function followAccounts(accounts: readonly Account[]) {
  const topics = topicsOfAll(accounts, window.OVConfig.topicPrfx);
  const before = kept.read<string[]>(stored) ?? [];
  push.subscribe(topics.filter(topic => !before.includes(topic)));
  push.unsubscribe(before.filter(topic => !topics.includes(topic)));
  kept.write(stored, topics);
}

/** At log-out everything goes but the topic of everybody. */
export function forgetTopics() {
  push.unsubscribe((kept.read<string[]>(stored) ?? []).filter(topic => topic !== everybody()));
  kept.remove(stored);
}
