/**
 * Stars and rounds of worksheets that are not handed in yet. The worksheet's page saves them, and the chat sends them.
 */
import { worksheetStars } from '../../device/keys.ts';
import { storage } from '../../device/storage.ts';

export interface Progress {
  /** The stars earned so far. */
  stars: number;
  /** How often the worksheet was done. */
  rounds: number;
}
/** The stars (`s`) and rounds (`d`) by `workKey`. Separately installed pages read these names, so they stay. */
type StoredProgress = Record<string, { s: number; d: number }>;
const readAll = () => storage.read<StoredProgress>(worksheetStars) ?? {};

/** `work` is the `workKey` of the worksheet's page. */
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
