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

interface ModuleRow {
  org: OrgType;
  name: string;
  path: string;
  file: string;
  /** The stamp of the installed archive. */
  timestamp: string;
  /** "1" in the rows of coaching institutes: schools have the same folder, and that row is updated. */
  ignore?: '1';
}

/** The module table as it is stored: with the stamps of before, or that of the installed app. */
export function moduleTable(): ModuleRow[] {
  const installedStamp = storage.get(keys.installedStamp) ?? '0';
  const before = storage.read<{ settings: ModuleRow[] }>(keys.moduleTable)?.settings ?? [];
  return (['S', 'C'] as const).flatMap(org =>
    modules.map(
      ({ name, folder, pages }): ModuleRow => ({
        org,
        name,
        path: folder,
        file: pages[org],
        timestamp: before.find(row => row.name === name)?.timestamp ?? installedStamp,
        ...(org === 'C' && { ignore: '1' }),
      }),
    ),
  );
}

/** How much of new worksheets has come, for the account list's tile. */
export const download = store({ worksheets: '' });
const showPart = (part: number) => {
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
  async function update(row: ModuleRow) {
    const archive = await quietly(() => accountsService.moduleUpdate({ module: row.name, stamp: row.timestamp }), {
      timeout: 30_000,
    });
    // Only the name of a file: an address would lead away from the update server.
    if (!archive || !/^[\w-]+(\.[\w-]+)+$/.test(archive)) return;
    try {
      const { ux_app_updates: server, updateKey: publicKey } = window.OVConfig;
      // The other archives are small: nobody sees them come.
      const isShown = row.name === 'Worksheet';
      if (isShown) showPart(0);
      await installArchive({
        url: server + archive,
        publicKey,
        module: row.path,
        ...(isShown && { progress: showPart }),
      });
    } catch (error) {
      // One bad archive stops no other; the next start tries again.
      console.error(`${row.name} was not updated:`, error);
      return;
    } finally {
      if (download.worksheets) {
        setTimeout(() => {
          download.worksheets = '';
        }, 1000);
      }
    }
    const stamp = archive.slice(archive.lastIndexOf('-') + 1, archive.lastIndexOf('.'));
    for (const other of settings) {
      if (other.name === row.name) other.timestamp = stamp;
    }
    save();
    await allowWorksheets();
    void announce(row.name);
  }
  const updated: string[] = [];
  /** One message names all updated modules, unless some take much longer than the others. */
  async function announce(name: string) {
    const count = updated.push(name);
    await Promise.race([all, wait(10_000)]);
    if (updated.length === count)
      showError(`Updated ${new Intl.ListFormat('en-IN').format(updated.splice(0))}. Please restart if needed.`, 'note');
  }
  // All at the same time: an archive that hangs holds up no other.
  const all = Promise.all(settings.filter(row => !row.ignore).map(update));
  await all;
}
