/** The timeline of one person in the community: photos, recordings, files and posts. */
import '../modules/community/community.css';
import { html } from 'lit-html';
import {
  filesInStrip,
  type PostedFile,
  timelinePostsAtOnce,
  timelineService,
} from '../../contract/services/timelines.ts';
import { serviceOf } from '../frame/server.ts';
import { ask } from '../kit/ask.ts';
import { showAttachments } from '../kit/attachments.ts';
import { avatar } from '../kit/avatar.ts';
import { store } from '../kit/draw.ts';
import { fetchAhead } from '../kit/files/received.ts';
import { icon } from '../kit/icons.ts';
import { noRows } from '../kit/no-rows.ts';
import { go } from '../kit/screens.ts';
import { createTables } from '../modules/community/cache.ts';
import { refreshFeed } from '../modules/community/home.ts';
import { openPage } from '../modules/community/page.ts';
import { postList } from '../modules/community/post.ts';
import {
  addToFeed,
  createFeed,
  keepPosts,
  nextSequenceNumber,
  onScroll,
  posts,
  postsOf,
} from '../modules/community/records.ts';

const server = serviceOf(timelineService);

interface Person {
  name: string;
  key: string;
}
/** Friends are all people whose posts the person who uses the app can see. Every timeline shows the same ones. */
const state = store({ friends: [] as readonly Person[] });

/** The files above the posts, by kind. Each strip has the newest ones, and a button for the screen with all of them. */
const strips = {
  pictures: { title: 'Photos', buttonLabel: 'See All Photos', screenTitle: 'All Photos' },
  media: { title: 'Audio / Video', buttonLabel: 'See All Videos', screenTitle: 'Video & Audio' },
  documents: { title: 'Files', buttonLabel: 'See All Files', screenTitle: 'All Files' },
} as const;
type Strip = keyof typeof strips;
const stripNames = Object.keys(strips) as Strip[];

const filesView = (files: readonly PostedFile[] = []) =>
  files.length ? showAttachments(files, { inPlace: true }) : html`<p class="none">No records found</p>`;

async function openFiles(person: Person, kind: Strip) {
  const view = store({ files: [] as readonly PostedFile[], ended: false });
  async function load() {
    // Files have the key of their post, and the reply has the files of older posts. "0" asks for the newest files.
    const anchor = view.files.at(-1)?.key ?? '0';
    const reply = await ask(server.postedFiles({ person: person.key, kind, anchor }), { coversPage: true });
    fetchAhead(reply?.files ?? []);
    if (reply) Object.assign(view, { files: [...view.files, ...reply.files], ended: !reply.files.length });
    return reply;
  }
  if (await load()) {
    go({
      title: strips[kind].screenTitle,
      cssClass: 'workbench',
      view: () => html`<div class="card">${filesView(view.files)}</div>
        ${view.ended ? '' : html`<button class="quiet" @click=${load}>More</button>`}`,
    });
  }
}

const friendRow = (person: Person) => html`
  <li><button class="row" @click=${() => openTimeline(person)}>${avatar(person.name)}
    <span class="text"><b>${person.name}</b></span>${icon('next')}</button></li>`;
const openFriends = () =>
  go({ title: 'Friends', view: () => html`<ul class="list">${state.friends.map(friendRow)}</ul>` });
/** The number of friends that the timeline shows. A button opens the list of all. */
const mostFriends = 6;
function friendsView() {
  const { friends } = state;
  const rows = friends.slice(0, mostFriends).map(friendRow);
  return html`
    <h2 class="section">Friends</h2>
    ${rows.length ? html`<ul class="list" aria-label="Friends">${rows}</ul>` : noRows('people')}
    ${friends.length > mostFriends ? html`<button class="quiet" @click=${openFriends}>See All Friends</button>` : ''}`;
}

function stripView(person: Person, strip: Strip, files: readonly PostedFile[] = []) {
  const { title, buttonLabel } = strips[strip];
  const button = html`<button class="quiet" @click=${() => openFiles(person, strip)}>${buttonLabel}</button>`;
  return html`<h2 class="section">${title}</h2>
    <div class="card">${filesView(files)}</div>
    ${files.length === filesInStrip ? button : ''}`;
}
async function openTimeline(person: Person) {
  // With this number, `keepPosts` sees which posts have changed since the call began, and keeps their changes.
  const callNumber = nextSequenceNumber();
  const reply = await ask(server.posts({ key: person.key, keyType: 'person' }), { coversPage: true });
  if (!reply) return;
  // The files above the posts are in view at once. Those of the posts are fetched when they are scrolled into view.
  for (const strip of stripNames) fetchAhead(reply[strip] ?? []);
  const feed = Object.assign(createFeed(person.key), {
    isOfOnePerson: true,
    ended: reply.posts.length < timelinePostsAtOnce,
  });
  addToFeed(feed, keepPosts(reply.posts, callNumber));
  go({
    title: person.name,
    cssClass: 'workbench',
    view: () => html`<div class="scroll" @scroll=${onScroll(feed)}>
      ${stripNames.map(strip => stripView(person, strip, reply[strip]))}
      ${friendsView()}
      <h2 class="section">Posts</h2>
      ${postsOf(feed).length ? postList(postsOf(feed), { openPage }) : noRows('share')}</div>`,
  });
}

/** Opens the timeline of the person who uses the app. */
export async function showTimeline() {
  void createTables();
  // `refreshFeed` fills `posts`.
  const [reply] = await Promise.all([ask(server.ownDetails(), { coversPage: true }), refreshFeed()]);
  // The list has only the caller.
  const [me] = reply?.people ?? [];
  if (!me) return;
  const authors = new Map<string, Person>();
  for (const { author, authorKey } of posts.values()) authors.set(authorKey, { name: author, key: authorKey });
  state.friends = [...authors.values()].filter(({ key }) => key !== me.key);
  await openTimeline(me);
}
