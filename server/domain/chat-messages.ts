/**
 * Reads, stores and deletes the messages of the chat. Each deletion is stored as an "erasure", from which devices learn
 * which of their copies they have to delete.
 */
import { roles } from '../../contract/records.ts';
import type { Erasure } from '../../contract/services/chat.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Group } from './chat.ts';
import { dayLength, now } from './clock.ts';
import { refuse } from './refusals.ts';
import { idOfKey } from './secrets.ts';

export interface Message {
  id: number;
  group: number;
  /** The sender's account, with the name and the role of the sender. */
  sender: number;
  first_name: string | null;
  last_name: string | null;
  role: string;
  text: string;
  files: string;
  /** The account and the name of the only member to whom the message was written. Null if it is for the whole group. */
  addressee: number | null;
  to_first: string | null;
  to_last: string | null;
  time: number;
  /** The sender's device, and the id that the message has in its local database. */
  device: string | null;
  local_id: string | null;
}
/** Students see their own messages and those of the staff, except messages that the staff wrote to another member. */
const studentSeesSql = `(m.sender = :account
  or (m.role <> '${roles.student}' and (m.addressee is null or m.addressee = :account)))`;
const maySeeSql = ({ student }: Caller) => (student ? studentSeesSql : 'true');
const messagesSql = `
  select m.id, m.chat_group "group", m.sender, sender.first_name, sender.last_name, m.role, m.text, m.files,
    m.addressee, receiver.first_name to_first, receiver.last_name to_last, m.time, m.device, m.local_id
  from chat_message m
    join account sender_account on sender_account.id = m.sender
    join person sender on sender.id = sender_account.person
    left join account receiver_account on receiver_account.id = m.addressee
    left join person receiver on receiver.id = receiver_account.person`;

/** The newest messages of a group that the caller may see, newest first. Their ids are lower than `before`. */
export const newestMessages = (caller: Caller, group: Group, limit: number, before = Number.MAX_SAFE_INTEGER) =>
  store.all<Message>(
    `${messagesSql} where m.chat_group = :group and m.id < :before and ${maySeeSql(caller)}
     order by m.id desc limit :limit`,
    { account: caller.account, group: group.id, before, limit },
  );
/** The messages with higher ids than `after`, oldest first. */
export const messagesAfter = (caller: Caller, group: Group, after: number, limit: number) =>
  store.all<Message>(
    `${messagesSql} where m.chat_group = :group and m.id > :after and ${maySeeSql(caller)} order by m.id limit :limit`,
    { account: caller.account, group: group.id, after, limit },
  );
/**
 * What the list of groups needs of each: the newest text that the caller may see, and the ids of the last erasure and of
 * the last message.
 */
export const cardsOf = (caller: Caller, groups: readonly Group[]) =>
  new Map(
    store
      .all<{ id: number; text: string | null; erased: number | null; newest: number | null }>(
        `select g.id, (select max(id) from chat_erasure where chat_group = g.id) erased,
           (select max(id) from chat_message where chat_group = g.id) newest, (
           select m.text from chat_message m where m.chat_group = g.id and ${maySeeSql(caller)}
           order by m.id desc limit 1) text
         from chat_group g where g.id in (select cast(value as integer) from json_each(:groups))`,
        { account: caller.account, groups: JSON.stringify(groups.map(({ id }) => id)) },
      )
      .map(card => [card.id, card]),
  );

/** A message that is to be stored. */
export interface NewMessage {
  group: Group;
  text: string;
  files: string;
  addressee: number | null;
  device: string;
  localId: string | null;
}
/**
 * The id of a message that the sender's device has sent before. It has the same local id, which devices make at random.
 */
const findSent = ({ account }: Caller, { localId }: NewMessage) =>
  localId
    ? store.one<{ id: number }>('select id from chat_message where sender = ? and local_id = ?', account, localId)?.id
    : undefined;
/** The messages that the server doesn't have yet. A phone sends a message again if the app was closed before the reply. */
export const unsentAmong = (caller: Caller, newMessages: readonly NewMessage[]) =>
  newMessages.filter(newMessage => !findSent(caller, newMessage));
/**
 * Refuses messages that have waited on a phone for more than a day, for example over the holidays: "No school tomorrow"
 * would be wrong by now. The phone shows them as not sent, so that the person decides.
 */
export const refusalIfOld = (writtenAt: number) =>
  now() - writtenAt > dayLength ? refuse('An old message was not sent.') : undefined;
/** Stores a message and returns its id. A message that the sender's device sends a second time is not stored again. */
export function storeMessage(caller: Caller, newMessage: NewMessage) {
  const { group, text, files, addressee, device, localId } = newMessage;
  const sentBefore = findSent(caller, newMessage);
  if (sentBefore) return sentBefore;
  return store.add('chat_message', {
    chat_group: group.id,
    sender: caller.account,
    role: caller.role,
    text,
    files,
    addressee,
    time: now(),
    device,
    local_id: localId,
  });
}

/** The ids of a message and of its group. Undefined when the message was deleted. */
export const messageByKey = (key: string) =>
  store.one<{ id: number; group: number }>(
    'select id, chat_group "group" from chat_message where id = ?',
    idOfKey('chat message', key),
  );
/** Deletes the messages with the ids from `first` to `last`, both included, and stores the erasure. */
function eraseBetween({ id: group }: Group, first: number, last: number) {
  store.run('delete from chat_message where chat_group = ? and id between ? and ?', group, first, last);
  store.addWithoutId('chat_erasure', { chat_group: group, first, last });
}
export const eraseMessages = (group: Group, messages: readonly number[]) =>
  store.transaction(() => {
    for (const id of messages) eraseBetween(group, id, id);
  });
export const eraseAll = (group: Group) =>
  store.transaction(() => {
    const newest = store.one<{ id: number | null }>(
      'select max(id) id from chat_message where chat_group = ?',
      group.id,
    )?.id;
    if (!newest) return;
    // The new erasure covers all earlier ones.
    store.run('delete from chat_erasure where chat_group = ?', group.id);
    eraseBetween(group, 0, newest);
  });
const erasuresAtOnce = 500;
/** The next erasures in a group after `lastErasure`, the id of the last one that a device knows of. */
export const erasedSince = ({ id }: Group, lastErasure: number) =>
  store.all<Erasure>(
    `select id, chat_group "group", first, last from chat_erasure
     where chat_group = ? and id > ? order by id limit ${erasuresAtOnce}`,
    id,
    lastErasure,
  );
