/** Loads the groups and their new messages, after each push message and every ten seconds while the chat is on view. */
import type { ChatGroup, ChatMessage, Erasure } from '../../../contract/services/chat.ts';
import { isAdmin } from '../../frame/session.ts';
import { quietly } from '../../kit/ask.ts';
import { wait } from '../../kit/draw.ts';
import { isOnView, untilOnView, untilSeen } from '../../kit/focus.ts';
import { say } from '../../kit/messages.ts';
import { tellFilled } from '../../kit/page.ts';
import { createRefresher } from '../../kit/refresh.ts';
import { goHome } from '../../kit/screens.ts';
import { loadBelowGroups } from './below-groups.ts';
import { removeFromOutbox, showInNewClass } from './outbox.ts';
import { hasCache, source } from './school-or-coaching.ts';
import { isAtEnd, scrollToEnd } from './scroll.ts';
import { playIncoming } from './sounds.ts';
import {
  cardText,
  chat,
  deviceId,
  type Group,
  groupOf,
  isMine,
  markThreadSeen,
  mergeMessages,
  newestSeenKey,
  readNewestSeen,
  rights,
  showOnCard,
  state,
  thread,
  updateSeenGroups,
} from './state.ts';

/** Returns false when the server could not be asked. */
async function loadGroups() {
  const reply = await quietly(chat.groups, {});
  if (!reply) return false;
  // The office may have changed these rights since the account was opened.
  rights.callsStudents = isAdmin || reply.callsStudents;
  rights.takesStaffAttendance = isAdmin || reply.usesAdminTools;
  const groups = reply.groups
    // A group without a name is not shown.
    .filter((group): group is ChatGroup & { name: string } => group.name !== null)
    .map((group): Group => {
      // In a coaching institute, a new group is `syncing` until the device has copied its whole thread into the cache.
      const { unread, syncing } = groupOf(group.id) ?? { unread: 0, syncing: hasCache };
      return { ...group, unread, syncing };
    });
  updateSeenGroups(groups);
  Object.assign(state, { groups, loaded: true });
  void tellFilled();
  if (thread.group) showThreadOf(thread.group);
  showInNewClass();
  await source.storeGroups(groups);
  if (!hasCache) {
    // Without a cache the page has no messages from before this call. So all erasures up to now count as done, and later
    // calls ask only for newer ones.
    const erasuresUpToNow = Object.fromEntries(groups.map(({ id, erased }) => [id, erased ?? 0]));
    source.erasures = { ...erasuresUpToNow, ...source.erasures };
  }
  // `storeGroups` may have changed the texts on the groups' cards. Setting the list draws the cards again.
  state.groups = [...state.groups];
  void loadBelowGroups();
  return true;
}

/** Shows what has changed about the group of the open thread. Closes the thread when the group is gone from the list. */
function showThreadOf({ id, name }: Group) {
  const group = groupOf(id);
  if (group) {
    thread.group = group;
    return;
  }
  // A student was moved to another class, or a teacher was taken out of the group. New messages would not come here.
  goHome();
  if (isOnView()) say(`${name} is no longer in your chat.`);
}

const pollEveryMs = 10_000;
/** After a poll that brings this many messages, the server may have more: the next poll follows at once. */
const fullPoll = 100;

