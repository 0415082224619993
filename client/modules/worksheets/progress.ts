/** Stars and rounds of worksheets that were not handed in, as the player keeps them and the chat hands them in. */
import { worksheetStars } from '../../device/keys.ts';
import { storage } from '../../device/storage.ts';

export interface Progress {
  /** Earned so far. */
  stars: number;
  /** How often the worksheet was done. */
  rounds: number;
}
/** Pages that are installed on their own read these names. */
type Kept = Record<string, { s: number; d: number }>;
const readAll = () => storage.read<Kept>(worksheetStars) ?? {};

/** `work` is the name under which a student's work at a homework is kept. */
export function readProgress(work: string): Progress {
  const { s: stars, d: rounds } = readAll()[work] ?? { s: 0, d: 0 };
  return { stars, rounds };
}
export const keepProgress = (work: string, { stars, rounds }: Progress) =>
  storage.write(worksheetStars, { ...readAll(), [work]: { s: stars, d: rounds } });
export function removeProgress(work: string) {
  const { [work]: _, ...others } = readAll();
  storage.write(worksheetStars, others);
}
