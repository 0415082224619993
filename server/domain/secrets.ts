/** Opaque ids, keys and hashes. */
import { createHash, createHmac, randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { persistentValue } from '../store/store.ts';
import { hashInTurn } from './budget.ts';

let key = '';
/** Signs a text: only this server can make the same letters of it. */
export const signature = (text: string) => {
  key ||= persistentValue('key', () => randomBytes(32).toString('hex'));
  return createHmac('sha256', key).update(text).digest('base64url').slice(0, 16);
};

/** An id that nobody else can make up: kind and value of what it stands for, signed. */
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
/** Opaque ids by what they stand for: a reply names the same group and people again and again. */
const madeIds = new Map<string, string>();
/** What an opaque id of this kind stands for, or nothing. */
export function reveal(kind: string, id: string): string | undefined {
  const text = id.slice(0, -16);
  if (!areEqual(id.slice(-16), signature(text))) return undefined;
  const [found, ...rest] = Buffer.from(text, 'base64url').toString().split(':');
  return found === kind ? rest.join(':') : undefined;
}

/** Takes as long for a nearly right secret as for any other: so nobody finds it letter by letter. */
export function areEqual(secret: string, other: string) {
  const bytes = Buffer.from(secret);
  const others = Buffer.from(other);
  return bytes.length === others.length && timingSafeEqual(bytes, others);
}
export const randomKey = () => randomBytes(24).toString('base64url');
/** For long random keys: fast, since nobody can guess them. */
export const fingerprint = (secret: string) => createHash('sha256').update(secret).digest('base64url');

const derive = promisify(scrypt) as (secret: string, salt: string, length: number) => Promise<Buffer>;
const slowHash = async (who: string, code: string, salt: string) =>
  (await hashInTurn(who, () => derive(code, salt, 24))).toString('base64url');
/** For what people can type: slow, salted and in turn. `who`: the number, or the stranger, whose turn it takes. */
export async function hashCode(who: string, code: string) {
  const salt = randomBytes(12).toString('base64url');
  return `${salt}.${await slowHash(who, code, salt)}`;
}
export async function matchesCode(who: string, code: string, hash: string) {
  const [salt = '', rest = ''] = hash.split('.');
  return areEqual(await slowHash(who, code, salt), rest);
}
