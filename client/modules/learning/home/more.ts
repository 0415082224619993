/** The tab of the home for what administrators need now and then. */
import { html } from 'lit-html';
import { icon } from '../../../kit/icons.ts';

export const showImport = async () => (await import('../courses/import.ts')).showImport();
export const moreView = () =>
  html`<ul class="list"><li><button class="row" @click=${showImport}><span class="text"><b>Import</b></span>${icon('next')}</button></li></ul>`;
