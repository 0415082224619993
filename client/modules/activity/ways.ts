/**
 * Lets any screen open an entry of the home. A screen can't import the table of entries itself, because that table
 * imports the screens.
 */
import type { EntryName } from './entries.ts';

/** Opens an entry of the home. Undefined if this account doesn't have the entry. */
type Way = (() => unknown) | undefined;
/** `entries.ts` replaces this function by one that looks into its table. */
let findWay: (name: EntryName) => Way = () => undefined;
export function setWayFinder(finder: typeof findWay) {
  findWay = finder;
}
export const wayTo = (name: EntryName): Way => findWay(name);
