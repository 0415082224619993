/** The Activity page in a frame of the workbench. */
import { html } from 'lit-html';
import { isSchool } from '../frame/session.ts';
import { shell } from '../frame/shell.ts';
import { go } from '../kit/screens.ts';

const page = html`<iframe title="Activity" src="../notification/${isSchool ? 'index' : 'coaching'}"></iframe>`;

export function showActivity() {
  // The page calls the shell through its parent window, which is this one. Functions that are missing here have no
  // effect.
  Object.assign(window, shell);
  go({ title: 'Activity', cssClass: 'workbench', full: true, view: () => page });
}
