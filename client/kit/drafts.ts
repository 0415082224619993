/**
 * Drafts: texts that a person has written and not yet sent or saved. Each has a name, by which the device finds it when
 * the page is opened again. Forms (`form.openDraft`) and composers (`draft`) keep theirs here.
 */
import { draftOwner, storedDrafts } from '../device/own-drafts.ts';
import { storage } from '../device/storage.ts';
import { account } from '../frame/session.ts';
import { redraw } from './draw.ts';

/** The drafts that this page has read or written. */
const texts = new Map<string, string>();
const keyOf = (name: string) => `draft ${draftOwner(account.id)} ${name}`;

/** Identifies what is written in a draft, so that a call that is sent twice adds it once. */
export const entryOf = (name: string) => `${account.id} ${name}`;
export function readDraft(name: string) {
  const text = texts.get(name) ?? storage.readText(keyOf(name)) ?? '';
  texts.set(name, text);
  return text;
}
/** Finds the stored drafts whose names start with `beginning`, and returns the rest of each name. */
export const draftsNamed = (beginning: string) =>
  storedDrafts(account.id).flatMap(({ name }) => (name.startsWith(beginning) ? [name.slice(beginning.length)] : []));
/** What the newest form or composer with a draft does when the draft changes in another window, by the draft's name. */
const followers = new Map<string, (text: string) => void>();
export const followDraft = (name: string, follower: (text: string) => void) => followers.set(name, follower);
/**
 * On a phone only one window is used at a time. When the person goes back to another one, its forms must not still have
 * what was sent since.
 */
if (!WEB) {
  window.addEventListener('storage', ({ key, newValue }) => {
    const start = keyOf('');
    if (!key?.startsWith(start)) return;
    const name = key.slice(start.length);
    // The pages of the other modules hear of each letter too. Drawing them all again would make typing slow.
    if (!texts.has(name)) return;
    const text = newValue ?? '';
    texts.set(name, text);
    followers.get(name)?.(text);
    redraw();
  });
}

/** No call takes longer texts, and storing them could leave the device too full to open an account. */
const mostLetters = 500_000;
export function writeDraft(name: string, text: string) {
  // Nothing has changed here, but another window may have stored something else since.
  if (text === readDraft(name)) return;
  texts.set(name, text);
  try {
    // An empty or too long text is not stored, and the one before it must not come back.
    if (text && text.length <= mostLetters) storage.writeText(keyOf(name), text);
    else storage.remove(keyOf(name));
  } catch {
    // The device is full: the draft lasts as long as the page.
  }
}
