/** Tells the device's other programs which thread is on view, and until when that holds. */
import { openedThreads, openThread } from '../../../contract/tables.ts';
import { sql } from '../../kit/cache.ts';
import { clockText } from '../../kit/dates.ts';
import type { Group } from './state.ts';

const openForMs = 3000;
const noteEveryMs = 2000;
const { columns: openColumns } = openThread;
const { columns: openedColumns } = openedThreads;

let timer: ReturnType<typeof setTimeout> | undefined;
function noteThread(group: string, isOpen: boolean) {
  const now = Date.now();
  void sql([
    {
      sql: `UPDATE ${openThread.name} SET ${openColumns.group}=?, ${openColumns.time}=? WHERE id=1`,
      values: [isOpen ? group : null, clockText(now + openForMs)],
    },
    { sql: `DELETE FROM ${openedThreads.name} WHERE ${openedColumns.group}=?`, values: [group] },
    {
      sql: `INSERT INTO ${openedThreads.name}(${openedColumns.group}, ${openedColumns.time}) VALUES(?, ?)`,
      values: [group, clockText(now)],
    },
  ]);
}
/** Noted again and again while the thread is open: after a page that ends without a word, the last note runs out. */
export function noteOpen({ id }: Group) {
  clearInterval(timer);
  noteThread(String(id), true);
  timer = setInterval(() => noteThread(String(id), true), noteEveryMs);
}
export function noteLeft({ id }: Group) {
  clearInterval(timer);
  noteThread(String(id), false);
}
