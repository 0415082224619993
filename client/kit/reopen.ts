/** Opens the record of a list again that was open before a reload of the web edition. */
import { isOnTop, screenOnTop } from './screens.ts';

/**
 * Returns a function for the `reopen` of the list's screen. It opens the row as a tap does, unless the row is gone or
 * the person has opened something else meanwhile.
 */
export const rowOpener =
  <Row extends { id: string | number }>(
    rows: () => readonly Row[] | Promise<readonly Row[] | undefined>,
    open: (row: Row) => unknown,
  ) =>
  async (record: string) => {
    const screen = screenOnTop();
    const row = (await rows())?.find(({ id }) => String(id) === record);
    if (row && isOnTop(screen)) await open(row);
  };
