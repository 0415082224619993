/** Messages to people outside the app. The demo keeps them where its testers can read them; nothing else ever does. */
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { now, wireTime } from './clock.ts';

export type Channel = 'sms' | 'mail';

export function sendOut(to: string, channel: Channel, text: string) {
  // A deployment hands the message to its gateway here.
  if (!settings.demo) return;
  store.run('insert into outbox(recipient, channel, text, time) values (?, ?, ?, ?)', to, channel, text, now());
}

export const readOutbox = () =>
  store
    .all<{ to: string; channel: Channel; text: string; time: number }>(
      'select recipient as "to", channel, text, time from outbox order by id desc limit 200',
    )
    .map(message => ({ ...message, time: wireTime(message.time) }));
