/** The Activity page in a frame of the workbench. */
import { html } from 'lit-html';
import { isSchool } from '../frame/session.ts';
import { shell } from '../frame/shell.ts';
import { go } from '../kit/screens.ts';

/** The Activity page is in the folder "notification". */
const page = html`<iframe title="Activity" src="../notification/${isSchool ? 'index' : 'coaching'}"></iframe>`;

export function showActivity() {
  // The page in the frame calls the shell's functions on its parent window. Here that is the workbench, so its window
  // gets them too.
  Object.assign(window, shell);
  go({ title: 'Activity', cssClass: 'workbench', hidesMenu: true, view: () => page });
}
