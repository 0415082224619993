/** Lists the app's modules with the version that this browser has, and the archive that an update would install. */
import { html } from 'lit-html';
import { store } from '../kit/draw.ts';
import { recordTable } from '../kit/record-table.ts';
import { go } from '../kit/screens.ts';
import { accountsService, quietly } from '../shell/server.ts';
import { moduleTable } from '../shell/updates.ts';

/** The archive that the server offers for each module, by the module's name. */
const state = store({ updates: {} as Record<string, string> });

export function showUpdates() {
  state.updates = {};
  // Rows to ignore are those of coaching institutes, which have the same modules as schools.
  const modules = moduleTable().filter(({ ignore }) => !ignore);
  for (const { name, timestamp: stamp } of modules) {
    void quietly(accountsService.moduleUpdate, { module: name, stamp }).then(archive => {
      state.updates = { ...state.updates, [name]: archive ?? 'None' };
    });
  }
  go({
    title: 'Initialising',
    cssClass: 'workbench',
    view: () => html`<h2 class="section">Checking for Update</h2>
      ${recordTable(modules, {
        Module: ({ name }) => name,
        Stamp: ({ timestamp }) => timestamp,
        Update: ({ name }) => state.updates[name] ?? 'pending',
      })}`,
  });
}
