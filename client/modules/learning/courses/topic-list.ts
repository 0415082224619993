/** Shows the names of a chapter's topics, for a chapter of a batch or one that a search has found. */
import { html } from 'lit-html';
import type { Topic } from '../../../../contract/services/courses.ts';
import { isStudent } from '../../../frame/session.ts';
import { store } from '../../../kit/draw.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { go } from '../../../kit/screens.ts';
import { nameContains, searchBox } from '../../../kit/search.ts';
import { keepLists, readLists } from '../cache.ts';
import { colourStyle } from '../colours.ts';
import { createCachedReading } from '../reading.ts';
import { courses } from './server.ts';

const row = ({ name }: Topic, index: number) => html`<li class="row"><span class="number tone">${index + 1}</span>
  <span class="text"><b>${name}</b></span></li>`;
interface ScreenOptions {
  title: string;
  /** The colour of the chapter's subject. */
  colour: string;
  afterLeaving(): unknown;
}
export function showTopicList(
  { id: chapterId, key: chapterKey }: { id: string; key: string },
  { title = 'Topic', colour = '', afterLeaving = () => {} }: Partial<ScreenOptions> = {},
) {
  const state = store({ search: '' });
  const topics = createCachedReading<readonly Topic[]>('topics');
  void topics.open({
    fetch: async options => (await courses.topics({ chapter: chapterKey }, options)).topics,
    // A cached row has its values in `parts`, except for its id and key. A topic has only its name there.
    writeCache: list =>
      keepLists(chapterId, { topics: list.map(({ id, key, name }) => ({ id: String(id), key, parts: [name] })) }),
    async readCache() {
      const cached = await readLists(chapterId, ['topics']);
      return cached?.topics?.map(({ id, key, parts: [name = ''] }) => ({ id: Number(id), key, name }));
    },
  });
  go({
    title,
    afterLeaving,
    hidesMenu: !isStudent,
    view: () => html`<div class="coloured" style=${colourStyle(colour)}>
      ${searchBox('Search topic', state.search, search => Object.assign(state, { search }))}
      ${topics.view(list => {
        const shown = list.filter(({ name }) => nameContains(name, state.search));
        return shown.length
          ? html`<ul class="list" aria-label="Topics">${shown.map(row)}</ul>`
          : noRows('search', list.length ? {} : { text: 'No topics yet' });
      })}</div>`,
  });
}
