/**
 * Writes into the device's database which thread is on view, for other programs on the device. A note expires after
 * three seconds, so it has to be renewed while the thread is open.
 */
import { openedThreads, threadOnView } from '../../../contract/tables.ts';
import { sql } from '../../kit/cache.ts';
import { clockText } from '../../kit/dates.ts';
import type { Group } from './state.ts';

const openForMs = 3000;
const noteEveryMs = 2000;
const { columns: onViewColumns } = threadOnView;
const { columns: openedColumns } = openedThreads;

let timer: ReturnType<typeof setInterval> | undefined;
/** Notes whether a thread is on view now, and that it was on view at this time. */
function noteThread(groupId: string, { isOpen }: { isOpen: boolean }) {
  const now = Date.now();
  void sql([
    {
      sql: `UPDATE ${threadOnView.name} SET ${onViewColumns.group}=?, ${onViewColumns.time}=? WHERE id=1`,
      values: [isOpen ? groupId : null, clockText(now + openForMs)],
    },
    { sql: `DELETE FROM ${openedThreads.name} WHERE ${openedColumns.group}=?`, values: [groupId] },
    {
      sql: `INSERT INTO ${openedThreads.name}(${openedColumns.group}, ${openedColumns.time}) VALUES(?, ?)`,
      values: [groupId, clockText(now)],
    },
  ]);
}
/** Renews the note while the thread is open. When the page is closed without `noteLeft`, the last note expires. */
export function noteOpen({ id }: Group) {
  clearInterval(timer);
  const note = () => noteThread(String(id), { isOpen: true });
  note();
  timer = setInterval(note, noteEveryMs);
}
export function noteLeft({ id }: Group) {
  clearInterval(timer);
  noteThread(String(id), { isOpen: false });
}
