/** Tells the device's other programs which thread is on view, and until when that holds. */
import { openedThreads, openThread } from '../../../contract/tables.ts';
import { sql } from '../../kit/cache.ts';
import { clockText } from '../../kit/dates.ts';
import type { Group } from './state.ts';

const holds = 3000;
const { columns: open } = openThread;
const { columns: opened } = openedThreads;

let timer: ReturnType<typeof setTimeout> | undefined;
function note(group: string, isOpen: boolean) {
  const now = Date.now();
  void sql([
    {
      sql: `UPDATE ${openThread.name} SET ${open.group}=?, ${open.time}=? WHERE id=1`,
      values: [isOpen ? group : null, clockText(now + holds)],
    },
    { sql: `DELETE FROM ${openedThreads.name} WHERE ${opened.group}=?`, values: [group] },
    {
      sql: `INSERT INTO ${openedThreads.name}(${opened.group}, ${opened.time}) VALUES(?, ?)`,
      values: [group, clockText(now)],
    },
  ]);
}
/** Written again and again while the thread is open: a page that ends without a word is known by its silence. */
export function noteOpen({ id }: Group) {
  clearInterval(timer);
  note(String(id), true);
  timer = setInterval(() => note(String(id), true), 2000);
}
export function noteLeft({ id }: Group) {
  clearInterval(timer);
  note(String(id), false);
}
