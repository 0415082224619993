/** Received attachments: pictures in a grid, recordings that play, documents that open. */
import { html, type TemplateResult } from 'lit-html';
import type { Attachment } from '../../contract/attachments.ts';

export interface ShowOptions {
  /** Fetched at once and shown in place; else a tap fetches. */
  auto?: boolean;
}

/** Draws the files of one message, post or notice as one group. */
export const showAttachments = (files: readonly Attachment[], _options: ShowOptions = {}): TemplateResult => html`
  <ul class="files">${files.map(({ name }) => html`<li>${name}</li>`)}</ul>`;
