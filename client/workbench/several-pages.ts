/** One post for several pages of the community, and what stands on them together. */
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
  addTo,
  state as community,
  createFeed,
  keepPosts,
  nextNumber,
  onScroll,
  type Page,
  postsOf,
} from '../modules/community/records.ts';
import { isListed, mayWriteOn } from '../modules/community/rights.ts';
import { moduleTexts } from '../modules/community/texts.ts';

const server = serviceOf(timelineService);
const state = store({ chosen: [] as readonly string[] });
const pages = () => community.pages.filter(isListed);
const chosen = () => pages().filter(({ id }) => state.chosen.includes(id));

const withChosen = (run: (...pages: Page[]) => unknown) => () =>
  chosen().length ? run(...chosen()) : say(moduleTexts.noAudience);

async function read(...pages: Page[]) {
  const keys = pages.map(({ key }) => key);
  const asked = nextNumber();
  const reply = await ask(server.postsOfPages({ pages: keys, flags: keys.map(() => 'I') }), { cover: true });
  if (!reply) return;
  const feed = Object.assign(createFeed(...keys), { ended: reply.posts.length < postsAtOnce });
  addTo(feed, keepPosts(reply.posts, asked));
  go({
    title: pages.map(({ name }) => name).join(', '),
    view: () =>
      html`<div class="scroll" @scroll=${onScroll(feed)}>${postList(postsOf(feed), { open: openPage })}</div>`,
  });
}
const choose = (ids: readonly string[]) => () => {
  state.chosen = ids;
};

export async function showPages() {
  const reply = await ask(server.pages(), { cover: true });
  if (!reply) return;
  community.pages = reply.pages;
  const all = pages().map(({ id }) => id);
  go({
    title: 'Several pages',
    full: true,
    actions: () => [
      { label: 'Posts', run: withChosen(read) },
      ...(pages().some(mayWriteOn) ? [{ label: 'Write Something', run: withChosen(compose) }] : []),
    ],
    view: () => html`<ul class="list" aria-label="Applicable For">
      <li class="row">${labelledSwitch('All', state.chosen.length === all.length, choose(state.chosen.length === all.length ? [] : all))}</li>
      ${pages().map(({ id, name }) => {
        const others = state.chosen.filter(one => one !== id);
        const isOn = others.length < state.chosen.length;
        return html`<li class="row">${labelledSwitch(name, isOn, choose(isOn ? others : [...others, id]))}</li>`;
      })}</ul>`,
  });
}
