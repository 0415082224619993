/** Opens the record of a list again that was open before a reload of the web edition. */
import { isOnTop, screenOnTop } from './screens.ts';

/**
 * For the `reopen` of the list's screen: as a tap on that row, if it is still there and nobody has gone on meanwhile.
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
