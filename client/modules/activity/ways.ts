/**
 * The way from any screen to an entry of the home, for an account that has it there. The table of entries knows all
 * screens, so no screen can import it.
 */
import type { EntryName } from './entries.ts';

type Way = (() => unknown) | undefined;
let find: (name: EntryName) => Way = () => undefined;
export function leadBy(finder: typeof find) {
  find = finder;
}
export const wayTo = (name: EntryName): Way => find(name);
