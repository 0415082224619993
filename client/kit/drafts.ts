/**
 * Drafts: texts that a person has written and not yet sent or saved. Each has a name, by which the device finds it when
 * the page is opened again. Forms (`form.openDraft`) and composers (`draft`) keep theirs here.
 */
import { storage } from '../device/storage.ts';
import { connectWindows } from '../device/windows.ts';
import { account } from '../frame/session.ts';
import { redraw } from './draw.ts';

/** What this page has written, by the draft's name. */
const texts = new Map<string, string>();
/** The stored texts with which this page began. */
const storedTexts = new Map<string, string>();
const textHere = (name: string) => texts.get(name) ?? storedTexts.get(name);
const keyOf = (name: string) => `draft ${account.id} ${name}`;

/** Identifies what is written in a draft, so that a call that is sent twice adds it once. */
export const entryOf = (name: string) => `${account.id} ${name}`;
export function readDraft(name: string) {
  const ownText = texts.get(name);
  if (ownText !== undefined) return ownText;
  const storedText = storage.readText(keyOf(name)) ?? '';
  storedTexts.set(name, storedText);
  return storedText;
}
/** Finds the stored drafts whose names start with `beginning`, and returns the rest of each name. */
export function draftsNamed(beginning: string) {
  const start = keyOf(beginning);
  const keys = storage.keys().filter(key => key.startsWith(start));
  return keys.map(key => key.slice(start.length));
}
/** What the newest form or composer with a draft does when the draft changes in another window, by the draft's name. */
const followers = new Map<string, (text: string) => void>();
export const followDraft = (name: string, follower: (text: string) => void) => followers.set(name, follower);
function follow(name: string, text: string) {
  texts.set(name, text);
  followers.get(name)?.(text);
  redraw();
}
const nameOf = (key: string | null) => (key?.startsWith(keyOf('')) ? key.slice(keyOf('').length) : undefined);
const isInUse = (name: string) => texts.has(name) || storedTexts.has(name);
/**
 * On a phone only one window is used at a time. When the person goes back to another one, its forms must not still have
 * what was sent since.
 */
if (!WEB) {
  window.addEventListener('storage', ({ key, newValue }) => {
    const name = nameOf(key);
    if (name && isInUse(name)) follow(name, newValue ?? '');
  });
}

/**
 * At a computer people may write in two windows at once, so there each keeps its own texts. But a window also begins with
 * the text that another one has stored, and that must not be sent from both.
 */
const emptiedDrafts = WEB ? connectWindows('emptied drafts') : undefined;
interface EmptiedDraft {
  key: string;
  /**
   * The text that was sent or saved, and the stored one with which its window began. Missing when somebody has only
   * cleared the field to write something else there.
   */
  versions?: readonly (string | undefined)[];
}
/**
 * Whether the draft belongs to a text of this window, as "notice to", which has the recipients, belongs to "notice". A name
 * that goes on with a number is that of another record: "thread 12" doesn't belong to "thread 1".
 */
const belongsToOwnText = (name: string) =>
  [...texts].some(([other, text]) => text && name.startsWith(`${other} `) && !/\d/.test(name.slice(other.length)));
emptiedDrafts?.addEventListener('message', ({ data: { key, versions } }: MessageEvent<EmptiedDraft>) => {
  const name = nameOf(key);
  if (!name || !isInUse(name)) return;
  const isOwn = !versions || (texts.has(name) && !versions.includes(texts.get(name)));
  // The other window has removed the draft from the device, also for this one.
  if (isOwn || belongsToOwnText(name)) store(name, textHere(name) ?? '');
  else follow(name, '');
});

/** No call takes longer texts, and storing them could leave the device too full to open an account. */
const mostLetters = 500_000;
function store(name: string, text: string) {
  try {
    // An empty or too long text is not stored, and the one before it must not come back.
    if (text && text.length <= mostLetters) storage.writeText(keyOf(name), text);
    else storage.remove(keyOf(name));
  } catch {
    // The device is full: the draft lasts as long as the page.
  }
}
/** Stores a draft, or removes it when `text` is empty. `isTyping` is true for each change that the person makes in it. */
export function writeDraft(name: string, text: string, { isTyping = false } = {}) {
  const textBefore = textHere(name);
  // Nothing has changed here, but another window may have stored something else since.
  if (text === textBefore) return;
  texts.set(name, text);
  store(name, text);
  if (text || !textBefore) return;
  emptiedDrafts?.postMessage({
    key: keyOf(name),
    ...(!isTyping && { versions: [textBefore, storedTexts.get(name)] }),
  } satisfies EmptiedDraft);
  storedTexts.delete(name);
}
