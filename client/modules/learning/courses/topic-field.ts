/**
 * Summaries, files and videos can say which topics of their chapter they are about. Lists show these topics as labels,
 * and forms have a field to choose one.
 */
import { html } from 'lit-html';
import { readTopics } from '../../../../contract/tags.ts';
import type { Field } from '../../../kit/form.ts';
import { lessonContent } from './open-lesson.ts';

/** `joinedTopics`, here and below: the `topics` of a summary, file or video, as one text. */
export const topicLabels = (joinedTopics: string | null) => {
  const topics = readTopics(joinedTopics);
  return topics.length
    ? html`<span class="tags">${topics.map(({ name }) => html`<span class="tag tone">${name}</span>`)}</span>`
    : '';
};

/** All topics of the open chapter. */
const chapterTopics = () => lessonContent.value?.topics ?? [];
/** Forms leave this field out where the chapter has no topics. */
export const topicField = {
  name: 'topic',
  label: 'Topic',
  placeholder: 'Select Topic',
  kind: 'select',
  options: () => chapterTopics().map(({ id, name }) => ({ value: String(id), label: name })),
  isShown: () => chapterTopics().length > 0,
} as const satisfies Field;
/**
 * The value with which the field starts. It can show only one topic, so of several it shows the first.
 * The others stay too, unless the person chooses another topic.
 */
export const firstTopicId = (joinedTopics: string | null) => readTopics(joinedTopics)[0]?.id ?? '';
/** The chosen topic as calls send it: a list with the topic's key, or an empty list. */
export const chosenTopicKeys = (chosenId: string) =>
  chapterTopics()
    .filter(({ id }) => String(id) === chosenId)
    .map(({ key }) => key);
