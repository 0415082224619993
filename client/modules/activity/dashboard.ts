/** The dashboard tiles of the home, and the institute's drive. */
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../kit/icons.ts';

/** The tiles over the tabs. */
export const dashboardView = (): TemplateResult => html``;
/** Folders and files that the institute shares. */
export const driveView = (): TemplateResult =>
  html`<div class="nothing">${icon('activity')}<b>No folders yet</b></div>`;

/** Fetches the tiles' figures and the drive anew. */
export async function refreshDashboard() {}
