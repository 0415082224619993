/**
 * In place of a list without rows: there are none, they are on their way, or they could not be had.
 *
 *   rows.length ? html`<ul>...` : noRowsYet('bell', isAnswered)
 *   noRows('people', { text: 'No students yet', hint: 'Admit the first one.', action: { label: 'Admit', run } })
 */
import { html, nothing } from 'lit-html';
import { connection } from '../frame/server.ts';
import { blankRows } from './blank.ts';
import { type IconName, icon } from './icons.ts';

export interface EmptyNote {
  text?: string;
  /** What the person can do about it. */
  hint?: string;
  action?: { label: string; run(): unknown };
}
const noteView = (drawing: IconName, { text, hint, action }: EmptyNote, role?: 'status') =>
  html`<div class="nothing" role=${role ?? nothing}>${icon(drawing)}<b>${text}</b>${hint ? html`<p>${hint}</p>` : ''}
    ${action ? html`<button class="main soft" @click=${action.run}>${action.label}</button>` : ''}</div>`;

export const noRows = (drawing: IconName, none: EmptyNote = {}) =>
  noteView(drawing, { text: 'No records found', ...none });
/** The same where the rows may still be on their way. */
export const noRowsYet = (drawing: IconName, isLoaded: boolean, none?: EmptyNote) => {
  if (isLoaded) return noRows(drawing, none);
  return connection.online
    ? blankRows('Loading ...')
    : noteView('refresh', { text: 'No internet connection.' }, 'status');
};
/** After a call that failed, which never looks like an empty list. */
export const notLoaded = (retry: () => unknown) =>
  noteView('refresh', { text: 'This list could not be loaded.', action: { label: 'Try again', run: retry } }, 'status');
