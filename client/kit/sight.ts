/** Scrolls to the top of a screen, or to a row that was added or opened: in a long list it can lie far below. */
import { drawn } from './draw.ts';
import { scrollBehavior } from './motion.ts';

/** What scrolls on the screen on view: either the whole screen, or a list within it. */
const scrollingParts = () => [...document.querySelectorAll('.screen:not(.covered) :is(.body, .scroll)')];
export function scrollToTop() {
  for (const part of scrollingParts()) part.scrollTo({ top: 0, behavior: scrollBehavior() });
}
/** Lists that have moved up, and are not back at their place yet. */
let movedUp: { part: Element; place: number; movedTo: number }[] = [];
/**
 * Called before another screen or a layer opens. Over most of them the shell hides its menu: the page is higher then, and
 * a list that was scrolled to its end moves up. The returned function moves it back, as soon as the menu has taken its
 * room again.
 */
export function keepPlaces() {
  const places = scrollingParts().map(part => {
    // From the options of a row, a question or form opens before the menu is back. The list is still to move back then.
    const earlier = movedUp.find(one => one.part === part && one.movedTo === part.scrollTop);
    return { part, place: earlier?.place ?? part.scrollTop };
  });
  return () => {
    movedUp = places
      .map(({ part, place }) => ({ part, place, movedTo: part.scrollTop }))
      .filter(({ place, movedTo }) => movedTo < place);
    const moveBack = () => {
      // A list that has scrolled to a new row meanwhile stays there.
      for (const { part, place, movedTo } of movedUp) if (part.scrollTop === movedTo) part.scrollTop = place;
      movedUp = [];
    };
    window.addEventListener('resize', moveBack, { once: true, signal: AbortSignal.timeout(1000) });
  };
}

/** Watches a covered screen, and scrolls to the new row once the person comes back to that screen. */
let waitingScroll: MutationObserver | undefined;
/** Scrolls to a row. While a form covers its screen, this waits until the person comes back. */
export function bringIntoSight(row: Element) {
  waitingScroll?.disconnect();
  const coveredScreen = row.closest('.covered');
  const scroll = () => row.scrollIntoView({ block: 'nearest' });
  if (!coveredScreen) return scroll();
  waitingScroll = new MutationObserver((_, observer) => {
    if (coveredScreen.matches('.covered')) return;
    observer.disconnect();
    scroll();
  });
  waitingScroll.observe(coveredScreen, { attributeFilter: ['class'] });
}

/** Runs a change, and scrolls to the last row that it has added to a list. */
export async function scrollToRowAddedBy(change: () => Promise<unknown>) {
  await drawn();
  const before = new Set(document.querySelectorAll('ul, li'));
  await change();
  await drawn();
  // Only rows in a list that was there before: a whole new list is not what the person has added.
  const isNew = (row: Element) => !before.has(row) && before.has(row.parentElement!);
  const added = [...document.querySelectorAll('li')].findLast(isNew);
  if (added) bringIntoSight(added);
}

/**
 * Called when a record opens beside its list, or closes again. The list then turns from a table into narrow rows, which
 * are higher, or back: without this, the person would see other rows than before.
 */
export async function keepOpenedRowInSight() {
  const openedRow = () => document.querySelector('.aside [aria-current=true]');
  const row = openedRow();
  const index = row ? [...row.parentElement!.children].indexOf(row) : -1;
  await drawn();
  const rowInTable = document.querySelectorAll('.screen:not(.covered) .records tbody tr')[index];
  (openedRow() ?? rowInTable)?.scrollIntoView({ block: 'nearest' });
}
