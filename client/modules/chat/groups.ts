/** The first screen of the chat: every group with its last message and the number of unread ones. */
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { beginningOf } from '../../../contract/beginning.ts';
import { homeworkIn } from '../../../contract/services/chat.ts';
import { connection } from '../../frame/server.ts';
import { accountIfSeveral, isAdmin, isSchool } from '../../frame/session.ts';
import { avatar } from '../../kit/avatar.ts';
import { blankRows } from '../../kit/blank.ts';
import { icon } from '../../kit/icons.ts';
import { notLoaded } from '../../kit/no-rows.ts';
import { plainText } from '../../kit/richtext.ts';
import { optionsButton, type Screen, showMenu } from '../../kit/screens.ts';
import { belowGroups } from './below-groups.ts';
import { renewGroups } from './news.ts';
import { source } from './school-or-coaching.ts';
import { type Group, state, thread } from './state.ts';
import { openThread } from './thread.ts';
import { legend, toolsOf } from './tools/entries.ts';

/** A card shows one line of the last message. Longer texts are cut to this length, since laying them out takes time. */
const previewLength = 200;
const preview = ({ text, syncing }: Group) => {
  if (syncing) return 'Syncing';
  if (!text) return source.noMessagesText;
  const beginning = beginningOf(text, previewLength);
  const homework = homeworkIn(beginning);
  return (homework ? homework.heading + homework.text : plainText(beginning)).trim() || 'Media';
};
const highestBadge = 99;

/** The icon on the card of a group with messages that the server does not have yet, or has refused. */
function unsentSign({ id }: Group) {
  const unsent = state.outgoing.filter(({ group }) => group === id);
  if (!unsent.length) return '';
  const refused = unsent.some(entry => entry.refused);
  const label = `${unsent.length} not sent${refused ? '' : ' yet'}`;
  return html`<span class="unsent ${refused ? 'refused' : ''}" role="img" aria-label=${label}>${icon(refused ? 'alert' : 'clock')}</span>`;
}

function toolButtons(group: Group) {
  const options = toolsOf(group, 'menu').map(({ label, open }) => ({ label, run: () => open(group) }));
  const buttons = toolsOf(group, 'card');
  if (!buttons.length && !options.length) return '';
  return html`<div class="tools">${buttons.map(
    ({ label, fullName, open }) =>
      html`<button class="shortcut" aria-label="${label}, ${fullName(group)}" @click=${() => open(group)}>${label}</button>`,
  )}${options.length ? optionsButton(group.name, () => showMenu(options, group.name)) : ''}</div>`;
}

function unreadBadge({ unread }: Group) {
  if (!unread) return '';
  const count = unread > highestBadge ? `${highestBadge}+` : unread;
  return html`<span class="badge" role="img" aria-label="${unread} unread">${count}</span>`;
}
/** Beside an open thread the list of groups is narrow. Names with more letters need a whole line above the tools. */
const longestShortName = 9;
const groupRow = (group: Group) => html`
  <li class="group ${WEB && group.name.length > longestShortName ? 'long' : ''}" aria-current=${group === thread.group ? 'true' : nothing}>
    <button class="row" @click=${() => openThread(group)}>
      ${avatar(group.name)}
      <span class="text"><b>${group.name}</b><span class="news"><small>${preview(group)}</small>${unsentSign(group)}${unreadBadge(group)}</span></span>
    </button>
    ${toolButtons(group)}
  </li>`;

function tryAgain() {
  state.failed = false;
  void renewGroups();
}
function viewWhileLoading() {
  if (!connection.online) {
    return html`<div class="nothing" role="status">${icon('refresh')}<b>No internet connection.</b>
      <p>Your groups appear as soon as it is back.</p></div>`;
  }
  return state.failed ? notLoaded(tryAgain) : blankRows('Your groups are on their way', 6);
}
/** Stands below the group of the staff as long as a colleague has no other groups. */
function noClassesNote() {
  const place = isSchool ? 'class' : 'batch';
  return html`<p class="none">${
    isAdmin
      ? `Each ${place} that you add in Erp gets a group here.`
      : `If you teach a ${place}, the office adds you to its group.`
  }</p>`;
}
function view() {
  if (!state.loaded) return viewWhileLoading();
  if (!state.groups.length) {
    return html`<div class="nothing">${icon('chat')}<b>No groups yet</b>
      <p>Your institute adds you to the groups of your classes.</p></div>`;
  }
  // The group of the staff comes before the groups of the classes.
  const groups = ['staff', 'class'].flatMap(kind => state.groups.filter(group => group.kind === kind));
  return html`<ul class="list" aria-label="Groups">${repeat(groups, group => group.id, groupRow)}</ul>
    ${groups.some(({ kind }) => kind === 'class') ? '' : noClassesNote()}${belowGroups()}`;
}
export const groupScreen: Screen = {
  title: 'Chat',
  cssClass: 'groups',
  staysBeside: true,
  // The second line explains the short labels on the cards, such as "HW".
  subtitle: () => [accountIfSeveral(), legend(state.groups)].filter(Boolean).join('\n'),
  view,
};
