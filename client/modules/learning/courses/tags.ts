/** The topics that something is about: labels under it, and the choice in the forms of a chapter. */
import { html } from 'lit-html';
import { readTags } from '../../../../contract/tags.ts';
import type { Field } from '../../../kit/form.ts';
import { content } from './open-lesson.ts';

export const topicLabels = (text: string | null) => {
  const topics = readTags(text);
  return topics.length
    ? html`<span class="tags">${topics.map(({ name }) => html`<span class="tag tone">${name}</span>`)}</span>`
    : '';
};

const topics = () => content.value?.topics ?? [];
/** Not there in a chapter without topics. */
export const topicField = {
  name: 'topic',
  label: 'Topic',
  placeholder: 'Select Topic',
  kind: 'select',
  options: () => topics().map(({ id, name }) => ({ value: String(id), label: name })),
  when: () => topics().length > 0,
} as const satisfies Field;
/** What the field holds for something with these topics. */
export const topicOf = (text: string | null) => readTags(text)[0]?.id ?? '';
/** What a call takes for the chosen topic. */
export const keysOf = (topic: string) =>
  topics()
    .filter(({ id }) => String(id) === topic)
    .map(({ key }) => key);
