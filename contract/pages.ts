/** Long lists come in pages, newest first. */
export const pageSize = 10;

export interface PageRequest {
  /** "0" the first page, "1" the rows newer than the anchor's, "2" those that are older. */
  direction: string;
  /** The id of the first or last row on view; "0" for the first page. */
  anchor: string;
}
