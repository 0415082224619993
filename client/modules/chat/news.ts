/** The groups, and what is new in them: told by push, and asked for every ten seconds while the chat is on view. */
import type { ChatGroup, ChatMessage, Erasure } from '../../../contract/services/chat.ts';
import { isAdmin } from '../../frame/session.ts';
import { quietly } from '../../kit/ask.ts';
import { wait } from '../../kit/draw.ts';
import { onView } from '../../kit/focus.ts';
import { refresher } from '../../kit/refresh.ts';
import { loadBelowGroups } from './below-groups.ts';
import { hasCache, source } from './kind.ts';
import { forget } from './outbox.ts';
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
  showLast,
  state,
  thread,
} from './state.ts';

/** Answers whether the server told them. */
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
  await source.accept(groups);
  // A device that keeps nothing has nothing of what was erased before.
  if (!hasCache)
    source.erasures = { ...Object.fromEntries(groups.map(one => [one.id, one.erased ?? 0])), ...source.erasures };
  state.groups = [...state.groups];
  void loadBelowGroups();
  return true;
}

const interval = 10_000;
/** With as many new messages there may be more. */
const full = 100;

/** A push message came that no turn has answered yet. */
let told = false;
/** Groups may have come or gone: asked for until they are known. */
let outdated = true;
const lookForNews = refresher(
  async () => {
    if (outdated) {
      outdated = false;
      if (!(await loadGroups())) {
        outdated = state.failed = true;
        return undefined;
      }
    }
    const wasTold = told;
    told = false;
    const count = await poll();
    if (count === undefined) {
      told ||= wasTold;
      return undefined;
    }
    // A push message without news: the person may be new to a group, or no longer in one.
    if (wasTold && !count) outdated = true;
    return outdated || count >= full;
  },
  { always: true },
);
export function renewGroups() {
  outdated = true;
  return lookForNews();
}
export function askForNews() {
  told = true;
  return lookForNews();
}
/** Answers how many messages came, or nothing when the server could not be asked. */
async function poll() {
  const groups = state.groups.filter(({ syncing }) => !syncing).map(({ id }) => id);
  if (!groups.length) return 0;
  const fetched = await source.fetched();
  const seen = groups.map(id => fetched[id] ?? 0);
  const known = source.erasures;
  const erased = groups.map(id => known[id] ?? 0).join();
  const reply = await quietly(chat.newMessages, { groups, seen, device: deviceId, erased });
  if (reply?.erasures.length) await forgetErased(reply.erasures);
  if (reply?.messages.length) await receive(reply.messages);
  return reply?.messages.length;
}

/** Somebody erased messages, perhaps while this device was off: they go here too, and the cards say what is left. */
async function forgetErased(erasures: readonly Erasure[]) {
  for (const { group: gid, first, last } of erasures) {
    await source.erase(gid, first, last);
    if (thread.group?.id === gid) thread.messages = thread.messages.filter(({ id }) => id < first || id > last);
    const group = groupOf(gid);
    if (group) group.unread = await source.unread(gid);
  }
  source.erasures = { ...source.erasures, ...Object.fromEntries(erasures.map(({ group, id }) => [group, id])) };
  outdated = true;
}

async function receive(messages: readonly ChatMessage[]) {
  const fetched = await source.fetched();
  const fresh = messages.filter(({ group, id }) => id > (fetched[group] ?? 0));
  const onView = thread.group?.id;
  for (const message of fresh) {
    showLast(message.group, message.text || ' ');
    const group = groupOf(message.group);
    if (group && message.group !== onView && !isMine(message)) group.unread++;
  }
  void forget(messages.filter(isMine));
  const here = messages.filter(({ group }) => group === onView);
  if (here.length) {
    const follows = readsEnd();
    if (here.some(message => !isMine(message) && fresh.includes(message))) playIncoming();
    thread.messages = merge(thread.messages, here);
    seeThread();
    if (follows) void toEnd();
  }
  await source.keep(messages);
}

/** Tells the groups, and then what is new in them for as long as the page lives. */
export async function watchNews() {
  const known = await source.known();
  if (known.length && !state.loaded) Object.assign(state, { groups: known, loaded: true });
  for (void lookForNews(); ; void lookForNews()) {
    await wait(interval);
    await onView();
  }
}
