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
/**
 * The stars (`s`) and rounds (`d`) of each student's worksheets, by the `workKey` of `page.ts`, such as "17-301".
 * Separately installed pages read these names, so they stay.
 */
type StoredProgress = Record<string, { s: number; d: number }>;
const readAll = () => storage.read<StoredProgress>(worksheetStars) ?? {};

export function readProgress(workKey: string): Progress {
  const { s: stars, d: rounds } = readAll()[workKey] ?? { s: 0, d: 0 };
  return { stars, rounds };
}
export const keepProgress = (workKey: string, { stars, rounds }: Progress) =>
  storage.write(worksheetStars, { ...readAll(), [workKey]: { s: stars, d: rounds } });
export function removeProgress(workKey: string) {
  const { [workKey]: _, ...others } = readAll();
  storage.write(worksheetStars, others);
}
