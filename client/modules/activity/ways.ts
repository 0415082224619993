/**
 * The way from any screen to an entry of the home, for an account that has it there. The table of entries knows all
 * screens, so no screen can import it.
 */
import type { EntryName } from './entries.ts';

type Way = (() => unknown) | undefined;
let findWay: (name: EntryName) => Way = () => undefined;
export function setWayFinder(finder: typeof findWay) {
  findWay = finder;
}
export const wayTo = (name: EntryName): Way => findWay(name);
