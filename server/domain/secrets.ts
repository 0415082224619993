/** Makes and checks the keys of records, random keys, and hashes of keys and passwords. */
import { createHash, createHmac, randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { persistentValue } from '../store/store.ts';
import { hashInTurn } from './budget.ts';

let signingKey = '';
const signatureLength = 16;
/** The signature of a text, which only this server can make. */
export const signature = (text: string) => {
  signingKey ||= persistentValue('key', () => randomBytes(32).toString('hex'));
  return createHmac('sha256', signingKey).update(text).digest('base64url').slice(0, signatureLength);
};

/** Caches keys of records by their content, as "member:12", because replies name the same people again and again. */
const cachedKeys = new Map<string, string>();
/**
 * The key of a record, which nobody else can make up: `signedKey('member', 12)` is the key of account 12. Everybody can
 * decode its content, so it must not contain secrets.
 */
export const signedKey = (kind: string, id: string | number) => {
  const content = `${kind}:${id}`;
  let key = cachedKeys.get(content);
  if (!key) {
    const text = Buffer.from(content).toString('base64url');
    key = `${text}${signature(text)}`;
    if (cachedKeys.size > 50_000) cachedKeys.clear();
    cachedKeys.set(content, key);
  }
  return key;
};
/** The `id` from which `signedKey` made a key. Undefined when the signature is wrong or the kind is another one. */
export function idOfKey(kind: string, key: string): string | undefined {
  const text = key.slice(0, -signatureLength);
  if (!areEqual(key.slice(-signatureLength), signature(text))) return undefined;
  const content = Buffer.from(text, 'base64url').toString();
  return content.startsWith(`${kind}:`) ? content.slice(kind.length + 1) : undefined;
}

/**
 * Compares secrets in a time that doesn't depend on the letters, so that nobody can guess a secret letter by letter.
 */
export function areEqual(secret: string, other: string) {
  const bytes = Buffer.from(secret);
  const others = Buffer.from(other);
  return bytes.length === others.length && timingSafeEqual(bytes, others);
}
export const randomKey = () => randomBytes(24).toString('base64url');
/** A fast hash for long random keys. Codes and passwords that people type need `hashCode`. */
export const fingerprint = (secret: string) => createHash('sha256').update(secret).digest('base64url');

interface Queued {
  queue: string;
}
/**
 * A slow, salted hash for codes and passwords that people type. The hashes of one `queue` are made one after the other, so
 * that nobody can keep the server busy with them. Mostly each mobile number has a queue of its own.
 */
export async function hashCode(code: string, { queue }: Queued) {
  const salt = randomBytes(12).toString('base64url');
  return `${salt}.${await slowHash(code, salt, queue)}`;
}
export async function matchesCode(code: string, hash: string, { queue }: Queued) {
  const [salt = '', expected = ''] = hash.split('.');
  return areEqual(await slowHash(code, salt, queue), expected);
}
const derive = promisify(scrypt) as (secret: string, salt: string, length: number) => Promise<Buffer>;
async function slowHash(code: string, salt: string, queue: string) {
  const hash = await hashInTurn(queue, () => derive(code, salt, 24));
  return hash.toString('base64url');
}
