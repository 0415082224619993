/** The topics that something is about, as labels under it. */
import { html } from 'lit-html';
import { readTags } from '../../../../contract/tags.ts';

export const topicLabels = (text: string | null) => {
  const topics = readTags(text);
  return topics.length
    ? html`<span class="tags">${topics.map(({ name }) => html`<span class="tag tone">${name}</span>`)}</span>`
    : '';
};
