/** In a wide window a menu stands beside the page's screens. A phone has none: ask `WEB` first. */
import type { Screen } from './screens.ts';
import type { MenuEntry } from './side-menu.ts';

export function startMenu(heading: string, home: Screen, entries: () => readonly MenuEntry[]) {
  // Else the phone's archive would carry it.
  if (WEB)
    void import('./side-menu.ts').then(({ showSideMenu }) => showSideMenu(document.title, home, entries, heading));
}

/** For what the first screen and the menu both lead to: opened by its entry, that is marked. */
export const byMenu = (label: string, open: () => unknown) =>
  WEB
    ? () => {
        const entries = document.querySelectorAll<HTMLButtonElement>('.side-menu button');
        const entry = [...entries].find(({ textContent }) => textContent?.trim() === label);
        return entry ? entry.click() : open();
      }
    : open;
