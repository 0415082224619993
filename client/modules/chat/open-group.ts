/** Tells the device's other programs which thread is on view, and until when that holds. */
import { sql } from '../../kit/cache.ts';
import { clockText } from '../../kit/dates.ts';
import type { Group } from './state.ts';

const holds = 3000;

let timer: ReturnType<typeof setTimeout> | undefined;
function note(gid: string, open: boolean) {
  const now = Date.now();
  void sql([
    { sql: 'UPDATE Cht_Act_Grp SET gid=?,tme=? WHERE id=1', values: [open ? gid : null, clockText(now + holds)] },
    { sql: 'DELETE FROM Cht_Grp_Tme WHERE gid=?', values: [gid] },
    { sql: 'INSERT INTO Cht_Grp_Tme(gid,tme) VALUES(?,?)', values: [gid, clockText(now)] },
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
