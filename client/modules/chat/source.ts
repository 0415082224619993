/** Where threads come from: the server for schools, the device's cache for coaching institutes. */
import { type ChatMessage, moreMessages, openingSize } from '../../../contract/services/chat.ts';
import { connection } from '../../frame/server.ts';
import { ask } from '../../kit/ask.ts';
import { serverText, serverTime } from '../../kit/dates.ts';
import { chat, type Group, isMine, merge, readSeen } from './state.ts';

export interface Part {
  messages: readonly ChatMessage[];
  /** Older ones may be there. */
  more: boolean;
}
export interface Source {
  /** The moment that a message's time stands for on this device. */
  timeOf(text: string): Date;
  /** The same the other way round, for messages that were written here. */
  textOf(time: number): string;
  /** What a card says about a group without messages. */
  empty: string;
  /** Groups that are known before the server answers. */
  known(): Promise<Group[]>;
  /** The server told the groups. */
  accept(groups: readonly Group[]): Promise<void>;
  /** The newest messages of a thread, or nothing when they can't be had: the person has been told. */
  open(group: Group): Promise<Part | undefined>;
  older(group: Group, oldest: ChatMessage): Promise<Part | undefined>;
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
const firstPart = 30;
const isFull = (messages: readonly ChatMessage[]) =>
  messages.length >= firstPart || messages.reduce((sum, { text }) => sum + text.length, 0) >= openingSize / 2;

/** Messages of this run of the page: they open a thread again without a connection. */
const remembered = new Map<number, readonly ChatMessage[]>();
const newest = readSeen();
const raise = (group: number, msgId = 0) => {
  newest[group] = Math.max(newest[group] ?? 0, msgId);
};

export const fromServer: Source = {
  timeOf: serverTime,
  textOf: serverText,
  empty: '',
  known: async () => [],
  accept: async () => {},

  async open({ id, key }) {
    const known = remembered.get(id)?.at(-1)?.id ?? 0;
    const reply = await ask(chat.newestMessages({ group: key }), { cover: true });
    const before = remembered.get(id);
    if (!reply) return before && !connection.online ? { messages: before, more: false } : undefined;
    const fresh = reply.messages.toReversed();
    // What a poll brought while the server was answering is newer than its reply; what was here before and is missing
    // there was deleted.
    const last = fresh.at(-1)?.id ?? 0;
    const messages = merge(fresh, before?.filter(({ id }) => id > Math.max(last, known)) ?? []);
    remembered.set(id, messages);
    raise(id, last);
    return { messages, more: isFull(fresh) };
  },
  async older({ key }, { key: oldest }) {
    const reply = await ask(chat.olderMessages({ group: key, oldest }));
    return reply && { messages: reply.messages, more: reply.messages.length >= moreMessages };
  },
  fetched: async () => newest,
  async keep(messages) {
    for (const message of messages) {
      const before = remembered.get(message.group) ?? [];
      const fromHere = !message.groupKey;
      remembered.set(message.group, fromHere ? merge([message], before) : merge(before, [message]));
      // Others' messages before one that was written here may still be to come.
      if (!fromHere) raise(message.group, message.id);
    }
  },
  async erase(group, first, last) {
    const left = remembered.get(group)?.filter(({ id }) => id < first || id > last);
    if (left) remembered.set(group, left);
  },
  unread: async group =>
    (remembered.get(group) ?? []).filter(message => message.id > (readSeen()[group] ?? 0) && !isMine(message)).length,
  // Nothing outlives the page: what was erased before it began was never here.
  erasures: {},
};
