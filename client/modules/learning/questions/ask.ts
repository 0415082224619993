/** The screen on which people ask a question about a lesson, with photos, sound, files and a topic. */
import { html } from 'lit-html';
import { filesModule, limits } from '../../../../contract/services/questions.ts';
import { isStudent } from '../../../frame/session.ts';
import { type ComposerSettings, composerFor } from '../../../kit/composer.ts';
import { store } from '../../../kit/draw.ts';
import { say } from '../../../kit/messages.ts';
import { closeScreen, go, type Screen } from '../../../kit/screens.ts';
import { optionsOf, select } from '../../../kit/select.ts';
import type { Written } from '../../../remote/client.ts';
import { lessonContent, type OpenLesson } from '../courses/open-lesson.ts';
import { service } from './rows.ts';

const settings: ComposerSettings = {
  module: filesModule,
  placeholder: 'Type Your Question Here',
  needsText: true,
  nothingToSend: 'Question Cannot be Blank',
  warningLength: limits.warningLength,
  maxText: limits.maxText,
  maxFiles: limits.files,
  tooMany: 'Maximum 5 files allowed',
};
/**
 * The topic that was chosen last in each lesson, `{ lessonId: topicKey }`. The form for the lesson's next question
 * starts with this topic.
 */
const state = store({ topics: {} as Readonly<Record<string, string>> });

/**
 * Saves a question and returns whether that worked. The lesson then loads again, so that its list shows the question.
 */
export async function saveQuestion(
  { key: lesson, subject }: OpenLesson,
  text: string,
  writtenIn: Written,
  files = '',
  topicKeys: string[] = [],
) {
  const call = service.ask({ lesson, text, subject: subject.name, files, topics: topicKeys }, writtenIn);
  return !!(await lessonContent.save(call));
}
/**
 * The topics as last loaded. Those of the `OpenLesson` are from when it was opened, and a teacher may have deleted one
 * since. After a failed save they are loaded again, so that the person can choose another topic.
 */
const lessonTopics = () => lessonContent.value?.topics ?? [];
/** A list with the key of the chosen topic. It is empty when no topic was chosen or the topic has been deleted. */
const chosenTopicKeys = (lesson: OpenLesson) =>
  lessonTopics()
    .map(({ key }) => key)
    .filter(key => key === state.topics[lesson.id]);

function topicChoice(lesson: OpenLesson) {
  const topics = lessonTopics();
  if (!topics.length) return '';
  return html`<div class="field"><label for="question-topic">Topic</label>
    ${select({
      id: 'question-topic',
      options: optionsOf(topics, 'key'),
      chosen: state.topics[lesson.id],
      choose(topic) {
        state.topics = { ...state.topics, [lesson.id]: topic };
      },
      emptyLabel: 'Select Topic',
    })}</div>`;
}

/** The name of the lesson that shows all topics of a chapter. Students can ask only in the lesson of a single topic. */
const allTopics = 'View All Topics';
/** Opens the screen, with the draft that was begun there before. */
export function openQuestionForm(lesson: OpenLesson) {
  if (isStudent && lesson.name === allTopics) return say('Go via Topic to ask a Question');
  const composer = composerFor(`question ${lesson.id}`, settings);
  async function save() {
    if (!(await composer.isReady())) return;
    const text = composer.text.trim();
    const isSaved = await saveQuestion(lesson, text, composer, composer.filesText(), chosenTopicKeys(lesson));
    if (!isSaved) return;
    composer.reset();
    await closeScreen(screen);
  }
  const screen: Screen = {
    title: 'Ask Question',
    hidesMenu: true,
    actions: () => [{ label: 'Save', run: save }],
    view: () => html`<div class="form">${composer.view()}${topicChoice(lesson)}</div>`,
  };
  go(screen);
}
