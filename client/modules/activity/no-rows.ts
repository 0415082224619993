/** In place of a list without rows: there are none, or nobody knows yet. */
import { html } from 'lit-html';
import { connection } from '../../frame/server.ts';
import { blankRows } from '../../kit/blank.ts';
import { type IconName, icon } from '../../kit/icons.ts';

export const noRows = (drawing: IconName, known: boolean) => {
  if (known) return html`<div class="nothing">${icon(drawing)}<b>No records found</b></div>`;
  return connection.online
    ? blankRows('Loading ...')
    : html`<div class="nothing" role="status">${icon('refresh')}<b>No internet connection.</b></div>`;
};