/** True from a call of `askForNews`, as after a push message, until the next poll. */
let isNewsExpected = false;
/** True while the list of groups has to be loaded again, because groups may have been added or removed. */
let groupsOutdated = true;
/** Returns false when the groups had to be loaded again and the server could not be asked. */
async function loadOutdatedGroups() {
  if (!groupsOutdated) return true;
  groupsOutdated = false;
  if (await loadGroups()) return true;
  groupsOutdated = true;
  state.failed = true;
  return false;
}
const lookForNews = createRefresher(
  async () => {
    if (!(await loadOutdatedGroups())) return undefined;
    const wasNewsExpected = isNewsExpected;
    isNewsExpected = false;
    const messageCount = await poll();
    if (messageCount === undefined) {
      // The poll has failed, so the news is still expected from the next one.
      isNewsExpected ||= wasNewsExpected;
      return undefined;
    }
    // If there are no new messages, the news can be that the person was added to a group or removed from one.
    if (wasNewsExpected && !messageCount) groupsOutdated = true;
    // With true, the next look for news follows at once.
    return groupsOutdated || messageCount >= fullPoll;
  },
  { alsoWhenHidden: true },
);
/** Loads the list of groups again, and then their new messages. */
export function renewGroups() {
  groupsOutdated = true;
  return lookForNews();
}
/** Looks for news that must exist, because a push message has come or a group could not be opened. */
export function askForNews() {
  isNewsExpected = true;
  return lookForNews();
}
/** Loads and shows new messages. Returns their number, or undefined when the server could not be asked. */
async function poll() {
  // Threads that are still being copied to the device are not polled yet.
  const groupIds = state.groups.filter(({ syncing }) => !syncing).map(({ id }) => id);
  if (!groupIds.length) return 0;
  const fetched = await source.newestFetched();
  const newestIds = groupIds.map(id => fetched[id] ?? 0);
  const { erasures } = source;
  const lastErasures = groupIds.map(id => erasures[id] ?? 0).join();
  const reply = await quietly(chat.newMessages, {
    groups: groupIds,
    seen: newestIds,
    device: deviceId,
    erased: lastErasures,
  });
  if (reply?.erasures.length) await removeErased(reply.erasures);
  if (reply?.messages.length) await showNew(reply.messages);
  return reply?.messages.length;
}

/** Removes messages that somebody has erased, perhaps while this device was off, and has the cards loaded again. */
async function removeErased(erasures: readonly Erasure[]) {
  for (const { group: id, first, last } of erasures) {
    await source.erase(id, { first, last });
    if (thread.group?.id === id) {
      thread.messages = thread.messages.filter(message => message.id < first || message.id > last);
    }
    const group = groupOf(id);
    if (group) group.unread = await source.countUnread(id);
  }
  source.erasures = {
    ...source.erasures,
    ...Object.fromEntries(erasures.map(({ group, id: erasureId }) => [group, erasureId])),
  };
  groupsOutdated = true;
}

async function showNew(messages: readonly ChatMessage[]) {
  // If the person has opened a thread during the poll, some of its new messages are on the device already.
  const fetched = await source.newestFetched();
  const fresh = messages.filter(({ group, id }) => id > (fetched[group] ?? 0));
  const openGroup = thread.group?.id;
  const seen = readNewestSeen();
  for (const message of fresh) {
    showOnCard(message.group, cardText(message), message.id);
    const group = groupOf(message.group);
    // Another window may have shown the message already.
    const isUnread = message.group !== openGroup && !isMine(message) && message.id > (seen[message.group] ?? 0);
    if (group && isUnread) group.unread++;
  }
  // A message can still be in the outbox although the server has it, for example when the reply to sending it was lost.
  void removeFromOutbox(messages.filter(isMine));
  const inThread = messages.filter(({ group }) => group === openGroup);
  if (inThread.length) {
    // This is read before the new messages are drawn, because drawing them changes how far the thread is scrolled.
    const followsEnd = isAtEnd();
    if (inThread.some(message => !isMine(message) && fresh.includes(message))) playIncoming();
    thread.messages = mergeMessages(thread.messages, inThread);
    // The phone may be locked with the thread open. If the app ends before the person is back, they are still unread.
    void untilSeen().then(markThreadSeen);
    if (followsEnd) void scrollToEnd();
  }
  await source.storeMessages(messages);
}

async function countUnreadAgain() {
  for (const group of state.groups) {
    // The open thread counts as read as soon as the person looks at it again.
    if (group !== thread.group) group.unread = await source.countUnread(group.id);
  }
  // Setting the list draws the cards again.
  state.groups = [...state.groups];
}
if (WEB) {
  // The person has read a thread in another window.
  window.addEventListener('storage', ({ key }) => {
    if (key === newestSeenKey) void countUnreadAgain();
  });
}

/** Shows the groups that are stored on the device, and then looks for news until the page is closed. */
export async function watchNews() {
  const storedGroups = await source.knownGroups();
  if (storedGroups.length && !state.loaded) Object.assign(state, { groups: storedGroups, loaded: true });
  while (true) {
    void lookForNews();
    await wait(pollEveryMs);
    await untilOnView();
  }
}
