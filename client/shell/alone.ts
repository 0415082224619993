/** The portal and the workbench have no shell around them: what the kit's screens ask of one, they find here. */
import { createConnection } from '../device/connection.ts';
import { openFile } from '../device/open-file.ts';
import { shell } from '../frame/shell.ts';
import { mount } from '../kit/draw.ts';
import * as chrome from './chrome.ts';

export const connection = createConnection(window.OVConfig.account);
Object.assign(shell, { ...chrome, openFile, connection });

/** Messages and progress, over whatever the page shows. */
export function showChrome() {
  const above = document.createElement('div');
  above.id = 'above';
  document.body.append(above);
  mount(above, chrome.chrome);
}
