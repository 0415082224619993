/** What was added comes into sight: in a long list it can lie far below. */
import { drawn } from './draw.ts';

let later: MutationObserver | undefined;
/** Scrolls to a row, or does so when the person comes back to its screen from the form that added it. */
export function bringIntoSight(row: Element) {
  later?.disconnect();
  const screen = row.closest('.covered');
  const scroll = () => row.scrollIntoView({ block: 'nearest' });
  if (!screen) return scroll();
  later = new MutationObserver((_, watch) => {
    if (screen.matches('.covered')) return;
    watch.disconnect();
    scroll();
  });
  later.observe(screen, { attributeFilter: ['class'] });
}

/** The same for whatever a change adds to the lists that are there. */
export async function showAdded(change: () => Promise<unknown>) {
  await drawn();
  const before = new Set(document.querySelectorAll('ul, li'));
  await change();
  await drawn();
  const isNew = (row: Element) => !before.has(row) && before.has(row.parentElement!);
  const added = [...document.querySelectorAll('li')].findLast(isNew);
  if (added) bringIntoSight(added);
}
