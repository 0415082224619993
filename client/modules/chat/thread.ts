/** The screen of a group's thread. It opens at the newest message and loads older ones while the person scrolls up. */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { accountIfSeveral, isAdmin, isSchool, isStudent } from '../../frame/session.ts';
import { ask } from '../../kit/ask.ts';
import { readDraft, writeDraft } from '../../kit/drafts.ts';
import { drawn } from '../../kit/draw.ts';
import { untilOnView } from '../../kit/focus.ts';
import { icon } from '../../kit/icons.ts';
import { say, texts } from '../../kit/messages.ts';
import { noRows } from '../../kit/no-rows.ts';
import { rowOpener } from '../../kit/reopen.ts';
import { go, type HeadingAction, type Screen, showConfirm } from '../../kit/screens.ts';
import { typed } from '../../kit/typed.ts';
import { type BubbleActions, bubbles } from './bubbles.ts';
import { showCopied } from './message-text.ts';
import { askForNews, renewGroups } from './news.ts';
import { noteLeft, noteOpen } from './open-group.ts';
import { removeFromOutbox, send, sendAgain } from './outbox.ts';
import { composeMessage } from './post.ts';
import { erasesWholeThreads, source } from './school-or-coaching.ts';
import { isNearTop, scrollToEnd, threadElement } from './scroll.ts';
import { cardText, chat, type Group, markThreadSeen, mergeMessages, showOnCard, state, thread } from './state.ts';

/** The `sessionStorage` key under which the web edition remembers the group whose thread is open. */
const openThreadKey = 'thread';
/** Counts the taps on groups. When several groups were tapped, only the last one opens, even if another loads later. */
let tapCount = 0;
/** Opens the thread again after a reload, once the chat is on view: the messages of an open thread count as read. */
export async function reopenThread() {
  const readGroups = async () => {
    await renewGroups();
    await untilOnView();
    // If the person has tapped a group meanwhile, that one stays open: `rowOpener` finds nothing in an empty list.
    return tapCount ? [] : state.groups;
  };
  const openById = rowOpener(readGroups, openThread);
  await openById(sessionStorage.getItem(openThreadKey) ?? '');
}

export async function openThread(group: Group) {
  if (group.syncing) return say('Please Wait', 'note');
  const tap = ++tapCount;
  const page = await source.open(group);
  if (tap !== tapCount) return;
  // The group may have been deleted. Looking for news removes the card of a deleted group.
  if (!page) {
    void askForNews();
    return;
  }
  Object.assign(thread, { ...page, group, isLoadingOlder: false, selected: undefined });
  showLastOnCard();
  markThreadSeen();
  noteOpen(group);
  if (WEB) sessionStorage.setItem(openThreadKey, String(group.id));
  go(threadScreen);
  await drawn();
  void loadOlderIfNear();
}

/** Shows the last message of the thread on the group's card, also after messages were deleted. */
function showLastOnCard() {
  const { group, messages } = thread;
  if (!group) return;
  const lastMessage = state.outgoing.findLast(entry => entry.group === group.id) ?? messages.at(-1);
  group.text = lastMessage ? cardText(lastMessage) : '';
}

/** Loads older messages when the person has scrolled near the oldest one on view. */
async function loadOlderIfNear() {
  const element = threadElement();
  const { group, messages, hasOlder, isLoadingOlder } = thread;
  const [oldest] = messages;
  if (!group || !oldest || !hasOlder || isLoadingOlder) return;
  if (!element || !isNearTop(element)) return;
  thread.isLoadingOlder = true;
  const page = await source.openOlder(group, oldest);
  // The person may have left this thread meanwhile.
  if (thread.group?.id !== group.id) return;
  // If the person has left the thread and opened it again meanwhile, it shows only its newest messages, and adding this
  // page would leave a gap.
  if (page && thread.messages[0]?.id === oldest.id) {
    thread.messages = mergeMessages(page.messages, thread.messages);
    thread.hasOlder = page.hasOlder;
  }
  await drawn();
  thread.isLoadingOlder = false;
  // After a failure the next try comes when the person scrolls again.
  if (page) void loadOlderIfNear();
}

const draftName = () => `thread ${thread.group?.id}`;
function sendText() {
  const { group } = thread;
  const text = readDraft(draftName()).trim();
  writeDraft(draftName(), '');
  document.querySelector<HTMLElement>('.writing textarea')?.focus();
  if (!group || !text) return;
  send({ group: group.id, groupName: group.name, text, files: '', toId: null, toName: null });
  showOnCard(group.id, text);
  void scrollToEnd();
}

const bubbleActions: BubbleActions = {
  reply: ({ senderId, sender }) => composeMessage({ id: senderId, name: sender, title: `Reply to ${sender}` }),
  async sendAgain(entry) {
    await sendAgain(entry);
    void scrollToEnd();
  },
  async remove(entry) {
    await removeFromOutbox([entry]);
    showLastOnCard();
  },
  toggleSelection({ id }) {
    const selected = new Set(thread.selected);
    if (!selected.delete(id)) selected.add(id);
    thread.selected = selected.size ? selected : undefined;
  },
};

