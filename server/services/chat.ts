/** The chat service. Sender, role and name come from the session; a group in a call only names what is asked for. */
import { readNames, toList } from '../../contract/attachments.ts';
import { chatCodes } from '../../contract/codes.ts';
import { isFileId } from '../../contract/files.ts';
import { tokensOf } from '../../contract/rights.ts';
import {
  type ChatMessage,
  chatService,
  type Erasure,
  moreMessages,
  openingSize,
} from '../../contract/services/chat.ts';
import type { Caller } from '../domain/accounts.ts';
import {
  addHomework,
  addMember,
  audienceOf,
  cardsOf,
  colleagueOf,
  colleaguesOf,
  type Draft,
  erase,
  erasedSince,
  groupOf,
  groupsAmong,
  groupsChanged,
  groupsOf,
  isOfClass,
  isPrimary,
  type Message,
  membershipOf,
  membersOf,
  messageByKey,
  messagesAfter,
  newestMessages,
  noGroup,
  notifyGroup,
  removeMember,
  storeMessage,
  subjectsIn,
} from '../domain/chat.ts';
import { wireTime } from '../domain/clock.ts';
import { addFeedItem } from '../domain/feed.ts';
import { missingFile, ownFiles } from '../domain/files.ts';
import { wholeName } from '../domain/names.ts';
import { invalid, notAllowed, nothingWritten } from '../domain/refusals.ts';
import { rulesOf } from '../domain/rules.ts';
import { opaque, reveal } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';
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

const text = (value: number | null) => (value === null ? null : String(value));
const groupKey = (id: number) => opaque('chat group', id);
const given = (value: string | undefined) => (value && value !== 'null' ? value : null);

const toWire = (message: Message): ChatMessage => ({
  id: message.id,
  key: opaque('chat message', message.id),
  group: message.group,
  groupKey: groupKey(message.group),
  senderId: String(message.sender),
  sender: wholeName(message.first_name, message.last_name),
  text: message.text,
  time: wireTime(message.time),
  role: message.role,
  files: message.files || null,
  toId: text(message.addressee),
  toName: message.addressee === null ? null : wholeName(message.to_first, message.to_last),
  deviceId: message.device,
  localId: message.local_id,
});

/** What a student writes is text for the staff of the group. */
const mayWrite = ({ student }: Caller, { files, addressee }: Draft) => !student || (!files && addressee === null);

