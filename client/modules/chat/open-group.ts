/** Tells the device's other programs which thread is on view, and until when that holds. */
import { sql } from '../../kit/cache.ts';
import { clockText } from './source.ts';
import { thread } from './state.ts';

const holds = 3000;
const localText = (time: number) => clockText(time, -new Date(time).getTimezoneOffset());

let before: string | undefined;
export function noteOpenGroup() {
  const gid = thread.group ? String(thread.group.groupId) : undefined;
  const left = gid ?? before;
  before = gid;
  if (!left) return;
  const now = Date.now();
  void sql([
    { sql: 'UPDATE Cht_Act_Grp SET gid=?,tme=? WHERE id=1', values: [gid ?? null, localText(now + holds)] },
    { sql: 'DELETE FROM Cht_Grp_Tme WHERE gid=?', values: [left] },
    { sql: 'INSERT INTO Cht_Grp_Tme(gid,tme) VALUES(?,?)', values: [left, localText(now)] },
  ]);
}
/** Written again while the thread is open: a page that ends without a word is known by its silence. */
export const keepNoting = () => setInterval(noteOpenGroup, 2000);
