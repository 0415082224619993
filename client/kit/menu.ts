/** The menu beside a page's screens, which only the web edition has. */
import type { Screen } from './screens.ts';
import type { MenuEntry } from './side-menu.ts';

/** Opens a screen. Once the menu has loaded, it replaces this function by one that also marks the screen's entry. */
let choose: (open: () => unknown, path?: string) => unknown = open => open();

export function startMenu(heading: string, home: Screen, entries: () => readonly MenuEntry[]) {
  // Behind `WEB`, so that the phone's edition doesn't contain the menu.
  if (WEB) {
    void import('./side-menu.ts').then(({ showSideMenu }) => {
      choose = showSideMenu(document.title, home, entries, heading);
    });
  }
}

/**
 * For a button that opens the same screen as an entry of the menu: returns a function that opens the screen and marks
 * the entry. An entry that stands for a record is found by its path through the menu, as "/pages/12".
 */
export const openViaMenu = (open: () => unknown, path?: string) => (WEB ? () => choose(open, path) : open);
