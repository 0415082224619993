/** The summaries of a lesson. */
import { html } from 'lit-html';
import type { Summary } from '../../../../contract/services/courses.ts';
import { icon } from '../../../kit/icons.ts';
import { richText } from '../../../kit/richtext.ts';
import { content } from './lesson.ts';
import { topicLabels } from './tags.ts';

const block = ({ heading, desc, tpc }: Summary) => html`<li class="card summary">
  <h2>${heading}</h2><p>${richText(desc)}</p>${topicLabels(tpc)}</li>`;
export const summariesView = () =>
  content.view(({ sumList }) =>
    sumList.length
      ? html`<ul class="cards" aria-label="Summaries">${sumList.map(block)}</ul>`
      : html`<div class="nothing">${icon('book')}<b>No summaries yet</b></div>`,
  );
