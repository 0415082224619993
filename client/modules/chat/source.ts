/**
 * Where threads come from. Schools read them from the server (`fromServer` below), coaching institutes from the device's
 * cache (`cache.ts`).
 */
import { type ChatMessage, fullPageLetters, minimumPageSize } from '../../../contract/services/chat.ts';
import { connection } from '../../frame/server.ts';
import { ask } from '../../kit/ask.ts';
import { serverTime } from '../../kit/dates.ts';
import { wait } from '../../kit/draw.ts';
import { chat, type Group, isMine, mergeMessages, readNewestSeen } from './state.ts';

export interface ThreadPage {
  messages: readonly ChatMessage[];
  /** Whether there may be older messages. */
  hasOlder: boolean;
}
export interface Source {
  /** Turns the stored time of a message into the time that this device shows. */
  timeOf(text: string): Date;
  /** What the card of a group without messages says. */
  noMessagesText: string;
  /** The groups that the device knows before the server answers. */
  knownGroups(): Promise<Group[]>;
  /** Stores the groups that the server has sent. */
  storeGroups(groups: readonly Group[]): Promise<void>;
  /** Loads the newest messages of a thread. Returns undefined after a failure, which the person has been told. */
  open(group: Group): Promise<ThreadPage | undefined>;
  /** Loads the messages before `oldest`, which is the first message on view. */
  openOlder(group: Group, oldest: ChatMessage): Promise<ThreadPage | undefined>;
  /** The id of the newest message that this device has fetched, by group. */
  newestFetched(): Promise<Record<string, number>>;
  /**
   * Stores messages that the server has. Copies that this device made when it sent a message have no `groupKey`, and
   * never replace the server's copies.
   */
  storeMessages(messages: readonly ChatMessage[]): Promise<void>;
  /** Removes the messages of a group whose ids lie between `first` and `last`, or are one of them. */
  erase(groupId: number, ids: { first: number; last: number }): Promise<void>;
  /** The number of other people's messages that were not read on this device. */
  countUnread(groupId: number): Promise<number>;
  /** The id of the last erasure that this device has heard of, by group. */
  erasures: Record<string, number>;
}

/** A school's thread opens with at least this many messages if it has them, or with fewer that are very long. */
const minimumOpeningSize = 30;
function mayHaveOlder(messages: readonly ChatMessage[]) {
  const letters = messages.reduce((sum, { text }) => sum + text.length, 0);
  return messages.length >= minimumOpeningSize || letters >= fullPageLetters;
}

/** The messages that this page has loaded, by group. Without a connection a thread opens again with these. */
const threadsInMemory = new Map<number, readonly ChatMessage[]>();
/** The groups whose threads are in memory down to the first message. */
const completeThreads = new Set<number>();
/**
 * The id of the newest message that came from the server, by group. It starts with the newest message that the person
 * has seen, so that the first poll brings the unread ones.
 */
const newestFetched = readNewestSeen();
const noteFetched = (groupId: number, messageId: number) => {
  newestFetched[groupId] = Math.max(newestFetched[groupId] ?? 0, messageId);
};

export const fromServer: Source = {
  timeOf: serverTime,
  noMessagesText: '',
  knownGroups: async () => [],
  storeGroups: async () => {},

  async open({ id, key }) {
    const newestBefore = threadsInMemory.get(id)?.at(-1)?.id ?? 0;
    const reply = await ask(chat.newestMessages({ group: key }), { coversPage: true });
    const inMemory = threadsInMemory.get(id);
    if (!reply) {
      // Older messages than these can only come from the server.
      return inMemory && !connection.online ? { messages: inMemory, hasOlder: !completeThreads.has(id) } : undefined;
    }
    // The reply begins with the newest message.
    const newest = reply.messages[0]?.id ?? 0;
    // Messages that a poll brought during this call are kept, because the reply doesn't have them yet. Older messages
    // that the reply doesn't have were deleted.
    const polled = inMemory?.filter(message => message.id > Math.max(newest, newestBefore)) ?? [];
    const messages = mergeMessages(reply.messages, polled);
    threadsInMemory.set(id, messages);
    noteFetched(id, newest);
    const hasOlder = mayHaveOlder(reply.messages);
    if (hasOlder) completeThreads.delete(id);
    else completeThreads.add(id);
    return { messages, hasOlder };
  },
  async openOlder({ key: groupKey }, { key: oldestKey }) {
    while (!connection.online) await wait(500);
    const reply = await ask(chat.olderMessages({ group: groupKey, oldest: oldestKey }));
    return reply && { messages: reply.messages, hasOlder: reply.messages.length >= minimumPageSize };
  },
  newestFetched: async () => newestFetched,
  async storeMessages(messages) {
    for (const message of messages) {
      const before = threadsInMemory.get(message.group) ?? [];
      const isServersCopy = !!message.groupKey;
      if (isServersCopy) {
        threadsInMemory.set(message.group, mergeMessages(before, [message]));
        noteFetched(message.group, message.id);
      } else {
        // The device's own copy of a sent message goes into the first list, so that a server's copy in the second one
        // replaces it. It doesn't count as fetched, because older messages of others may still be missing.
        threadsInMemory.set(message.group, mergeMessages([message], before));
      }
    }
  },
  async erase(groupId, { first, last }) {
    const remaining = threadsInMemory.get(groupId)?.filter(({ id }) => id < first || id > last);
    if (remaining) threadsInMemory.set(groupId, remaining);
  },
  async countUnread(groupId) {
    const lastSeen = readNewestSeen()[groupId] ?? 0;
    const messages = threadsInMemory.get(groupId) ?? [];
    return messages.filter(message => message.id > lastSeen && !isMine(message)).length;
  },
  // This source keeps no messages from one page to the next, so it has heard of no erasure when the page starts.
  erasures: {},
};
