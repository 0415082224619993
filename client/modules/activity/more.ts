/** The "More" tab: further screens, by role and rights. */
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../kit/icons.ts';

export const moreView = (): TemplateResult =>
  html`<div class="nothing">${icon('menu')}<b>Nothing more here yet</b></div>`;
