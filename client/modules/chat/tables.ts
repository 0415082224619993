/** Creates the chat's tables in the device's database. `contract/tables.ts` has their columns. */
import {
  chatGroups,
  messages,
  openedThreads,
  outgoingMessages,
  threadOnView,
  threads,
} from '../../../contract/tables.ts';
import { prepareTables } from '../../kit/cache.ts';

const { account, group, id } = messages.columns;
export const prepareChat = () =>
  prepareTables(
    [chatGroups, threadOnView, messages, threads, openedThreads, outgoingMessages],
    [
      { sql: `CREATE INDEX IF NOT EXISTS Cht_Msg_In ON ${messages.name}(${account}, ${group}, ${id})` },
      {
        // The table has a single row, which is only changed later. A time in the past means that no thread is open.
        sql: `INSERT OR IGNORE INTO ${threadOnView.name}(id, ${threadOnView.columns.time}) VALUES (1, '2017-01-01 10:00:00')`,
      },
    ],
  );
