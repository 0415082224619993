/** Takes the shell's place in the portal and the workbench, which run without one but use the same screens. */
import { createConnection } from '../device/connection.ts';
import { openFile } from '../device/open-file.ts';
import { shell } from '../frame/shell.ts';
import { mount } from '../kit/draw.ts';
import { chrome, chromeServices } from './chrome.ts';

export const connection = createConnection(window.OVConfig.account);
Object.assign(shell, { ...chromeServices, openFile, connection });

/** Draws messages and the progress bar over the page. */
export function showChrome() {
  const above = document.createElement('div');
  above.id = 'above';
  document.body.append(above);
  mount(above, chrome);
}
