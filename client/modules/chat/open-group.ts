/**
 * Tells other programs on the device which chat group is open, with a note in the device's database. The note expires
 * after three seconds, so it is renewed while the group is open.
 */
import { openedThreads, threadOnView } from '../../../contract/tables.ts';
import { sql } from '../../kit/cache.ts';
import { clockText } from '../../kit/dates.ts';
import type { Group } from './state.ts';

const noteLastsMs = 3000;
const renewEveryMs = 2000;
const { columns: onViewColumns } = threadOnView;
const { columns: openedColumns } = openedThreads;

let timer: ReturnType<typeof setInterval> | undefined;
/** Notes that a group is open or has been left, and the time at which it was last open. */
function noteGroup(groupId: string, { isOpen }: { isOpen: boolean }) {
  const now = Date.now();
  void sql([
    // The table `threadOnView` has a single row.
    {
      sql: `UPDATE ${threadOnView.name} SET ${onViewColumns.group}=?, ${onViewColumns.time}=? WHERE id=1`,
      values: [isOpen ? groupId : null, clockText(now + noteLastsMs)],
    },
    { sql: `DELETE FROM ${openedThreads.name} WHERE ${openedColumns.group}=?`, values: [groupId] },
    {
      sql: `INSERT INTO ${openedThreads.name}(${openedColumns.group}, ${openedColumns.time}) VALUES(?, ?)`,
      values: [groupId, clockText(now)],
    },
  ]);
}
/** Notes that a group is open until `noteLeft` is called. If the page is closed before, the last note expires. */
export function noteOpen({ id }: Group) {
  clearInterval(timer);
  const note = () => noteGroup(String(id), { isOpen: true });
  note();
  timer = setInterval(note, renewEveryMs);
}
export function noteLeft({ id }: Group) {
  clearInterval(timer);
  noteGroup(String(id), { isOpen: false });
}
