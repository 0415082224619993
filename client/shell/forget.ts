/** Log Out: whoever has the phone next finds nothing of the accounts that were open on it. */
import { remove } from '../device/files.ts';
import { kept } from '../device/kept.ts';
import { mediaRoot } from '../device/media.ts';
import { runSql } from './database.ts';

/** What belongs to the device and its installation, and the numbers that sign in with their PIN. */
const stays = new Set([
  ...['device', 'device.topics', 'android', 'ios', 'root', 'extroot', 'timestamp', 'setting', 'exist', 'errcnt'],
  ...['appCode', 'plgdusr', 'logoutdt', 'leaving', 'autouser'],
]);
/**
 * What was not sent is not lost: messages and exam answers go out when their writer signs in again, and worksheets can be
 * handed in then.
 */
const isUnsent = (key: string) => /^(cht|exm)out|^wsHwDta$/.test(key);
const unsent = ['Cht_Out', 'Exm_Out', 'colordb'];

export async function forgetAccounts() {
  for (const key of kept.keys()) if (!stays.has(key) && !isUnsent(key)) kept.remove(key);
  const [tables] = await runSql([
    {
      sql: "SELECT name FROM sqlite_master WHERE type='table' AND name NOT LIKE 'sqlite_%' AND name NOT IN (?, ?, ?)",
      values: unsent,
    },
  ]);
  await runSql(tables!.rows.map(({ name }) => ({ sql: `DROP TABLE "${name}"` })));
  await remove(mediaRoot);
}
