/** Keeps every module current on its own: a newer archive is installed whole or not at all, and told. */
import type { OrgType } from '../../contract/records.ts';
import { installArchive, removeOldVersions } from '../device/archive.ts';
import { installed } from '../device/installed.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { store, wait } from '../kit/draw.ts';
import { showError } from './chrome.ts';
import { modules } from './modules.ts';
import { accountsService, quietly } from './server.ts';

interface Row {
  org: OrgType;
  name: string;
  path: string;
  file: string;
  /** Stamp of the installed archive. */
  timestamp: string;
  /** "1": another row with the same folder is the one that is updated. */
  ignore?: '1';
}

/** The module table as it is stored; stamps that were there before hold. */
export function moduleTable(): Row[] {
  const installed = storage.get(keys.installedStamp) ?? '0';
  const before = storage.read<{ settings: Row[] }>(keys.moduleTable)?.settings ?? [];
  return (['S', 'C'] as const).flatMap(org =>
    modules.map(
      ({ name, folder, pages }): Row => ({
        org,
        name,
        path: folder,
        file: pages[org],
        timestamp: before.find(row => row.name === name)?.timestamp ?? installed,
        ...(org === 'C' && { ignore: '1' }),
      }),
    ),
  );
}

/** How much of new worksheets has come; the tile says so. */
export const download = store({ worksheets: '' });
const tellPart = (part: number) => {
  download.worksheets = `${Math.ceil(part * 100)}% done`;
};
/** Worksheets can be played once their module is on the device. */
async function allowWorksheets() {
  if ((await installed())?.modules.tandrel) storage.set(keys.worksheetsAreInstalled, '1');
}

export async function updateModules() {
  await removeOldVersions().catch(console.error);
  await allowWorksheets();
  const settings = moduleTable();
  const save = () => storage.write(keys.moduleTable, { settings });
  save();
  async function update(row: Row) {
    const archive = await quietly(() => accountsService.moduleUpdate({ module: row.name, stamp: row.timestamp }), {
      timeout: 30_000,
    });
    // Only the name of a file: an address would lead away from the update server.
    if (!archive || !/^[\w-]+(\.[\w-]+)+$/.test(archive)) return;
    try {
      const { ux_app_updates: server, updateKey: publicKey } = window.OVConfig;
      const isTold = row.name === 'Worksheet';
      if (isTold) tellPart(0);
      await installArchive({
        url: server + archive,
        publicKey,
        module: row.path,
        ...(isTold && { progress: tellPart }),
      });
    } catch (error) {
      // One bad archive stops no other; the next start tries again.
      console.error(`${row.name} was not updated:`, error);
      return;
    } finally {
      if (download.worksheets)
        setTimeout(() => {
          download.worksheets = '';
        }, 1000);
    }
    const stamp = archive.slice(archive.lastIndexOf('-') + 1, archive.lastIndexOf('.'));
    for (const other of settings) {
      if (other.name === row.name) other.timestamp = stamp;
    }
    save();
    await allowWorksheets();
    void tell(row.name);
  }
  const updated: string[] = [];
  /** All are told in one, unless some take much longer than the others. */
  async function tell(name: string) {
    const count = updated.push(name);
    await Promise.race([all, wait(10_000)]);
    if (updated.length === count)
      showError(`Updated ${new Intl.ListFormat('en-IN').format(updated.splice(0))}. Please restart if needed.`, 'note');
  }
  // Side by side: one that hangs holds up no other.
  const all = Promise.all(settings.filter(row => !row.ignore).map(update));
  await all;
}
