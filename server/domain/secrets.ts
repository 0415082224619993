/** Opaque ids, keys and hashes. */
import { createHash, createHmac, randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { keptValue } from '../store/store.ts';
import { hashInTurn } from './budget.ts';

let key = '';
/** What only this server can make of a text. */
export const signature = (text: string) => {
  key ||= keptValue('key', () => randomBytes(32).toString('hex'));
  return createHmac('sha256', key).update(text).digest('base64url').slice(0, 16);
};

/** An id that only this server can issue: its kind and value, signed. */
export const opaque = (kind: string, id: string | number) => {
  const name = `${kind}:${id}`;
  let found = madeIds.get(name);
  if (!found) {
    const text = Buffer.from(name).toString('base64url');
    found = `${text}${signature(text)}`;
    if (madeIds.size > 50_000) madeIds.clear();
    madeIds.set(name, found);
  }
  return found;
};
/** A reply names the same group and people again and again. */
const madeIds = new Map<string, string>();
/** What an opaque id of this kind stands for, or nothing. */
export function reveal(kind: string, id: string): string | undefined {
  const text = id.slice(0, -16);
  if (!areEqual(id.slice(-16), signature(text))) return undefined;
  const [found, ...rest] = Buffer.from(text, 'base64url').toString().split(':');
  return found === kind ? rest.join(':') : undefined;
}

export function areEqual(a: string, b: string) {
  const x = Buffer.from(a);
  const y = Buffer.from(b);
  return x.length === y.length && timingSafeEqual(x, y);
}
export const randomKey = () => randomBytes(24).toString('base64url');
/** For long random keys: fast, since nobody can guess them. */
export const fingerprint = (secret: string) => createHash('sha256').update(secret).digest('base64url');

const derive = promisify(scrypt) as (secret: string, salt: string, length: number) => Promise<Buffer>;
const slowHash = async (who: string, code: string, salt: string) =>
  (await hashInTurn(who, () => derive(code, salt, 24))).toString('base64url');
/** For what people can type: slow and salted, in the turn of a number or of somebody unknown. */
export async function hashCode(who: string, code: string) {
  const salt = randomBytes(12).toString('base64url');
  return `${salt}.${await slowHash(who, code, salt)}`;
}
export async function matchesCode(who: string, code: string, hash: string) {
  const [salt = '', rest = ''] = hash.split('.');
  return areEqual(await slowHash(who, code, salt), rest);
}
