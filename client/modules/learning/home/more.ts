/** The home's tab "More", which only administrators have. */
import { html } from 'lit-html';
import { icon } from '../../../kit/icons.ts';

export const showImport = async () => (await import('../courses/import.ts')).showImport();
export const moreView = () =>
  html`<ul class="list"><li><button class="row" @click=${showImport}><span class="text"><b>Import</b></span>${icon('next')}</button></li></ul>`;
