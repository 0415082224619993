/** After something else has come on view: the shell's menu makes room for it, and the focus finds its place there. */
import { shell, tell } from '../frame/shell.ts';
import { drawn, redraw } from './draw.ts';
import { isOnView } from './focus.ts';
import { room } from './room.ts';
import { settings } from './settings.ts';
import { layers, screenOnTop, stack } from './stack.ts';
import { cameOnView } from './taps.ts';

/** The keyboard takes half of the screen already. */
const isSearching = () => !!document.activeElement?.matches('[type="search"], [inputmode="search"]');
/** How the shell was told to show its menu and its menu icon. */
let menuAsTold = '';
/** Tells the shell what the top screen and the layers over it leave room for, as they are drawn. */
export function updateShellMenu() {
  if (!shell.checkMenu?.(settings.item) || !stack.length) return;
  const screen = screenOnTop();
  const isFull = layers.length > 0 || !!screen.full;
  const menu = isFull || isSearching() ? 'hideMenu' : 'showMenu';
  const corner = isFull || screen.actions?.().length ? 'hideMenuIcn' : 'showMenuIcn';
  if (menuAsTold === menu + corner) return;
  menuAsTold = menu + corner;
  tell(menu);
  tell(corner);
}
/** Something else is on view. */
export function afterViewChange() {
  redraw();
  if (isOnView()) cameOnView();
  menuAsTold = '';
  updateShellMenu();
}

/** People with a screen reader hear where they are, unless the screen has put the focus somewhere itself. */
export async function focusHeading() {
  await drawn();
  const screen = document.querySelector('.screen:not(.covered)');
  if (!document.hasFocus() || screen?.contains(document.activeElement)) return;
  // At a desk a new entry is begun at once.
  const field =
    WEB && room.isWide && screen?.querySelector<HTMLInputElement>('.body :is(input, textarea):enabled:not(li *)');
  (field && !field.readOnly && !field.value ? field : screen?.querySelector('h1'))?.focus();
}
/** To what opened the thing that was closed, once it can take the focus; it may be gone, as a row that was deleted. */
export async function focusAgain(from: Element | null) {
  await drawn();
  if (document.hasFocus() && from instanceof HTMLElement && !layers.length) from.focus({ preventScroll: true });
  await focusHeading();
}
