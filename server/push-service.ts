/** Sends notifications to phones through the push services of their browsers. Only the phone can decrypt them. */
import { createHash } from 'node:crypto';
import webPush from 'web-push';
import { type Alert, tagOf } from '../contract/topics.ts';
import { hour } from './domain/clock.ts';
import { log } from './log.ts';
import { settings } from './settings.ts';
import { persistentValue } from './store/store.ts';

const longestWaitMs = 10_000;
/** How long a push service keeps a notification for a phone that is off. */
const keptForSeconds = 24 * 60 * 60;

/** What a phone's browser has sent to get notifications. */
export interface Phone {
  /** The address at the push service to which its notifications are sent. */
  address: string;
  /** The browser's public key and a secret text: both are needed to encrypt a notification. */
  key: string;
  secret: string;
}

/**
 * The server's own keys. A browser gets the public one when it subscribes, and its push service then accepts only what
 * is signed with the private one.
 */
interface ServerKeys {
  publicKey: string;
  privateKey: string;
}
let cachedKeys: ServerKeys | undefined;
function serverKeys(): ServerKeys {
  cachedKeys ??= JSON.parse(persistentValue('push keys', () => JSON.stringify(webPush.generateVAPIDKeys())));
  return cachedKeys!;
}
export const pushKey = () => serverKeys().publicKey;
/** The address at which a push service can reach the people who run this server, for example when it sends too much. */
const contact = () => settings.origins.find(origin => /^https:/.test(origin)) ?? 'mailto:help@orvellium.example';

/**
 * Signing is the slowest step of sending, so a signature is used for this long. Push services accept it for 12 hours.
 */
const signatureLife = 6 * hour;
/** The newest signature for each push service, by an address such as "https://push.example". */
const signatures = new Map<string, { headers: { Authorization: string }; made: number }>();
function signatureFor(service: string) {
  const cached = signatures.get(service);
  if (cached && Date.now() - cached.made < signatureLife) return cached.headers;
  const { publicKey, privateKey } = serverKeys();
  const headers = webPush.getVapidHeaders(service, contact(), publicKey, privateKey, 'aes128gcm');
  signatures.set(service, { headers, made: Date.now() });
  return headers;
}

/** Whether an address belongs to a known push service. Pages send these addresses, and could name any other server. */
export function isPushService(address: string) {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  const isKnown = settings.pushServices.some(host => hostname === host || hostname.endsWith(`.${host}`));
  // Tests have a push service of their own on localhost, which has no https.
  return isKnown && (protocol === 'https:' || hostname === 'localhost');
}

/**
 * A text of up to 32 letters, which push services call "topic". While a phone is off, its push service keeps only the
 * newest notification with the same text.
 */
const replacementKey = (alert: Alert) => createHash('sha256').update(tagOf(alert)).digest('base64url').slice(0, 32);

/**
 * The push services whose latest notification failed. While a service is in this set, its failures are not logged
 * again: otherwise the log would get a line for every phone.
 */
const failing = new Set<string>();
/**
 * Sends a notification to a phone. Returns "taken" when the push service has accepted it, "gone" when the browser has
 * ended its subscription, and "away" when another try may succeed.
 */
export async function pushTo({ address, key, secret }: Phone, alert: Alert): Promise<'taken' | 'gone' | 'away'> {
  const service = new URL(address).origin;
  try {
    const { method, headers, body } = webPush.generateRequestDetails(
      { endpoint: address, keys: { p256dh: key, auth: secret } },
      JSON.stringify(alert),
      { headers: signatureFor(service), TTL: keptForSeconds, urgency: 'high', topic: replacementKey(alert) },
    );
    const answer = await fetch(address, {
      method,
      headers: headers as HeadersInit,
      body: new Uint8Array(body),
      // A redirect could lead to a server that `isPushService` refuses.
      redirect: 'manual',
      signal: AbortSignal.timeout(longestWaitMs),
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
