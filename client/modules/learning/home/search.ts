/** A student's search for chapters and topics, and the list of topics that were opened last. */
import './search.css';
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { connection } from '../../../frame/server.ts';
import { tell } from '../../../frame/shell.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { typed } from '../../../kit/typed.ts';
import { type Hit, keepVisit, searchKept, type Visit } from '../cache.ts';
import { colourOf } from '../colours.ts';
import { courses } from '../courses/server.ts';
import { lastSubject } from '../courses/subject-list.ts';

interface Found {
  chapters: readonly Hit[];
  topics: readonly Hit[];
}
const state = store({ text: '', found: undefined as Found | undefined, recent: [] as readonly Visit[] });

/** A search starts when nothing was typed for this long. It cancels the search before it. */
const pauseMs = 500;
let timer: ReturnType<typeof setTimeout> | undefined;
let runningSearch = new AbortController();

async function fetchHits(text: string, signal: AbortSignal): Promise<Found | undefined> {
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
function search(typed: string) {
  const text = typed.trim().toLowerCase();
  state.text = typed;
  if (!text) state.found = undefined;
  clearTimeout(timer);
  runningSearch.abort();
  runningSearch = new AbortController();
  const { signal } = runningSearch;
  if (!text) return;
  timer = setTimeout(async () => {
    let found = connection.online ? await fetchHits(text, signal) : undefined;
    // `connection.online` is read again, because `fetchHits` may have been the first call to fail without a connection.
    if (!connection.online) found = await searchKept(text);
    if (found && !signal.aborted) state.found = found;
  }, pauseMs);
}

/**
 * Gives the phone's status bar the app's colour. While a topic or chapter is open, it has the colour of the subject.
 */
const resetStatusBar = () => tell('switchCover', 'ova');
/** The recent topics are stored without the colours of their subjects, so all open in blue. */
const recentColour = 'blueD';
/** Opens a topic and puts it at the top of the recent topics. */
async function visitTopic({ id, key, name }: Pick<Hit, 'id' | 'key' | 'name'>, colour: string, subject: string) {
  search('');
  tell('switchCover', colour);
  const visited = keepVisit({ id, key, name, subject });
  const { openTopic } = await import('../courses/lesson.ts');
  await openTopic({ id: Number(id), key, name }, { name: subject, colour }, resetStatusBar);
  state.recent = await visited;
}
async function openChapter(hit: Hit) {
  search('');
  tell('switchCover', hit.colour);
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
          <span class="kind tone" style=${colourOf(hit.colour)}>${icon('book')}</span>
          <span class="text"><b>${hit.name}</b></span>${icon('next')}</button></li>`,
      )}</ul>`
    : '';

export const searchView = () => {
  const { text, found, recent } = state;
  return html`<div class="look-up">
      <input class="input" type="text" inputmode="search" aria-label="Search chapter and topics" placeholder="Search chapter and topics"
        .value=${live(text)} @input=${(event: Event) => search(typed(event))}>
      ${text ? html`<button class="tool" aria-label="Clear" @click=${() => search('')}>${icon('close')}</button>` : ''}
    </div>
    ${
      found?.chapters.length || found?.topics.length
        ? html`<div class="results" role="region" aria-label="Results">${hitList('In Chapter', found.chapters, openChapter)}
          ${hitList('In Topic', found.topics, hit => visitTopic(hit, hit.colour, lastSubject()))}</div>`
        : ''
    }
    ${
      recent.length
        ? html`<h2 class="section">Recent Topics</h2><ul class="list" aria-label="Recent Topics">${recent.map(
            visit => html`<li><button class="row" @click=${() => visitTopic(visit, recentColour, visit.subject)}>
              <span class="text"><b>${visit.name}</b></span>${icon('next')}</button></li>`,
          )}</ul>`
        : ''
    }`;
};
