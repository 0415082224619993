/** The way to a phone whose app is closed: the push service of its browser, which gets everything sealed for that phone. */
import { createHash } from 'node:crypto';
import webPush from 'web-push';
import { type Alert, tagOf } from '../contract/topics.ts';
import { hour } from './domain/clock.ts';
import { log } from './log.ts';
import { settings } from './settings.ts';
import { persistentValue } from './store/store.ts';

const longestWait = 10_000;
/** Seconds for which a push service keeps news for a phone that is off. */
const keptForSeconds = 24 * 60 * 60;

/** What a browser says of itself: the address for its news, and the keys that seal them. */
export interface Phone {
  address: string;
  key: string;
  secret: string;
}

/** Push services take news for a phone only from whoever holds the pair of the key that its browser was given. */
let keys: { publicKey: string; privateKey: string } | undefined;
function keyPair() {
  keys ??= JSON.parse(persistentValue('push keys', () => JSON.stringify(webPush.generateVAPIDKeys()))) as NonNullable<
    typeof keys
  >;
  return keys;
}
export const pushKey = () => keyPair().publicKey;
/** Push services want to know whom to ask about a server that sends too much. */
const contact = () => settings.origins.find(origin => /^https:/.test(origin)) ?? 'mailto:help@orvellium.example';

/** Signing takes longer than all else that a message needs, and a signature is good for twelve hours. */
const signatureLife = 6 * hour;
const signatures = new Map<string, { headers: { Authorization: string }; made: number }>();
function signatureFor(service: string) {
  const known = signatures.get(service);
  if (known && Date.now() - known.made < signatureLife) return known.headers;
  const { publicKey, privateKey } = keyPair();
  const headers = webPush.getVapidHeaders(service, contact(), publicKey, privateKey, 'aes128gcm');
  signatures.set(service, { headers, made: Date.now() });
  return headers;
}

/** The address comes from a page, which must not lead the server anywhere else. */
export function isPushService(address: string) {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  const isKnown = settings.pushServices.some(host => `.${hostname}`.endsWith(`.${host}`));
  return isKnown && (protocol === 'https:' || hostname === 'localhost');
}

/** A push service keeps only the newest message of a topic; a topic has at most 32 letters. */
const topicOf = (alert: Alert) => createHash('sha256').update(tagOf(alert)).digest('base64url').slice(0, 32);

/** Services that did not take the last message: the log tells of each once, and not for every phone. */
const failing = new Set<string>();
/** "gone": the browser wants no more news at this address. "away": another try can help. */
export async function pushTo({ address, key, secret }: Phone, alert: Alert): Promise<'taken' | 'gone' | 'away'> {
  const service = new URL(address).origin;
  try {
    const { method, headers, body } = webPush.generateRequestDetails(
      { endpoint: address, keys: { p256dh: key, auth: secret } },
      JSON.stringify(alert),
      { headers: signatureFor(service), TTL: keptForSeconds, urgency: 'high', topic: topicOf(alert) },
    );
    const answer = await fetch(address, {
      method,
      headers: headers as HeadersInit,
      body: new Uint8Array(body),
      redirect: 'manual',
      signal: AbortSignal.timeout(longestWait),
    });
    await answer.body?.cancel();
    if ([404, 410].includes(answer.status)) return 'gone';
    if (!answer.ok) throw new Error(`It answered with ${answer.status}.`);
    failing.delete(service);
    return 'taken';
  } catch (error) {
    if (!failing.has(service)) log('failed', { where: service, error });
    failing.add(service);
    return 'away';
  }
}
