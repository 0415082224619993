/**
 * Messages to people outside the app. They wait in the table `outbox` until a gateway has taken them, and are deleted
 * then. The demo has no gateway: it keeps its messages, so that testers can read them.
 */
import { canDeliver, reasonOf, sendMessage } from '../gateway.ts';
import { log } from '../log.ts';
import { settings } from '../settings.ts';
import { deploymentLock, store } from '../store/store.ts';
import { minute, now, wireTime } from './clock.ts';
import { giveBackSms } from './sms-balance.ts';

export type Channel = 'sms' | 'mail';

/** The pauses between the tries. Together they are long enough for a gateway that is down for a night. */
const pausesInMinutes = [1, 5, 15, 60, 180, 360, 720];
/** How many messages are sent at the same time. */
const mostAtOnce = 5;
/**
 * A message that a server is sending is reserved for this long. If the server ends meanwhile, another one sends the
 * message after that time.
 */
const reservationLength = 2 * minute;

/** Where people open the app, for links in messages. */
export const appAddress = () => settings.origins[0] ?? `http://localhost:${settings.port}`;

/** Whether SMS, or mails, can be sent at all. */
export const canSend = (channel: Channel) => settings.demo || canDeliver(channel);

/**
 * Stores a message. `paidRow` is the id of the row in the table `sms` that says what the branch has paid for it. The
 * demo's messages get no time for their next try, so they are never sent, even if a gateway is set for the same data
 * later: the demo's numbers may belong to real people.
 */
const addMessage = (to: string, channel: Channel, text: string, paidRow?: number) =>
  store.add('outbox', { recipient: to, channel, text, time: now(), next: settings.demo ? null : now(), sms: paidRow });

/** Sends a message once the running transaction is saved. */
export function sendOut(to: string, channel: Channel, text: string, paidRow?: number) {
  addMessage(to, channel, text, paidRow);
  store.afterCommit(() => {
    void deliver();
  });
}
/** Sends a message that would be useless later, such as a one-time password. Returns whether a gateway has taken it. */
export async function sendAtOnce(to: string, channel: Channel, text: string) {
  if (settings.demo) {
    addMessage(to, channel, text);
    return true;
  }
  return trySending(to, channel, text);
}

/**
 * Why the latest try to send an SMS or a mail has failed. Empty if it has succeeded. Each channel has its own: mails that
 * go out say nothing about the gateway for SMS, without which nobody can sign in.
 */
const lastErrors: Record<Channel, string> = { sms: '', mail: '' };
async function trySending(to: string, channel: Channel, text: string) {
  try {
    await sendMessage(to, channel, text);
    lastErrors[channel] = '';
    return true;
  } catch (error) {
    lastErrors[channel] = reasonOf(error);
    log('failed', { where: channel, error: lastErrors[channel] });
    return false;
  }
}

interface Waiting {
  id: number;
  recipient: string;
  channel: Channel;
  text: string;
  /** How many tries have failed. */
  tries: number;
  /** When the next try is due. */
  next: number;
  /**
   * The id of the row in the table `sms` that says what the branch has paid for the message. Null for mails, and for SMS
   * that cost the branch nothing.
   */
  sms: number | null;
}
/** The runs of `deliverDue` that have not ended yet. */
const senders = new Set<Promise<unknown>>();
/** Sends all messages that are due, several at a time, and waits until that is done. */
export async function deliver() {
  if (settings.demo) return;
  while (senders.size < mostAtOnce) {
    const sender: Promise<unknown> = deliverDue()
      .catch(error => log('failed', { where: 'outbox', error }))
      .finally(() => senders.delete(sender));
    senders.add(sender);
  }
  await Promise.all(senders);
}
/** Sends one message after another, until none is due. */
async function deliverDue() {
  for (let message = takeNext(); message; message = takeNext()) {
    const { id, channel, recipient, text, tries } = message;
    const isSent = await trySending(recipient, channel, text);
    const pause = pausesInMinutes[tries];
    if (isSent) store.run('delete from outbox where id = ?', id);
    else if (pause === undefined) giveUp(message);
    else store.change('outbox', id, { tries: tries + 1, next: now() + pause * minute });
  }
}
/** Deletes a message that could not be sent. If the branch has paid for it, it gets that SMS back. */
function giveUp({ id, channel, sms }: Waiting) {
  store.transaction(() => {
    const wasDeleted = store.run('delete from outbox where id = ?', id) > 0;
    if (wasDeleted && sms) giveBackSms(sms);
  });
  log('given up', { where: channel });
}
const nextDue = (channel: Channel) =>
  store.one<Waiting>('select * from outbox where channel = ? and next <= ? order by next, id limit 1', channel, now());
/**
 * Reserves the next message that is due, so that no other server sends it too. SMS come first, because there can be
 * many mails.
 */
const takeNext = () =>
  store.transaction(() => {
    const message = nextDue('sms') ?? nextDue('mail');
    if (message) store.change('outbox', message.id, { next: now() + reservationLength });
    return message;
  }, deploymentLock);

export const outboxState = (channel: Channel) => ({
  ...store.one<{ waiting: number }>(
    'select count(*) waiting from outbox where channel = ? and next is not null',
    channel,
  )!,
  lastError: lastErrors[channel],
});

export const readOutbox = () =>
  store
    .all<{ to: string; channel: Channel; text: string; time: number }>(
      'select recipient as "to", channel, text, time from outbox order by id desc limit 200',
    )
    .map(message => ({ ...message, time: wireTime(message.time) }));
