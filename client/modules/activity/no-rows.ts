/** In place of a list without rows: there are none, or nobody knows yet. */
import { html } from 'lit-html';
import { connection } from '../../frame/server.ts';
import { type IconName, icon } from '../../kit/icons.ts';

export const noRows = (drawing: IconName, known: boolean) =>
  known
    ? html`<div class="nothing">${icon(drawing)}<b>No records found</b></div>`
    : html`<p class="nothing" role="status">${connection.online ? 'Loading ...' : 'No internet connection.'}</p>`;
