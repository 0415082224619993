/** The groups, and what is new in them: told by push, and asked for every ten seconds while the chat is on view. */
import type { ChatGroup, ChatMessage, Erasure } from '../../../contract/services/chat.ts';
import { isAdmin } from '../../frame/session.ts';
import { quietly } from '../../kit/ask.ts';
import { wait } from '../../kit/draw.ts';
import { untilOnView } from '../../kit/focus.ts';
import { refresher } from '../../kit/refresh.ts';
import { loadBelowGroups } from './below-groups.ts';
import { hasCache, source } from './kind.ts';
import { removeFromOutbox } from './outbox.ts';
import { readsEnd, toEnd } from './scroll.ts';
import { playIncoming } from './sounds.ts';
import {
  chat,
  deviceId,
  type Group,
  groupOf,
  isMine,
  keepSeen,
  merge,
  rights,
  seeThread,
  showOnCard,
  state,
  thread,
} from './state.ts';

/** Answers whether the server told the groups. */
async function loadGroups() {
  const reply = await quietly(chat.groups, {});
  if (!reply) return false;
  rights.seesContacts = !!reply.isAdmin || reply.callsStudents;
  // The office may have changed it since the account was opened.
  rights.marksStaff = isAdmin || reply.access;
  const groups = reply.groups
    .filter((group): group is ChatGroup & { name: string } => group.name !== null)
    .map((group): Group => {
      const { unread, syncing } = groupOf(group.id) ?? { unread: 0, syncing: hasCache };
      return { ...group, unread, syncing };
    });
  keepSeen(groups);
  Object.assign(state, { groups, loaded: true });
  if (thread.group) thread.group = groupOf(thread.group.id) ?? thread.group;
  await source.keepGroups(groups);
  // A device that keeps nothing has nothing of what was erased before.
  if (!hasCache)
    source.erasures = { ...Object.fromEntries(groups.map(one => [one.id, one.erased ?? 0])), ...source.erasures };
  state.groups = [...state.groups];
  void loadBelowGroups();
  return true;
}

const pollEveryMs = 10_000;
/** Where a poll brings as many messages, there may be more. */
const fullPoll = 100;

/** A push message came that no turn has answered yet. */
let pushCame = false;
/** Groups may have come or gone. They are asked for until the server has told them. */
let groupsOutdated = true;
const lookForNews = refresher(
  async () => {
    if (groupsOutdated) {
      groupsOutdated = false;
      if (!(await loadGroups())) {
        groupsOutdated = state.failed = true;
        return undefined;
      }
    }
    const isAfterPush = pushCame;
    pushCame = false;
    const count = await poll();
    if (count === undefined) {
      pushCame ||= isAfterPush;
      return undefined;
    }
    // A push message without news: the person may be new to a group, or no longer in one.
    if (isAfterPush && !count) groupsOutdated = true;
    return groupsOutdated || count >= fullPoll;
  },
  { always: true },
);
export function renewGroups() {
  groupsOutdated = true;
  return lookForNews();
}
export function askForNews() {
  pushCame = true;
  return lookForNews();
}
/** Answers how many messages came, or nothing when the server could not be asked. */
async function poll() {
  const groups = state.groups.filter(({ syncing }) => !syncing).map(({ id }) => id);
  if (!groups.length) return 0;
  const fetched = await source.fetched();
  const seen = groups.map(id => fetched[id] ?? 0);
  const { erasures } = source;
  const erased = groups.map(id => erasures[id] ?? 0).join();
  const reply = await quietly(chat.newMessages, { groups, seen, device: deviceId, erased });
  if (reply?.erasures.length) await forgetErased(reply.erasures);
  if (reply?.messages.length) await showNew(reply.messages);
  return reply?.messages.length;
}

/** Somebody erased messages, perhaps while this device was off: they go here too, and the cards say what is left. */
async function forgetErased(erasures: readonly Erasure[]) {
  for (const { group: id, first, last } of erasures) {
    await source.erase(id, first, last);
    if (thread.group?.id === id)
      thread.messages = thread.messages.filter(message => message.id < first || message.id > last);
    const group = groupOf(id);
    if (group) group.unread = await source.unread(id);
  }
  source.erasures = { ...source.erasures, ...Object.fromEntries(erasures.map(({ group, id }) => [group, id])) };
  groupsOutdated = true;
}

async function showNew(messages: readonly ChatMessage[]) {
  const fetched = await source.fetched();
  const fresh = messages.filter(({ group, id }) => id > (fetched[group] ?? 0));
  const openGroup = thread.group?.id;
  for (const message of fresh) {
    showOnCard(message.group, message.text || ' ');
    const group = groupOf(message.group);
    if (group && message.group !== openGroup && !isMine(message)) group.unread++;
  }
  void removeFromOutbox(messages.filter(isMine));
  const inThread = messages.filter(({ group }) => group === openGroup);
  if (inThread.length) {
    // Asked before the new messages move the thread.
    const followsEnd = readsEnd();
    if (inThread.some(message => !isMine(message) && fresh.includes(message))) playIncoming();
    thread.messages = merge(thread.messages, inThread);
    seeThread();
    if (followsEnd) void toEnd();
  }
  await source.keep(messages);
}

/** Tells the groups, and then what is new in them for as long as the page lives. */
export async function watchNews() {
  const known = await source.knownGroups();
  if (known.length && !state.loaded) Object.assign(state, { groups: known, loaded: true });
  for (void lookForNews(); ; void lookForNews()) {
    await wait(pollEveryMs);
    await untilOnView();
  }
}
