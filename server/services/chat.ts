/** The chat service. Sender, role and name come from the session; a group in a call only names what is asked for. */
import { readNames, toList } from '../../contract/attachments.ts';
import { isFileId } from '../../contract/files.ts';
import { tokensOf } from '../../contract/rights.ts';
import { type ChatMessage, chatService, type Erasure, moreMessages } from '../../contract/services/chat.ts';
import { topicOf } from '../../contract/topics.ts';
import type { Caller } from '../domain/accounts.ts';
import {
  audienceOf,
  cardsOf,
  erase,
  erasedSince,
  type Group,
  groupOf,
  groupsAmong,
  groupsOf,
  isPrimary,
  type Message,
  membersOf,
  messagesAfter,
  newestMessages,
  noGroup,
  notifyGroup,
} from '../domain/chat.ts';
import { now, wireTime } from '../domain/clock.ts';
import { addFeedItem } from '../domain/feed.ts';
import { missingFile, ownFiles } from '../domain/files.ts';
import { notify } from '../domain/push.ts';
import { opaque, reveal } from '../domain/secrets.ts';
import { notAllowed, Refused, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

const threadPage = 50;
/** A poll brings this many; the page asks again for the rest. */
const pollPage = 200;
/** Of a group that was never opened on a device, as many as an unread count can show. */
const firstPoll = 100;
/** Characters that a reply carries: what is left of very long messages is asked for later. */
const replySize = 1_000_000;
/** The first of some messages, as many as there is room for, but at least so many. */
function fitting(messages: readonly Message[], least: number, room = replySize) {
  let left = room;
  const end = messages.findIndex(({ text }, at) => {
    left -= text.length;
    return left < 0 && at >= least;
  });
  return end < 0 ? messages : messages.slice(0, end);
}
/** A card shows one line. */
const previewLength = 200;

const nameOf = (first: string | null, last: string | null) => [first, last].filter(Boolean).join(' ');
const text = (value: number | null) => (value === null ? null : String(value));
const groupKey = (id: number) => opaque('chat group', id);
const given = (value: string | undefined) => (value && value !== 'null' ? value : null);

const toWire = (message: Message): ChatMessage => ({
  id: message.id,
  key: opaque('chat message', message.id),
  group: message.group,
  groupKey: groupKey(message.group),
  senderId: String(message.sender),
  sender: nameOf(message.first_name, message.last_name),
  text: message.text,
  time: wireTime(message.time),
  role: message.role,
  files: message.files || null,
  toId: text(message.addressee),
  toName: message.addressee === null ? null : nameOf(message.to_first, message.to_last),
  deviceId: message.device,
  localId: message.local_id,
});

interface Draft {
  group: Group;
  text: string;
  files: string;
  addressee: number | null;
  device: string;
  localId: string | null;
}
/** What a student writes is text for the staff of the group. */
const mayWrite = ({ student }: Caller, { files, addressee }: Draft) => !student || (!files && addressee === null);

/** Stores a message once: the same local id of the same sender answers the message that is there. */
function storeMessage(caller: Caller, { group, text, files, addressee, device, localId }: Draft) {
  const before =
    localId &&
    store.one<{ id: number }>('select id from chat_message where sender = ? and local_id = ?', caller.account, localId);
  if (before) return before.id;
  return store.insert(
    `insert into chat_message(chat_group, sender, role, text, files, addressee, time, device, local_id)
     values (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ...[group.id, caller.account, caller.role, text, files, addressee, now(), device, localId],
  );
}

serve(chatService, {
  groups(caller) {
    const groups = groupsOf(caller);
    const cards = cardsOf(caller, groups);
    return {
      groups: groups.map(group => ({
        id: group.id,
        key: groupKey(group.id),
        name: group.name,
        text: cards.get(group.id)?.text?.slice(0, previewLength) ?? '',
        branch: String(group.branch),
        type: group.type,
        kind: group.kind,
        primary: isPrimary(group) ? '1' : null,
        erased: cards.get(group.id)?.erased ?? 0,
      })),
      role: caller.admin ? 'ADMIN' : null,
      access: tokensOf(caller.access).includes('mChat') ? '1' : '0',
      places: 'Y',
    };
  },

  newestMessages: (caller, { group }) => ({
    messages: fitting(newestMessages(caller, group, threadPage), moreMessages).map(toWire),
  }),

  olderMessages(caller, { group, oldest }) {
    const before = reveal('chat message', oldest);
    if (!before) return noGroup;
    const older = newestMessages(caller, group, threadPage, Number(before));
    return { messages: fitting(older, moreMessages).map(toWire) };
  },

  newMessages(caller, { groups, seen, erased }) {
    let room = replySize;
    const known = erased ? erased.split(',').map(Number) : [];
    const erasures: Erasure[] = [];
    const asked = groups.slice(0, 500);
    const own = groupsAmong(caller, asked);
    const found = asked.flatMap((id, at) => {
      const group = room > 0 ? own.get(Number(id)) : undefined;
      const after = Number(seen[at]) || 0;
      if (!group) return [];
      const erasure = known[at] || 0;
      if (known[at] !== undefined && (group.erasure ?? 0) > erasure) erasures.push(...erasedSince(group, erasure));
      if ((group.message ?? 0) <= after) return [];
      // A coaching institute's page keeps whole threads: it must not miss the first messages of one that was empty.
      const news =
        after || group.type === 'C'
          ? messagesAfter(caller, group, after, pollPage)
          : newestMessages(caller, group, firstPoll);
      const sent = fitting(news, 1, room);
      for (const { text } of sent) room -= text.length;
      return sent;
    });
    return { messages: found.sort((a, b) => a.id - b.id).map(toWire), erasures };
  },

  sendMessages(caller, { msg, grpId, attch, deviceId, lcalId, toid }) {
    if (!msg.length || [grpId, attch, deviceId, lcalId, toid].some(list => list.length !== msg.length))
      throw new Refused('The lists of a call must be of one length.');
    const drafts: Draft[] = [];
    for (const [at, text] of msg.entries()) {
      const group = groupOf(caller, grpId[at]);
      if (!group) return noGroup;
      const files = ownFiles(caller, attch[at] ?? '');
      if (files === undefined) return missingFile;
      if (!text.trim() && !files) return { errorCode: 26 };
      const to = given(toid[at]);
      const addressee = to === null ? null : membersOf(group, to)[0]?.account;
      if (addressee === undefined) return { errorCode: 31 };
      const localId = given(lcalId[at]);
      const draft = { group, text, files, addressee, device: deviceId[at]!, localId: localId === '0' ? null : localId };
      if (!mayWrite(caller, draft)) return notAllowed;
      drafts.push(draft);
    }
    const ids = store.transaction(() => drafts.map(draft => storeMessage(caller, draft)));
    const told = new Map(drafts.map(draft => [`${draft.group.id} ${draft.addressee}`, draft]));
    for (const { group, addressee } of told.values()) notifyGroup(group, caller, addressee);
    return { ids, id: ids.at(-1)! };
  },

  clearGroup(caller, { group }) {
    erase(group);
    notifyGroup(group, caller, null);
    return {};
  },

  deleteMessages(caller, { messages }) {
    const found = messages
      .map(key =>
        store.one<{ id: number; group: number }>(
          'select id, chat_group "group" from chat_message where id = ?',
          reveal('chat message', key),
        ),
      )
      // One that somebody else deleted meanwhile is no reason to keep the others.
      .filter(message => message !== undefined);
    const groups = [...new Set(found.map(({ group }) => group))].map(id => groupOf(caller, id));
    if (!groups.every(group => group !== undefined)) return notAllowed;
    for (const group of groups)
      erase(
        group,
        found.filter(message => message.group === group.id).map(({ id }) => id),
      );
    // Cards may show what is gone.
    for (const group of groups) notifyGroup(group, caller, null);
    return {};
  },

  members(_, { group }) {
    return {
      members: membersOf(group).map(member => ({
        id: String(member.person),
        key: opaque('user', member.person),
        account: String(member.account),
        member: opaque('member', member.account),
        first: member.first_name ?? '',
        last: member.last_name,
        phone: member.phone,
        role: member.role,
        photo: member.photo,
        session: text(member.session),
        starts: member.starts,
        ends: member.ends,
        section: text(member.section),
        class: text(member.class),
      })),
    };
  },

  colleagues(_, { group }) {
    // Administrators belong to every group: they are neither added nor removed.
    const staff = store.all<{
      person: number;
      first_name: string | null;
      last_name: string | null;
      map: number | null;
    }>(
      `select a.person, p.first_name, p.last_name, m.id map from account a join person p on p.id = a.person
         left join chat_member m on m.account = a.id and m.chat_group = ?
       where a.branch = ? and a.active = 1 and a.member = 1 and a.role not in ('S', 'A', 'I')
       order by p.first_name, p.last_name, a.id`,
      group.id,
      group.branch,
    );
    return {
      colleagues: staff.map(({ person, first_name, last_name, map }) => ({
        id: String(person),
        key: opaque('user', person),
        name: nameOf(first_name, last_name),
        membershipId: text(map),
        membership: map === null ? null : opaque('chat member', map),
      })),
    };
  },

  addMember(_, { person, group }) {
    const found = store.one<{ id: number }>(
      `select id from account where person = ? and branch = ? and active = 1 and member = 1 and role not in ('S', 'A', 'I')`,
      reveal('user', person),
      group.branch,
    );
    if (!found) return notAllowed;
    store.run('insert into chat_member(chat_group, account) values (?, ?) on conflict do nothing', group.id, found.id);
    const map = store.one<{ id: number }>(
      'select id from chat_member where chat_group = ? and account = ?',
      group.id,
      found.id,
    )!;
    // Their pages learn of the new group.
    notify([topicOf(group.type, { account: found.id })], 'chat');
    return { membership: opaque('chat member', map.id) };
  },

  removeMember(caller, { membership }) {
    const id = reveal('chat member', membership);
    const found = store.one<{ id: number; account: number }>(
      'select chat_group id, account from chat_member where id = ?',
      id,
    );
    // Removed already, by somebody else or by a call whose reply was lost.
    if (!found) return id ? {} : notAllowed;
    const group = groupOf(caller, found.id);
    if (!group) return notAllowed;
    store.run('delete from chat_member where id = ?', id);
    notify([topicOf(group.type, { account: found.account })], 'chat');
    return {};
  },

  subjects(_, { group }) {
    if (group.kind !== 'S') return { subjects: [] };
    const subjects = store.all<{ id: number; name: string }>(
      'select id, name from subject where class = ? order by name',
      group.class,
    );
    return {
      subjects: subjects.map(({ id, name }) => ({ key: opaque('subject', id), id: String(id), name })),
    };
  },

  giveHomework(caller, { subjectKey, text, group, files, names }) {
    if (group.kind !== 'S') return notAllowed;
    const subject = store.one<{ id: number; name: string }>(
      'select id, name from subject where id = ? and class = ?',
      reveal('subject', subjectKey),
      group.class,
    );
    if (!subject) return { errorCode: 29 };
    if (text.length > 5000) return { errorCode: 28 };
    const attached = files.flatMap((id, at) => (isFileId(id) ? [readNames(id, names[at] ?? '')] : []));
    if (!text.trim() && !attached.length) return { errorCode: 26 };
    const list = ownFiles(caller, toList(attached));
    if (list === undefined) return missingFile;
    const id = store.insert(
      'insert into homework(chat_group, sender, subject, text, files, time) values (?, ?, ?, ?, ?, ?)',
      ...[group.id, caller.account, subject.id, text, list, now()],
    );
    addFeedItem({
      type: group.type,
      title: `Homework@${id}`,
      text: `${subject.name}\n${text}`,
      files: attached,
      audience: audienceOf(group),
    });
    return {};
  },
});
