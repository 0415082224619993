/** In a wide window a menu stands beside the page's screens; a phone never loads it. */

import { shell } from '../frame/shell.ts';
import type { Screen } from './screens.ts';
import type { MenuEntry } from './side-menu.ts';

export function startMenu(home: Screen, entries: () => readonly MenuEntry[]) {
  if (shell.checkIfWeb?.())
    void import('./side-menu.ts').then(({ showSideMenu }) => showSideMenu(document.title, home, entries));
}
