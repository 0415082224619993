/** The topics that something is about: labels under it, and the choice in the forms of a chapter. */
import { html } from 'lit-html';
import { readTopics } from '../../../../contract/tags.ts';
import type { Field } from '../../../kit/form.ts';
import { lessonContent } from './open-lesson.ts';

export const topicLabels = (text: string | null) => {
  const topics = readTopics(text);
  return topics.length
    ? html`<span class="tags">${topics.map(({ name }) => html`<span class="tag tone">${name}</span>`)}</span>`
    : '';
};

const topics = () => lessonContent.value?.topics ?? [];
/** A chapter without topics has no such field. */
export const topicField = {
  name: 'topic',
  label: 'Topic',
  placeholder: 'Select Topic',
  kind: 'select',
  options: () => topics().map(({ id, name }) => ({ value: String(id), label: name })),
  when: () => topics().length > 0,
} as const satisfies Field;
/** The id that the field holds: of several topics the first one. */
export const firstTopicId = (text: string | null) => readTopics(text)[0]?.id ?? '';
/** Calls take a list of keys: none, or that of the chosen topic. */
export const chosenTopicKeys = (chosenId: string) =>
  topics()
    .filter(({ id }) => String(id) === chosenId)
    .map(({ key }) => key);
