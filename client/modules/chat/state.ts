/** The data that the chat's screens show: the groups, the open thread, and the messages that are not sent yet. */
import { type ChatGroup, type ChatMessage, chatService } from '../../../contract/services/chat.ts';
import type { OutgoingMessage } from '../../../contract/tables.ts';
import { storage } from '../../device/storage.ts';
import { serviceOf } from '../../frame/server.ts';
import { account, mayUse } from '../../frame/session.ts';
import { shell } from '../../frame/shell.ts';
import { store } from '../../kit/draw.ts';

export const chat = serviceOf(chatService);
/** Tells which device has sent a message. It is "page" when this page was opened without the shell. */
export const deviceId = shell.getDeviceID?.() ?? 'page';

type Uncached = 'primary' | 'erased' | 'newest';
/** A group as the screens show it. Groups that come from the device's cache lack the `Uncached` fields. */
export interface Group extends Omit<ChatGroup, Uncached>, Partial<Pick<ChatGroup, Uncached>> {
  /** Groups without a name are not shown. */
  name: string;
  /** The number of unread messages. */
  unread: number;
  /** True until the whole thread is in the device's cache. */
  syncing?: boolean;
}

export const state = store({
  groups: [] as Group[],
  /** True once `groups` has come from the server or from the cache. */
  loaded: false,
  /** True when the groups could not be loaded, until somebody taps "Try again". */
  failed: false,
  outgoing: [] as readonly OutgoingMessage[],
});

/** What the office allows this account. These first values apply until the server sends its own with the groups. */
export const rights = {
  /** Sees a button to call each student. */
  callsStudents: true,
  /** Takes the attendance of colleagues, which the right "chat" includes. */
  takesStaffAttendance: mayUse('chat'),
};

/** The thread on view. `messages` is always replaced by a new list, because the same list is not drawn again. */
export const thread = store({
  group: undefined as Group | undefined,
  messages: [] as readonly ChatMessage[],
  /** Whether there may be older messages than the first of `messages`. */
  hasOlder: false,
  isLoadingOlder: false,
  /** The ids of the messages that are selected for deletion; undefined while no messages are being selected. */
  selected: undefined as ReadonlySet<number> | undefined,
});

/** Joins two lists in the order of the ids. For a message that is in both, the copy of the second list is taken. */
export function mergeMessages(list: readonly ChatMessage[], newer: readonly ChatMessage[]): ChatMessage[] {
  const all = new Map(list.map(message => [message.id, message]));
  for (const message of newer) all.set(message.id, message);
  return [...all.values()].sort((a, b) => a.id - b.id);
}

export const isMine = ({ senderId }: Pick<ChatMessage, 'senderId'>) => senderId === account.member;
export const groupOf = (groupId: number) => state.groups.find(({ id }) => id === groupId);

/** The storage key for the ids of the newest messages that the person has seen, by group. */
export const newestSeenKey = `gpdta${account.id}`;
export const readNewestSeen = () => storage.read<Record<string, number>>(newestSeenKey) ?? {};
/**
 * Adds new groups to the seen messages, with 0. Groups that are not on the list any more stay: the person may be added
 * to them again, and has read their messages.
 */
export function updateSeenGroups(groups: readonly Group[]) {
  const nothingSeen = Object.fromEntries(groups.map(({ id }) => [id, 0]));
  storage.write(newestSeenKey, { ...nothingSeen, ...readNewestSeen() });
}
/** Marks all messages of the open thread as seen. */
export function markThreadSeen() {
  const { group, messages } = thread;
  if (!group) return;
  group.unread = 0;
  // Messages sent from this device have no `groupKey` until a poll brings the server's copies. They don't count,
  // because older messages of other people may still be missing.
  const newest = messages.findLast(({ groupKey }) => groupKey)?.id ?? 0;
  const seen = readNewestSeen();
  if (newest > (seen[group.id] ?? 0)) storage.write(newestSeenKey, { ...seen, [group.id]: newest });
}

/**
 * The text that a group's card shows for its last message. It is a blank for files without a text, because an empty text
 * means that the group has no messages.
 */
export const cardText = ({ text }: Pick<ChatMessage, 'text'>) => text || ' ';
/**
 * Shows the text of a message on the group's card, and moves the group to the top of the list. It stays in its place if
 * the server had the message already when it sent the list: an unread message can be older than those of other groups.
 * A message that was just written has no `id` yet.
 */
export function showOnCard(groupId: number, text: string, id = Number.MAX_SAFE_INTEGER) {
  const group = groupOf(groupId);
  if (!group) return;
  group.text = text;
  const isNew = id > (group.newest ?? 0);
  state.groups = isNew ? [group, ...state.groups.filter(other => other !== group)] : [...state.groups];
}
