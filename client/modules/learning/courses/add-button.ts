/** The button with which staff add a summary, a file or a video to a lesson. */
import { html } from 'lit-html';
import { isStudent } from '../../../frame/session.ts';
import { icon } from '../../../kit/icons.ts';

export const addButton = (label: string, run: () => unknown) =>
  isStudent ? '' : html`<button class="quiet add" @click=${run}>${icon('plus')}${label}</button>`;
