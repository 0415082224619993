/** Updates each module for which the server has a newer archive, and then tells which modules were updated. */
import { type OrgType, orgTypes } from '../../contract/records.ts';
import { installArchive, removeOldVersions } from '../device/archive.ts';
import { readInstalled } from '../device/installed.ts';
import * as keys from '../device/keys.ts';
import { storage } from '../device/storage.ts';
import { store, wait } from '../kit/draw.ts';
import { showToast } from './chrome.ts';
import { modules } from './modules.ts';
import { hasWorksheetButton } from './people.ts';
import { accountsService, quietly } from './server.ts';

interface ModuleRow {
  org: OrgType;
  name: string;
  /** The module's folder. */
  path: string;
  /** The module's start page. */
  file: string;
  /** The version stamp of the installed archive. */
  timestamp: string;
  /** "1" in the rows of coaching institutes: their modules are the same as the schools', whose rows are updated. */
  ignore?: '1';
}

/** The table of installed modules. A module that was never updated has the stamp of the whole app. */
export function moduleTable(): ModuleRow[] {
  const installedStamp = storage.readText(keys.installedStamp) ?? '0';
  const storedRows = storage.read<{ settings: ModuleRow[] }>(keys.moduleTable)?.settings ?? [];
  return [orgTypes.school, orgTypes.coaching].flatMap(org =>
    modules.map(
      ({ name, folder, pages }): ModuleRow => ({
        org,
        name,
        path: folder,
        file: pages[org],
        timestamp: storedRows.find(row => row.name === name)?.timestamp ?? installedStamp,
        ...(org === orgTypes.coaching && { ignore: '1' }),
      }),
    ),
  );
}

/** "40% done" while new worksheets are downloaded. The account list shows it. */
export const download = store({ worksheetProgress: '' });
const showProgress = (fraction: number) => {
  download.worksheetProgress = `${Math.ceil(fraction * 100)}% done`;
};
/** Lets people open the worksheets as soon as their module is on the device, in the folder "tandrel". */
async function allowWorksheets() {
  const installed = await readInstalled();
  if (installed?.modules.tandrel) storage.writeText(keys.worksheetsAreInstalled, '1');
}

/**
 * Installs the newer archive of a module, if the server has one. Returns the archive's version stamp, or undefined if
 * nothing was installed.
 */
async function installUpdate({ name, path, timestamp }: ModuleRow) {
  const request = { module: name, stamp: timestamp };
  const archiveName = await quietly(accountsService.moduleUpdate, request, { timeout: 30_000 });
  // Only a file name is accepted: a whole address could lead to another server.
  if (!archiveName || !/^[\w-]+(\.[\w-]+)+$/.test(archiveName)) return undefined;
  // Only the worksheets are so large that people see the progress of their download.
  const showsProgress = name === 'Worksheet';
  try {
    const { ux_app_updates: server, updateKey: publicKey } = window.OVConfig;
    if (showsProgress) showProgress(0);
    await installArchive({
      url: server + archiveName,
      publicKey,
      module: path,
      ...(showsProgress && { onProgress: showProgress }),
    });
  } catch (error) {
    // The other modules are updated all the same, and the next start tries this one again.
    console.error(`${name} was not updated:`, error);
    return undefined;
  } finally {
    if (showsProgress) {
      setTimeout(() => {
        download.worksheetProgress = '';
      }, 1000);
    }
  }
  // The stamp stands between the module's name and the extension: "Chat-1767225600.zip".
  return archiveName.slice(archiveName.lastIndexOf('-') + 1, archiveName.lastIndexOf('.'));
}

export async function updateModules() {
  await removeOldVersions().catch(console.error);
  await allowWorksheets();
  const rows = moduleTable();
  const save = () => storage.write(keys.moduleTable, { settings: rows });
  save();
  /** The updated modules that no message has named yet. */
  let unnamed: string[] = [];
  /**
   * Shows one message for all updated modules. Each module waits here until the others are updated too, but at most ten
   * seconds. Then the last one shows the message, with all names.
   */
  async function announce(name: string) {
    unnamed.push(name);
    await Promise.race([allUpdates, wait(10_000)]);
    const isLast = unnamed.at(-1) === name;
    if (!isLast) return;
    const names = new Intl.ListFormat('en-IN').format(unnamed);
    unnamed = [];
    showToast(`Updated ${names}. Please restart if needed.`, 'note');
  }
  async function update(row: ModuleRow) {
    const stamp = await installUpdate(row);
    if (stamp === undefined) return;
    // The module has a row for schools and one for coaching institutes.
    for (const rowOfModule of rows.filter(({ name }) => name === row.name)) rowOfModule.timestamp = stamp;
    save();
    await allowWorksheets();
    void announce(row.name);
  }
  // Phones without the button "WorkSheet" don't download new worksheets.
  const isNeeded = ({ name, ignore }: ModuleRow) => !ignore && (name !== 'Worksheet' || hasWorksheetButton());
  // All modules are updated at the same time, so that a slow download doesn't delay the others.
  const allUpdates = Promise.all(rows.filter(isNeeded).map(update));
  await allUpdates;
}
