/** The screen on which staff add, rename and delete the topics of the open chapter. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { Topic } from '../../../../contract/services/courses.ts';
import { store } from '../../../kit/draw.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { nameContains, searchBox } from '../../../kit/search.ts';
import { createNaming } from '../naming.ts';
import { keyOfOpenLesson, lessonContent } from './open-lesson.ts';
import { courses } from './server.ts';

const state = store({ search: '' });
const names = createNaming<Topic>({
  rowKind: 'Topic',
  add: (name, writtenIn) => lessonContent.save(courses.addTopic({ name, chapter: keyOfOpenLesson() }, writtenIn)),
  rename: ({ key }, name) => lessonContent.save(courses.renameTopic({ name, topic: key })),
  remove: ({ key }) => lessonContent.save(courses.deleteTopic({ topic: key })),
  showAll: () => {
    state.search = '';
  },
});
const row = (topic: Topic) => html`<li class="record wide">
  <span class="row"><span class="text"><b>${topic.name}</b></span></span>${names.menuButton(topic)}</li>`;

function list({ topics }: { topics: readonly Topic[] }) {
  if (!topics.length) {
    return noRows('ledger', {
      text: 'No topics yet',
      hint: 'Summaries, files, videos and questions can say which topic they are about.',
    });
  }
  const shown = topics.filter(({ name }) => nameContains(name, state.search));
  return html`${searchBox('Search topic', state.search, search => Object.assign(state, { search }))}
    ${
      shown.length
        ? html`<ul class="list" aria-label="Topics">${repeat(shown, ({ id }) => id, row)}</ul>`
        : noRows('search')
    }`;
}
const screen: Screen = {
  title: 'Topic',
  cssClass: 'topics',
  hidesMenu: true,
  view: () => html`${lessonContent.view(list)}${names.addLine()}`,
};
export function showTopics() {
  state.search = '';
  names.restoreTypedName(keyOfOpenLesson());
  go(screen);
  // The button "Add Topic" leads here. With a keyboard people type the name at once, and the search comes first.
  if (WEB) void names.focusAddLine();
}
