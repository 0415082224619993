/** After a reload of the web edition, opens the record again that was open before. */
import { isOnTop, screenOnTop } from './screens.ts';

/**
 * Returns the function `reopen` for the screen of a list. It gets the id of a row and opens the row as a tap does,
 * unless the row is gone or the person has opened something else meanwhile.
 */
export const rowOpener =
  <Row extends { id: string | number }>(
    rows: () => readonly Row[] | Promise<readonly Row[] | undefined>,
    open: (row: Row) => unknown,
  ) =>
  async (openedId: string) => {
    const screen = screenOnTop();
    const row = (await rows())?.find(({ id }) => String(id) === openedId);
    if (row && isOnTop(screen)) await open(row);
  };
