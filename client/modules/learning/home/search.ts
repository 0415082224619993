/** A student's search for chapters and topics, and the list of topics that were opened last. */
import './search.css';
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { connection } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { typed } from '../../../kit/typed.ts';
import { type Hit, keepVisit, searchCache, type Visit } from '../cache.ts';
import { colourStatusBar, colourStyle, resetStatusBar } from '../colours.ts';
import { courses } from '../courses/server.ts';
import { lastSubject } from '../courses/subject-list.ts';

interface Results {
  chapters: readonly Hit[];
  topics: readonly Hit[];
}
const state = store({
  text: '',
  results: undefined as Results | undefined,
  /** The recent topics. They are shown only after a topic was opened from here. */
  recent: [] as readonly Visit[],
});

/** A search starts when nothing was typed for this long. */
const pauseMs = 500;
let timer: ReturnType<typeof setTimeout> | undefined;
let runningSearch = new AbortController();

async function fetchHits(text: string, signal: AbortSignal): Promise<Results | undefined> {
  const reply = await ask(courses.search({ text }, { signal }), { quiet: true, coversPage: true });
  if (!reply) return undefined;
  const toHit = ({ id, key, name, colour }: (typeof reply.chapters)[number]): Hit => ({
    id: String(id),
    key,
    name,
    colour,
  });
  return { chapters: reply.chapters.map(toHit), topics: reply.topics.map(toHit) };
}
function search(typedText: string) {
  const text = typedText.trim().toLowerCase();
  state.text = typedText;
  // The text has changed, so nobody needs the earlier search.
  clearTimeout(timer);
  runningSearch.abort();
  runningSearch = new AbortController();
  const { signal } = runningSearch;
  if (!text) {
    state.results = undefined;
    return;
  }
  timer = setTimeout(async () => {
    let results = connection.online ? await fetchHits(text, signal) : undefined;
    // `connection.online` is read again, because `fetchHits` may have been the first call to fail without a connection.
    if (!connection.online) results = await searchCache(text);
    if (results && !signal.aborted) state.results = results;
  }, pauseMs);
}

/** The recent topics are stored without the colours of their subjects, so all open in blue. */
const recentColour = 'blueD';
/** Opens a topic and puts it at the top of the recent topics. */
async function visitTopic({ id, key, name }: Pick<Hit, 'id' | 'key' | 'name'>, colour: string, subject: string) {
  search('');
  colourStatusBar(colour);
  const recentTopics = keepVisit({ id, key, name, subject });
  const { openTopic } = await import('../courses/lesson.ts');
  await openTopic({ id: Number(id), key, name }, { name: subject, colour }, resetStatusBar);
  state.recent = await recentTopics;
}
/** The server doesn't say to which subject a found topic belongs, so the subject that was opened last is named. */
const openTopicHit = (hit: Hit) => visitTopic(hit, hit.colour, lastSubject());
async function openChapter(hit: Hit) {
  search('');
  colourStatusBar(hit.colour);
  (await import('../courses/topic-list.ts')).showTopicList(hit, {
    title: hit.name,
    colour: hit.colour,
    afterLeaving: resetStatusBar,
  });
}

const hitList = (label: string, hits: readonly Hit[], open: (hit: Hit) => unknown) =>
  hits.length
    ? html`<h2 class="section">${label}</h2><ul class="list" aria-label=${label}>${hits.map(
        hit => html`<li><button class="row" @click=${() => open(hit)}>
          <span class="kind tone" style=${colourStyle(hit.colour)}>${icon('book')}</span>
          <span class="text"><b>${hit.name}</b></span>${icon('next')}</button></li>`,
      )}</ul>`
    : '';

const searchField = (text: string) => html`<div class="look-up">
  <input class="input" type="text" inputmode="search"
    aria-label="Search chapter and topics" placeholder="Search chapter and topics"
    .value=${live(text)} @input=${(event: Event) => search(typed(event))}>
  ${text ? html`<button class="tool" aria-label="Clear" @click=${() => search('')}>${icon('close')}</button>` : ''}
</div>`;
const resultsView = ({ chapters, topics }: Results) =>
  chapters.length || topics.length
    ? html`<div class="results" role="region" aria-label="Results">
        ${hitList('In Chapter', chapters, openChapter)}${hitList('In Topic', topics, openTopicHit)}</div>`
    : '';
const recentRow = (visit: Visit) =>
  html`<li><button class="row" @click=${() => visitTopic(visit, recentColour, visit.subject)}>
    <span class="text"><b>${visit.name}</b></span>${icon('next')}</button></li>`;
const recentList = (visits: readonly Visit[]) =>
  html`<h2 class="section">Recent Topics</h2><ul class="list" aria-label="Recent Topics">${visits.map(recentRow)}</ul>`;

export const searchView = () => {
  const { text, results, recent } = state;
  return html`${searchField(text)}${results && resultsView(results)}${recent.length ? recentList(recent) : ''}`;
};