async function deleteSelected() {
  const { selected, group } = thread;
  if (!group) return;
  // The first tap on "Delete messages" starts the selection.
  if (!selected) {
    thread.selected = new Set();
    return;
  }
  // A second tap without any selected message ends the selection.
  if (!selected.size) {
    thread.selected = undefined;
    return;
  }
  if (!(await showConfirm(`Delete ${selected.size} message(s) ?`, { danger: true }))) return;
  const keys = thread.messages.filter(({ id }) => selected.has(id)).map(({ key }) => key);
  if (!(await ask(chat.deleteMessages({ messages: keys }), { successText: texts.deleted }))) return;
  thread.messages = thread.messages.filter(({ id }) => !selected.has(id));
  thread.selected = undefined;
  for (const id of selected) await source.erase(group.id, { first: id, last: id });
  showLastOnCard();
}
async function eraseAll() {
  const { group } = thread;
  if (!group || !(await showConfirm('Erase all messages ?', { danger: true }))) return;
  if (!(await ask(chat.clearGroup({ group: group.key })))) return;
  Object.assign(thread, { messages: [], hasOlder: false });
  showLastOnCard();
  await source.erase(group.id, { first: 0, last: Number.MAX_SAFE_INTEGER });
}

function headingActions(): HeadingAction[] {
  const { group } = thread;
  if (isStudent || !group) return [];
  const members: HeadingAction = {
    label: 'Members',
    icon: 'people',
    run: async () => (await import('./members.ts')).openMembers(),
  };
  if (!isAdmin) return [members];
  const add: HeadingAction = {
    label: 'Add Participant',
    icon: 'addPerson',
    run: async () => (await import('../../kit/teachers.ts')).chooseTeachers(group),
  };
  const erase: HeadingAction = erasesWholeThreads
    ? { label: 'Erase all messages', icon: 'bin', run: eraseAll }
    : { label: thread.selected ? 'Delete selected messages' : 'Delete messages', icon: 'bin', run: deleteSelected };
  return group.kind === 'class' ? [members, add, erase] : [members, erase];
}

/** On the phones of schools Enter starts a new line. Everywhere else it sends the message. */
const enterSends = !isSchool || matchMedia('(any-pointer: fine)').matches;
function onKey(event: KeyboardEvent) {
  if (event.key !== 'Enter' || event.shiftKey || !enterSends) return;
  event.preventDefault();
  sendText();
}

/** Keeps the focus in the text when "Send" is tapped, so that the phone's keyboard stays open. */
const keepKeyboard = (event: Event) => event.preventDefault();

function messageList({ messages, selected }: typeof thread, group: Group) {
  const outgoing = state.outgoing.filter(entry => entry.group === group.id);
  if (!messages.length && !outgoing.length) return noRows('chat', { text: 'No messages yet' });
  // Screen readers say new messages, but not the older ones that scrolling up loads.
  const isSpoken = !thread.isLoadingOlder && !selected;
  return html`<div class="messages" role="list" aria-label="Messages" aria-live=${isSpoken ? 'polite' : 'off'}>${bubbles(group, messages, outgoing, selected, bubbleActions)}</div>`;
}

export const threadScreen: Screen = {
  cssClass: 'talk',
  title: () => (thread.selected ? `${thread.selected.size} selected` : (thread.group?.name ?? '')),
  // All branches have the same classes, so a teacher of two branches has two groups with the name "7 B". So has a family
  // with a child in each.
  subtitle: accountIfSeveral,
  hidesMenu: true,
  actions: headingActions,
  mayLeave() {
    // While messages are being selected, going back only ends the selection.
    const isSelecting = thread.selected !== undefined;
    thread.selected = undefined;
    return !isSelecting;
  },
  afterLeaving() {
    if (thread.group) noteLeft(thread.group);
    if (WEB) sessionStorage.removeItem(openThreadKey);
    Object.assign(thread, { group: undefined, messages: [], selected: undefined });
  },
  view: () => html`
    <div class="scroll thread" @scroll=${loadOlderIfNear} @copy=${showCopied}>
      ${thread.group && messageList(thread, thread.group)}
      ${thread.isLoadingOlder ? html`<p class="older" role="status">Loading older messages</p>` : ''}
    </div>
    <form class="writing" @submit=${(event: Event) => {
      event.preventDefault();
      sendText();
    }}>
      ${
        isStudent
          ? ''
          : html`<button type="button" class="tool" aria-label="Attach Files"
              @click=${() => composeMessage()}>${icon('attach')}</button>`
      }
      <textarea rows="1" aria-label="Message" placeholder="Message" .value=${live(readDraft(draftName()))}
        @input=${(event: Event) => writeDraft(draftName(), typed(event))} @keydown=${onKey}></textarea>
      <button class="tool send" aria-label="Send" @mousedown=${keepKeyboard}>${icon('send')}</button>
    </form>`,
};
