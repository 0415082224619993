/** In a wide window a menu stands beside the page's screens. A phone has none: ask `WEB` first. */
import type { Screen } from './screens.ts';
import type { MenuEntry } from './side-menu.ts';

/** Opens something, and marks its entry in the menu once the menu has loaded. */
let choose = (open: () => unknown) => open();

export function startMenu(heading: string, home: Screen, entries: () => readonly MenuEntry[]) {
  // A phone has no such menu, and its archive does not carry one.
  if (WEB) {
    void import('./side-menu.ts').then(({ showSideMenu }) => {
      choose = showSideMenu(document.title, home, entries, heading);
    });
  }
}

/** For a button that opens the same as an entry of the menu: the returned function also marks that entry. */
export const openViaMenu = (open: () => unknown) => (WEB ? () => choose(open) : open);
