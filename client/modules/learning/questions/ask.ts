/** Asking a question on a lesson, with photos, sound and files, and the topic that it is about. */
import { html } from 'lit-html';
import { limits } from '../../../../contract/services/questions.ts';
import { isStudent } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { type ComposerSettings, composerFor } from '../../../kit/composer.ts';
import { store } from '../../../kit/draw.ts';
import { say } from '../../../kit/messages.ts';
import { closeScreen, go, type Screen } from '../../../kit/screens.ts';
import { optionsOf, select } from '../../../kit/select.ts';
import { showAdded } from '../../../kit/sight.ts';
import type { Written } from '../../../remote/client.ts';
import { lessonContent, type OpenLesson } from '../courses/open-lesson.ts';
import { service } from './rows.ts';

const settings: ComposerSettings = {
  module: 'LMSQA',
  placeholder: 'Type Your Question Here',
  needsText: true,
  nothingToSend: 'Question Cannot be Blank',
  longText: limits.longText,
  maxText: limits.maxText,
  maxFiles: limits.files,
  tooMany: 'Maximum 5 files allowed',
};
/** The topic that was chosen last, by lesson: the next question begins with it. */
const state = store({ topics: {} as Readonly<Record<string, string>> });

/** Sends the question, and answers whether it was saved. The lesson is then read again, and shows it. */
export async function addQuestion(
  { key: lesson, subject }: OpenLesson,
  text: string,
  written: Written,
  files = '',
  topics: string[] = [],
) {
  const call = service.ask({ lesson, text, subject: subject.name, files, topics }, written);
  const reply = await ask(call);
  if (reply) void showAdded(lessonContent.renew);
  return !!reply;
}
const topicsOf = ({ reply }: OpenLesson) => reply?.topics ?? [];
/** A list with the chosen topic's key; empty where none was chosen, or the topic was deleted since. */
const chosenTopicKeys = (lesson: OpenLesson) =>
  topicsOf(lesson)
    .map(({ key }) => key)
    .filter(key => key === state.topics[lesson.id]);

function topicChoice(lesson: OpenLesson) {
  const topics = topicsOf(lesson);
  if (!topics.length) return '';
  return html`<div class="field"><label for="question-topic">Topic</label>
    ${select({
      id: 'question-topic',
      options: optionsOf(topics, 'key'),
      chosen: state.topics[lesson.id],
      choose(topic) {
        state.topics = { ...state.topics, [lesson.id]: topic };
      },
      empty: 'Select Topic',
    })}</div>`;
}

/** The heading of a page that shows all topics of a chapter: students ask on the page of one topic. */
const allTopics = 'View All Topics';
/** Opens the screen for a question. What was begun on this lesson before is still there. */
export function askQuestion(lesson: OpenLesson) {
  if (isStudent && lesson.name === allTopics) return say('Go via Topic to ask a Question');
  const composer = composerFor(`question ${lesson.id}`, settings);
  async function save() {
    if (!(await composer.isReady())) return;
    if (!(await addQuestion(lesson, composer.text.trim(), composer, composer.list(), chosenTopicKeys(lesson)))) return;
    composer.reset();
    await closeScreen(screen);
  }
  const screen: Screen = {
    title: 'Ask Question',
    full: true,
    actions: () => [{ label: 'Save', run: save }],
    view: () => html`<div class="form">${composer.view()}${topicChoice(lesson)}</div>`,
  };
  go(screen);
}
