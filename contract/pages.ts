/** How screens ask for one page of a long list. Its newest rows come first. */
import type { WordOf } from './kinds.ts';

export const pageSize = 10;

/** These words travel as "0", "1" and "2". */
const direction = 'first-0|newer-1|older-2';
/** The parameters of every method that answers one page of a list. */
export const pageParams = `direction:${direction} anchor` as const;

export interface PageRequest {
  /** "first" asks for the first page, "newer" and "older" for the rows before and after the anchor. */
  direction: WordOf<typeof direction>;
  /** The id of the first or the last row on the screen, or `noAnchor` for the first page. */
  anchor: string;
}
export const noAnchor = '0';
