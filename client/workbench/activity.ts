/** The Activity page in a frame. The workbench offers it less than the shell does: what it doesn't find it leaves out. */
import { html } from 'lit-html';
import { isSchool } from '../frame/session.ts';
import { shell } from '../frame/shell.ts';
import { go } from '../kit/screens.ts';

const page = html`<iframe title="Activity" src="../notification/${isSchool ? 'index' : 'coaching'}"></iframe>`;

export function showActivity() {
  Object.assign(window, shell);
  go({ title: 'Activity', look: 'workbench', full: true, view: () => page });
}
