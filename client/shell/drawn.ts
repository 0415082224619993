/**
 * Stores the HTML of the account list, so that the next start can show the list before the shell's script has loaded. A
 * tap on the stored list is repeated on the real one.
 */
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';

const storageKey = 'drawn';
interface StoredList {
  /** The phone number that was signed in when the list was stored. */
  number: string;
  /** The HTML of the list. */
  list: string;
  /** The inline style of the page's root element, which has the edition's colour. */
  look: string;
}

export function storeAccountList(home: HTMLElement) {
  // lit-html leaves comments in the HTML that it draws. The stored list doesn't need them.
  const list = home.innerHTML.replace(/<!--.*?-->/g, '');
  const look = document.documentElement.style.cssText;
  storage.write(storageKey, { number: storage.readText(keys.signedInNumber) ?? '', list, look } satisfies StoredList);
}

/** Draws the stored list. Returns false when there is none for the number that is signed in. */
export function showStoredList(home: HTMLElement) {
  const stored = storage.read<StoredList>(storageKey);
  if (!stored?.number || stored.number !== storage.readText(keys.signedInNumber)) return false;
  document.documentElement.style.cssText = stored.look;
  home.innerHTML = stored.list;
  // This listener is on the list itself, so it disappears when the real list replaces it.
  home.firstElementChild?.addEventListener('click', ({ target }) => {
    for (const button of buttons(home)) button.toggleAttribute('data-tapped', button.contains(target as Node));
  });
  return true;
}
const buttons = (home: HTMLElement) => [...home.querySelectorAll('button')];
/** The text by which a button is recognised. In an account's row that is only the name, which is in a `<b>`. */
const labelOf = (button?: HTMLElement) => (button?.querySelector('b') ?? button)?.textContent;

/** Draws the real list in place of the stored one, and clicks the button that was tapped on the stored list. */
export function replaceStoredList(home: HTMLElement, draw: () => void) {
  // While a finger is on a button the list has to stay: the click would be lost with the button.
  if (home.querySelector(':active')) {
    setTimeout(replaceStoredList, 20, home, draw);
    return;
  }
  const storedButtons = buttons(home);
  const tappedIndex = storedButtons.findIndex(button => button.hasAttribute('data-tapped'));
  home.replaceChildren();
  draw();
  const tapped = buttons(home)[tappedIndex];
  if (tapped && labelOf(tapped) === labelOf(storedButtons[tappedIndex])) tapped.click();
}