const callsStudents = ({ admin, organisation }: Caller) => admin || rulesOf(organisation)['teachers call students'];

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
        kind: isOfClass(group) ? 'class' : 'staff',
        primary: isPrimary(group) || null,
        erased: cards.get(group.id)?.erased ?? 0,
      })),
      isAdmin: caller.admin || null,
      access: tokensOf(caller.access).includes('mChat'),
      callsStudents: callsStudents(caller),
    };
  },

  newestMessages(caller, { group }) {
    const newest = newestMessages(caller, group, threadPage);
    // The device of a coaching student fetches whole threads, and takes a short reply for the last one.
    const sent = group.type === 'C' ? fitting(newest, moreMessages) : fitting(newest, 1, openingSize);
    return { messages: sent.map(toWire) };
  },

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

  sendMessages(caller, { texts, groups, files: lists, devices, localIds, addressees }) {
    if (!texts.length || [groups, lists, devices, localIds, addressees].some(list => list.length !== texts.length))
      return invalid;
    const drafts: Draft[] = [];
    for (const [at, text] of texts.entries()) {
      const group = groupOf(caller, groups[at]);
      if (!group) return noGroup;
      const files = ownFiles(caller, lists[at] ?? '');
      // Students attach nothing, whatever became of it.
      if (files === undefined) return caller.student ? notAllowed : missingFile;
      if (!text.trim() && !files) return nothingWritten;
      const to = given(addressees[at]);
      const addressee = to === null ? null : membersOf(group, to)[0]?.account;
      if (addressee === undefined) return { errorCode: chatCodes.notRegistered };
      const localId = given(localIds[at]);
      const draft = { group, text, files, addressee, device: devices[at]!, localId: localId === '0' ? null : localId };
      if (!mayWrite(caller, draft)) return notAllowed;
      drafts.push(draft);
    }
    const ids = store.transaction(() => drafts.map(draft => storeMessage(caller, draft)));
    const told = new Map(drafts.map(draft => [`${draft.group.id} ${draft.addressee}`, draft]));
    for (const { group, addressee } of told.values()) notifyGroup(group, caller, addressee, true);
    return { ids, id: ids.at(-1)! };
  },

  clearGroup(caller, { group }) {
    erase(group);
    notifyGroup(group, caller, null);
    return {};
  },

  deleteMessages(caller, { messages }) {
    const found = messages
      .map(messageByKey)
      // One that somebody else deleted meanwhile is no reason to keep the others.
      .filter(message => message !== undefined);
    const groups = [...new Set(found.map(({ group }) => group))].map(id => groupOf(caller, id));
    if (!groups.every(group => group !== undefined)) return notAllowed;
    for (const group of groups) {
      erase(
        group,
        found.filter(message => message.group === group.id).map(({ id }) => id),
      );
    }
    // Cards may show what is gone.
    for (const group of groups) notifyGroup(group, caller, null);
    return {};
  },

  members(caller, { group }) {
    const isOpen = callsStudents(caller);
    return {
      members: membersOf(group).map(member => ({
        id: String(member.person),
        key: opaque('user', member.person),
        account: String(member.account),
        member: opaque('member', member.account),
        first: member.first_name ?? '',
        last: member.last_name,
        phone: isOpen || member.role !== 'S' ? member.phone : null,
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
    const staff = colleaguesOf(group);
    return {
      colleagues: staff.map(({ person, first_name, last_name, map }) => ({
        id: String(person),
        key: opaque('user', person),
        name: wholeName(first_name, last_name),
        membershipId: text(map),
        membership: map ? opaque('chat member', map) : null,
      })),
    };
  },

  addMember(_, { person, group }) {
    const account = colleagueOf(group, reveal('user', person));
    if (!account) return notAllowed;
    const id = addMember(group, account);
    groupsChanged(group, account);
    return { membership: opaque('chat member', id) };
  },

  removeMember(caller, { membership }) {
    const id = reveal('chat member', membership);
    const found = membershipOf(id);
    // Removed already, by somebody else or by a call whose reply was lost.
    if (!found) return id ? {} : notAllowed;
    const group = groupOf(caller, found.group);
    if (!group) return notAllowed;
    removeMember(found);
    groupsChanged(group, found.account);
    return {};
  },

  subjects(_, { group }) {
    if (!isOfClass(group)) return { subjects: [] };
    return {
      subjects: subjectsIn(group).map(({ id, name }) => ({ key: opaque('subject', id), id: String(id), name })),
    };
  },

  giveHomework(caller, { subjectKey, text, group, files, names }) {
    if (!isOfClass(group)) return notAllowed;
    const subject = subjectsIn(group).find(({ id }) => String(id) === reveal('subject', subjectKey));
    if (!subject) return { errorCode: chatCodes.noSubject };
    if (text.length > 5000) return { errorCode: chatCodes.homeworkTooLong };
    const attached = files.flatMap((id, at) => (isFileId(id) ? [readNames(id, names[at] ?? '')] : []));
    if (!text.trim() && !attached.length) return nothingWritten;
    const list = ownFiles(caller, toList(attached));
    if (list === undefined) return missingFile;
    const id = addHomework(caller, group, subject, text, list);
    addFeedItem({
      type: group.type,
      title: `Homework@${id}`,
      text: `${subject.name}\n${text}`,
      files: attached,
      // It follows as a message, which phones show.
      alert: false,
      mailedFrom: group.branch,
      audience: audienceOf(group),
    });
    return {};
  },
});
