/** Long lists come in pages, newest first. */
import type { Choice } from './kinds.ts';

export const pageSize = 10;

const direction = 'first-0|newer-1|older-2';
/** Which page of a list a method is asked for. */
export const pageParams = `direction:${direction} anchor` as const;

export interface PageRequest {
  /** The first page, or the rows that are newer or older than the anchor's. */
  direction: Choice<typeof direction>;
  /** The id of the first or last row on view, `noAnchor` for the first page. */
  anchor: string;
}
export const noAnchor = '0';
