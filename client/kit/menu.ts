/** In a wide window a menu stands beside the page's screens. A phone has none: ask `WEB` first. */
import type { Screen } from './screens.ts';
import type { MenuEntry } from './side-menu.ts';

/** Opens as the menu's own entry does, once there is a menu. */
let choose = (open: () => unknown) => open();

export function startMenu(heading: string, home: Screen, entries: () => readonly MenuEntry[]) {
  // A phone has no such menu, and its archive does not carry one.
  if (WEB) {
    void import('./side-menu.ts').then(({ showSideMenu }) => {
      choose = showSideMenu(document.title, home, entries, heading);
    });
  }
}

/** For what the first screen and the menu both lead to: opened by its entry, that is marked. */
export const openViaMenu = (open: () => unknown) => (WEB ? () => choose(open) : open);
