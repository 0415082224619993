/**
 * Texts that must outlive the window. The database answers later, and where it lies in memory it ends with the window:
 * until it has stored a text for good, that text lies beside it.
 */
import type { Statement } from '../device/database.ts';
import { kept } from '../device/kept.ts';
import { sql } from './cache.ts';

/** `statements` put the text into the database. Fails when there is room for it in neither place. */
export async function keepLasting(name: string, text: string, statements: readonly Statement[]) {
  let lasts = true;
  try {
    kept.set(name, text);
  } catch {
    lasts = false;
    kept.remove(name);
  }
  const { unstored = false } = await sql(statements).catch(() => ({ unstored: true }));
  if (unstored && !lasts) throw new Error('There is no room on this device.');
  // A newer one may lie there by now.
  if (!unstored && kept.get(name) === text) kept.remove(name);
}
