/**
 * Drafts: texts that a person has written and not yet sent or saved. Each has a name, by which the device finds it when
 * the page is opened again. Forms (`form.openDraft`) and composers (`draft`) keep theirs here.
 */
import { storage } from '../device/storage.ts';
import { account } from '../frame/session.ts';

const texts = new Map<string, string>();
const keyOf = (name: string) => `draft ${account.id} ${name}`;

/** Identifies what is written in a draft, so that a call that is sent twice adds it once. */
export const entryOf = (name: string) => `${account.id} ${name}`;
export const readDraft = (name: string) => texts.get(name) ?? storage.readText(keyOf(name)) ?? '';
/** Finds the stored drafts whose names start with `beginning`, and returns the rest of each name. */
export function draftsNamed(beginning: string) {
  const start = keyOf(beginning);
  const keys = storage.keys().filter(key => key.startsWith(start));
  return keys.map(key => key.slice(start.length));
}
/** No call takes longer texts, and storing them could leave the device too full to open an account. */
const mostLetters = 500_000;
export function writeDraft(name: string, text: string) {
  texts.set(name, text);
  try {
    // An empty or too long text is not stored, and the one before it must not come back.
    if (text && text.length <= mostLetters) storage.writeText(keyOf(name), text);
    else storage.remove(keyOf(name));
  } catch {
    // The device is full: the draft lasts as long as the page.
  }
}
