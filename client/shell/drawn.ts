/**
 * The account list as it was drawn at the last start: the next one shows it at once, before the shell's script has come.
 * A tap in that moment counts.
 */
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';

const key = 'drawn';
interface Drawn {
  number: string;
  list: string;
  /** The edition's colour, as the settings put it on the page. */
  look: string;
}

export function keepDrawn(home: HTMLElement) {
  const list = home.innerHTML.replace(/<!--.*?-->/g, '');
  const look = document.documentElement.style.cssText;
  storage.write(key, { number: storage.get(keys.signedInNumber) ?? '', list, look } satisfies Drawn);
}

export function showDrawn(home: HTMLElement) {
  const last = storage.read<Drawn>(key);
  if (!last?.number || last.number !== storage.get(keys.signedInNumber)) return false;
  document.documentElement.style.cssText = last.look;
  home.innerHTML = last.list;
  // The listener is on the list and not on its place, so it goes with the list.
  home.firstElementChild?.addEventListener('click', ({ target }) => {
    for (const button of buttons(home)) button.toggleAttribute('data-tapped', button.contains(target as Node));
  });
  return true;
}
const buttons = (home: HTMLElement) => [...home.querySelectorAll('button')];
const labelOf = (button?: HTMLElement) => (button?.querySelector('b') ?? button)?.textContent;

/** Draws the real list where the kept one stood, and taps there what was tapped meanwhile. */
export function replaceDrawn(home: HTMLElement, draw: () => void) {
  // A finger is down: a button that went now would never be clicked.
  if (home.querySelector(':active')) {
    setTimeout(replaceDrawn, 20, home, draw);
    return;
  }
  const shown = buttons(home);
  const at = shown.findIndex(button => button.hasAttribute('data-tapped'));
  home.replaceChildren();
  draw();
  const tapped = buttons(home)[at];
  if (tapped && labelOf(tapped) === labelOf(shown[at])) tapped.click();
}
