/**
 * What has to be done once another screen or layer is on view: the shell shows or hides its menu, and the focus moves.
 */
import { shell, tell } from '../frame/shell.ts';
import { drawn, redraw } from './draw.ts';
import { isOnView } from './focus.ts';
import { room } from './room.ts';
import { settings } from './settings.ts';
import { layers, screenOnTop, stack } from './stack.ts';
import { noteViewChange } from './taps.ts';

/** Whether somebody is typing a search. The keyboard then takes half of the screen, so the shell hides its menu. */
const isSearching = () => !!document.activeElement?.matches('[type="search"], [inputmode="search"]');
/** What the shell was told last. It is told again only when that changes. */
let lastTold = '';
/** Has the shell show its menu and its menu icon, or hide them where a screen or layer needs their room. */
export function updateShellMenu() {
  // While the shell shows another page, that page decides about the menu. In the portal there is no such menu.
  if (!shell.checkMenu?.(settings.menuItem) || !stack.length) return;
  const screen = screenOnTop();
  const hidesMenu = layers.length > 0 || !!screen.hidesMenu;
  const menu = hidesMenu || isSearching() ? 'hideMenu' : 'showMenu';
  const menuIcon = hidesMenu || screen.actions?.().length ? 'hideMenuIcn' : 'showMenuIcn';
  if (lastTold === menu + menuIcon) return;
  lastTold = menu + menuIcon;
  tell(menu);
  tell(menuIcon);
}
/** Called after a screen or layer was opened or closed, and when the shell shows this page. */
export function afterViewChange() {
  redraw();
  // Screens can also change while the shell shows another page. Then people see nothing new.
  if (isOnView()) {
    noteViewChange();
    const isFirstScreenOnTop = stack.length === 1;
    if (isFirstScreenOnTop) tell('newsSeen', settings.frame);
  }
  // Another page may have changed the menu meanwhile, so the shell is told again.
  lastTold = '';
  updateShellMenu();
}

/**
 * Leaves out fields that don't begin a form: those in the rows of a list, such as the box for a comment under a post, and
 * those below a card that has to be read first, such as a student's answer. If something has to be chosen before the
 * field, as the subject of a homework, the list of options is returned.
 */
function firstFieldIfEmpty(screen: Element | null) {
  const fields = [
    ...(screen?.querySelectorAll<HTMLInputElement>(
      '.body :is(input, textarea, select):enabled:not(li *, .card ~ .form *)',
    ) ?? []),
  ];
  const field = fields.find(one => !one.matches('select'));
  if (!field || field.readOnly || field.value) return undefined;
  const [first] = fields;
  return first?.matches('.form select') && !first.value ? first : field;
}
/**
 * Puts the focus on the heading, so that a screen reader says it, unless the screen has put the focus somewhere itself.
 * `comesBack`: the person has seen the screen before, and has closed what was over it.
 */
export async function focusHeading({ comesBack = false } = {}) {
  await drawn();
  const screen = document.querySelector('.screen:not(.covered)');
  if (!document.hasFocus() || screen?.contains(document.activeElement)) return;
  // With a keyboard people type at once, so in wide windows the first field of an empty form has the focus. A list to
  // which somebody comes back would scroll away to its search, from the row that was just changed or deleted.
  const field = WEB && room.isWide && !comesBack ? firstFieldIfEmpty(screen) : undefined;
  (field ?? screen?.querySelector('h1'))?.focus();
}
/**
 * After a screen or layer was closed: the focus goes back to the button or row that had opened it, or to the heading if
 * that button or row is gone.
 */
export async function focusAgain(openedBy: Element | null) {
  await drawn();
  // If another layer has opened meanwhile, the focus stays there, because the screen below is inert.
  if (document.hasFocus() && openedBy instanceof HTMLElement && !layers.length) openedBy.focus({ preventScroll: true });
  await focusHeading({ comesBack: true });
}
