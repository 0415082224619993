/** Where threads come from: the server for schools, the device's cache for coaching institutes. */
import { type ChatMessage, moreMessages, openingSize } from '../../../contract/services/chat.ts';
import { connection } from '../../frame/server.ts';
import { ask } from '../../kit/ask.ts';
import { serverText, serverTime } from '../../kit/dates.ts';
import { chat, type Group, isMine, merge, readSeen } from './state.ts';

export interface ThreadPage {
  messages: readonly ChatMessage[];
  /** Older ones may be there. */
  hasOlder: boolean;
}
export interface Source {
  /** The moment that a message's time stands for on this device. */
  timeOf(text: string): Date;
  /** How the time of a message that was written here reads in the thread. */
  textOf(time: number): string;
  /** What the card of a group without messages says. */
  emptyText: string;
  /** Groups that are known before the server answers. */
  knownGroups(): Promise<Group[]>;
  /** Keeps the groups as the server has told them. */
  keepGroups(groups: readonly Group[]): Promise<void>;
  /** The newest messages of a thread, or nothing when they can't be had: the person has been told. */
  open(group: Group): Promise<ThreadPage | undefined>;
  older(group: Group, oldest: ChatMessage): Promise<ThreadPage | undefined>;
  /** The newest message of each group that this device has fetched. */
  fetched(): Promise<Record<string, number>>;
  /**
   * Keeps what came from the server. Messages that were written here and are stored there now have no opaque group;
   * they never replace the server's own copy.
   */
  keep(messages: readonly ChatMessage[]): Promise<void>;
  /** The messages of a group from one id to another are gone. */
  erase(group: number, first: number, last: number): Promise<void>;
  /** How many messages of others nobody has read here. */
  unread(group: number): Promise<number>;
  /** Of each group the last erasure that this device has heard of. */
  erasures: Record<string, number>;
}

/** A thread that opens with fewer messages is whole, unless they are very long. */
const fullPage = 30;
const isFull = (messages: readonly ChatMessage[]) =>
  messages.length >= fullPage || messages.reduce((sum, { text }) => sum + text.length, 0) >= openingSize / 2;

/** What this run of the page has had of each thread, which opens again from it without a connection. */
const threadsInMemory = new Map<number, readonly ChatMessage[]>();
/** The newest message of each group that came from the server. What was seen before this page began has come, too. */
const newestFetched = readSeen();
const noteFetched = (group: number, message: number) => {
  newestFetched[group] = Math.max(newestFetched[group] ?? 0, message);
};

export const fromServer: Source = {
  timeOf: serverTime,
  textOf: serverText,
  emptyText: '',
  knownGroups: async () => [],
  keepGroups: async () => {},

  async open({ id, key }) {
    const newestBefore = threadsInMemory.get(id)?.at(-1)?.id ?? 0;
    const reply = await ask(chat.newestMessages({ group: key }), { cover: true });
    const before = threadsInMemory.get(id);
    if (!reply) return before && !connection.online ? { messages: before, hasOlder: false } : undefined;
    const fresh = reply.messages.toReversed();
    // What a poll brought while the server was answering is newer than its reply; what was here before and is missing
    // there was deleted.
    const newest = fresh.at(-1)?.id ?? 0;
    const polled = before?.filter(({ id }) => id > Math.max(newest, newestBefore)) ?? [];
    const messages = merge(fresh, polled);
    threadsInMemory.set(id, messages);
    noteFetched(id, newest);
    return { messages, hasOlder: isFull(fresh) };
  },
  async older({ key }, { key: oldest }) {
    const reply = await ask(chat.olderMessages({ group: key, oldest }));
    return reply && { messages: reply.messages, hasOlder: reply.messages.length >= moreMessages };
  },
  fetched: async () => newestFetched,
  async keep(messages) {
    for (const message of messages) {
      const before = threadsInMemory.get(message.group) ?? [];
      const fromHere = !message.groupKey;
      threadsInMemory.set(message.group, fromHere ? merge([message], before) : merge(before, [message]));
      // Others' messages before one that was written here may still be to come.
      if (!fromHere) noteFetched(message.group, message.id);
    }
  },
  async erase(group, first, last) {
    const left = threadsInMemory.get(group)?.filter(({ id }) => id < first || id > last);
    if (left) threadsInMemory.set(group, left);
  },
  unread: async group =>
    (threadsInMemory.get(group) ?? []).filter(message => message.id > (readSeen()[group] ?? 0) && !isMine(message))
      .length,
  // Nothing outlives the page: what was erased before it began was never here.
  erasures: {},
};
