/**
 * What people see where a list shows no rows: there are none, they are still loading, or they could not be loaded.
 *
 *   rows.length ? html`<ul>...` : noRowsYet('bell', isLoaded)
 *   noRows('people', { text: 'No students yet', hint: 'Admit the first one.', action: { label: 'Admit', run } })
 */
import { html, nothing } from 'lit-html';
import { connection } from '../frame/server.ts';
import { blankRows } from './blank.ts';
import { type IconName, icon } from './icons.ts';

/** The message in place of the rows. */
export interface EmptyNote {
  text?: string;
  /** A sentence under the text that says what the person can do. */
  hint?: string;
  action?: { label: string; run(): unknown };
}
const noteView = (iconName: IconName, { text, hint, action }: EmptyNote, role?: 'status') =>
  html`<div class="nothing" role=${role ?? nothing}>${icon(iconName)}<b>${text}</b>${hint ? html`<p>${hint}</p>` : ''}
    ${action ? html`<button class="main soft" @click=${action.run}>${action.label}</button>` : ''}</div>`;

export const noRows = (iconName: IconName, note: EmptyNote = {}) =>
  noteView(iconName, { text: 'No records found', ...note });
/** Like `noRows`, for a list that may still be loading. */
export const noRowsYet = (iconName: IconName, isLoaded: boolean, note?: EmptyNote) => {
  if (isLoaded) return noRows(iconName, note);
  return connection.online
    ? blankRows('Loading ...')
    : noteView('refresh', { text: 'No internet connection.' }, 'status');
};
/** Stands in place of a list that could not be loaded, so that nobody takes it for an empty one. */
export const notLoaded = (retry: () => unknown) =>
  noteView('refresh', { text: 'This list could not be loaded.', action: { label: 'Try again', run: retry } }, 'status');
