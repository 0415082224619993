/**
 * Texts that are being written, by name: they are still there when the person, or the page, comes back. A form that begins
 * by a name (`form.begin`) and a composer with a `draft` keep theirs here.
 */
import { storage } from '../device/storage.ts';
import { account } from '../frame/session.ts';

const texts = new Map<string, string>();
const keyOf = (name: string) => `draft ${account.id} ${name}`;

/** What is written under a name is one entry, until it was sent or given up. */
export const entryOf = (name: string) => `${account.id} ${name}`;
export const readDraft = (name: string) => texts.get(name) ?? storage.get(keyOf(name)) ?? '';
/** What follows a beginning in the names of drafts that outlived the page. */
export function draftsNamed(beginning: string) {
  const start = keyOf(beginning);
  return storage.keys().flatMap(key => (key.startsWith(start) ? [key.slice(start.length)] : []));
}
/** More than any call takes; longer ones would leave the device no room to open an account. */
const mostLetters = 500_000;
export function writeDraft(name: string, text: string) {
  texts.set(name, text);
  try {
    if (text && text.length <= mostLetters) storage.set(keyOf(name), text);
    else storage.remove(keyOf(name));
  } catch {
    // No room on the device: it lasts as long as the page.
  }
}
