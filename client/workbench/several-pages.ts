/** Chooses several pages of the community, to write one post for all of them or to read their posts in one list. */
import '../modules/community/community.css';
import { html } from 'lit-html';
import { postsAtOnce } from '../../contract/services/community.ts';
import { timelineService } from '../../contract/services/timelines.ts';
import { serviceOf } from '../frame/server.ts';
import { ask } from '../kit/ask.ts';
import { store } from '../kit/draw.ts';
import { say } from '../kit/messages.ts';
import { go } from '../kit/screens.ts';
import { labelledSwitch } from '../kit/tabs.ts';
import { compose } from '../modules/community/compose.ts';
import { openPage } from '../modules/community/page.ts';
import { postList } from '../modules/community/post.ts';
import {
  addToFeed,
  state as community,
  createFeed,
  keepPosts,
  nextSequenceNumber,
  onScroll,
  type Page,
  postsOf,
} from '../modules/community/records.ts';
import { isListed, mayWriteOn } from '../modules/community/rights.ts';
import { moduleTexts } from '../modules/community/texts.ts';

const server = serviceOf(timelineService);
const state = store({ chosenIds: [] as readonly string[] });
const pages = () => community.pages.filter(isListed);
const chosenPages = () => pages().filter(({ id }) => state.chosenIds.includes(id));

/** An action that runs with the chosen pages. It tells people when they have chosen none. */
const withChosen = (run: (...pages: Page[]) => unknown) => () =>
  chosenPages().length ? run(...chosenPages()) : say(moduleTexts.noAudience);

async function showPosts(...pages: Page[]) {
  const keys = pages.map(({ key }) => key);
  // By this number, `keepPosts` sees which loves and comments are newer than the reply, and keeps them.
  const callNumber = nextSequenceNumber();
  // The server ignores the flags, but the method needs one for each page.
  const flags = keys.map(() => 'I');
  const reply = await ask(server.postsOfPages({ pages: keys, flags }), { coversPage: true });
  if (!reply) return;
  const feed = Object.assign(createFeed(...keys), { ended: reply.posts.length < postsAtOnce });
  addToFeed(feed, keepPosts(reply.posts, callNumber));
  go({
    title: pages.map(({ name }) => name).join(', '),
    view: () => html`<div class="scroll" @scroll=${onScroll(feed)}>${postList(postsOf(feed), { openPage })}</div>`,
  });
}
function choose(ids: readonly string[]) {
  state.chosenIds = ids;
}
const allSwitch = () => {
  const ids = pages().map(({ id }) => id);
  const areAllChosen = state.chosenIds.length === ids.length;
  return labelledSwitch('All', areAllChosen, () => choose(areAllChosen ? [] : ids));
};
const pageSwitch = ({ id, name }: Page) => {
  const otherIds = state.chosenIds.filter(chosenId => chosenId !== id);
  const isChosen = state.chosenIds.includes(id);
  return labelledSwitch(name, isChosen, () => choose(isChosen ? otherIds : [...otherIds, id]));
};

export async function showPages() {
  const reply = await ask(server.pages(), { coversPage: true });
  if (!reply) return;
  community.pages = reply.pages;
  go({
    title: 'Several pages',
    hidesMenu: true,
    actions: () => [
      { label: 'Posts', run: withChosen(showPosts) },
      ...(pages().some(mayWriteOn) ? [{ label: 'Write Something', run: withChosen(compose) }] : []),
    ],
    view: () => html`<ul class="list" aria-label="Applicable For">
      <li class="row">${allSwitch()}</li>
      ${pages().map(page => html`<li class="row">${pageSwitch(page)}</li>`)}</ul>`,
  });
}
