/** What the chat shows: groups, the open thread and messages on their way. Everything else is derived when drawing. */
import { type ChatGroup, type ChatMessage, chatService } from '../../../contract/services/chat.ts';
import type { Outgoing } from '../../../contract/tables.ts';
import { storage } from '../../device/storage.ts';
import { serviceOf } from '../../frame/server.ts';
import { account, mayUse } from '../../frame/session.ts';
import { shell } from '../../frame/shell.ts';
import { store } from '../../kit/draw.ts';

export const chat = serviceOf(chatService);
export const deviceId = shell.getDeviceID?.() ?? 'page';

export interface Group
  extends Omit<ChatGroup, 'text' | 'primary' | 'erased'>,
    Partial<Pick<ChatGroup, 'primary' | 'erased'>> {
  name: string;
  /** Text of the last message; empty when there is none. */
  text: string;
  unread: number;
  /** The group's messages are still on their way to the device's cache. */
  syncing?: boolean;
}

export const state = store({
  groups: [] as Group[],
  /** The server or the cache has told the groups. */
  loaded: false,
  /** The server did not tell the groups; false again when somebody wants to try at once. */
  failed: false,
  outgoing: [] as readonly Outgoing[],
});

/** What the server allows this account beyond its role. */
export const rights = {
  /** Staff may call students. */
  seesContacts: true,
  /** Takes the attendance of colleagues. */
  marksStaff: mayUse('chat'),
};

/** The thread on view. Its list is replaced, never changed: a list that is the same needs no drawing. */
export const thread = store({
  group: undefined as Group | undefined,
  messages: [] as readonly ChatMessage[],
  /** Older ones may be there. */
  hasOlder: false,
  loadsOlder: false,
  /** Messages that are chosen for deletion, by server id; undefined while nobody is choosing. */
  chosen: undefined as ReadonlySet<number> | undefined,
});

/** Both lists as one in the order of the server; of a message that is in both, the second list's copy stays. */
export function merge(list: readonly ChatMessage[], newer: readonly ChatMessage[]): ChatMessage[] {
  const all = new Map(list.map(message => [message.id, message]));
  for (const message of newer) all.set(message.id, message);
  return [...all.values()].sort((a, b) => a.id - b.id);
}

export const isMine = ({ senderId }: Pick<ChatMessage, 'senderId'>) => senderId === account.member;
export const groupOf = (group: number) => state.groups.find(({ id }) => id === group);

/** The newest message that the person has seen in each group. */
const seenKey = `gpdta${account.id}`;
export const readSeen = () => storage.read<Record<string, number>>(seenKey) ?? {};
/** The groups of now: those that are gone lose their entry, new ones begin with 0. */
export function keepSeen(groups: readonly Group[]) {
  const before = readSeen();
  storage.write(seenKey, Object.fromEntries(groups.map(({ id }) => [id, before[id] ?? 0])));
}
/** Everything in the open thread is seen. */
export function seeThread() {
  const { group, messages } = thread;
  if (!group) return;
  group.unread = 0;
  // Before a message that was written here, others may still be to come.
  const newest = messages.findLast(({ groupKey }) => groupKey)?.id ?? 0;
  const seen = readSeen();
  if (newest > (seen[group.id] ?? 0)) storage.write(seenKey, { ...seen, [group.id]: newest });
}

/** Puts a text on the card of its group, which comes first among its kind: people look for talk where it is newest. */
export function showOnCard(id: number, text: string) {
  const group = groupOf(id);
  if (!group) return;
  group.text = text;
  state.groups = [group, ...state.groups.filter(other => other !== group)];
}
