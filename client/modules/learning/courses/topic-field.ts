/** The topics of a text, file or video of a chapter: as labels below it, and as a field of its form. */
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
/** Forms leave this field out where the chapter has no topics. */
export const topicField = {
  name: 'topic',
  label: 'Topic',
  placeholder: 'Select Topic',
  kind: 'select',
  options: () => topics().map(({ id, name }) => ({ value: String(id), label: name })),
  isShown: () => topics().length > 0,
} as const satisfies Field;
/** The field's first value. It can show only one topic, which is the first when a record has several. */
export const firstTopicId = (text: string | null) => readTopics(text)[0]?.id ?? '';
/** The chosen topic as calls send it: a list with the topic's key, or an empty list. */
export const chosenTopicKeys = (chosenId: string) =>
  topics()
    .filter(({ id }) => String(id) === chosenId)
    .map(({ key }) => key);
