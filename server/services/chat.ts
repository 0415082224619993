/** The chat service. Sender, role and name come from the session, whatever a call says. */
import { readNameAndSize, toStoredList } from '../../contract/attachments.ts';
import { beginningOf } from '../../contract/beginning.ts';
import { chatCodes } from '../../contract/codes.ts';
import { isFileId } from '../../contract/files.ts';
import { orgTypes } from '../../contract/records.ts';
import { tokenOf, tokensOf } from '../../contract/rights.ts';
import type { Refusal } from '../../contract/service.ts';
import {
  type ChatMessage,
  chatService,
  type Erasure,
  longestHomework,
  minimumPageSize,
  mostLettersOnOpening,
} from '../../contract/services/chat.ts';
import type { Caller } from '../domain/accounts.ts';
import { groupOf, groupsAmong, groupsOf, isOfClass, isPrimary, noGroup, type PolledGroup } from '../domain/chat.ts';
import { audienceOf, notifyGroup, refreshGroups } from '../domain/chat-audience.ts';
import {
  accountOfColleague,
  addMember,
  colleaguesOf,
  type Member,
  membershipOf,
  membersOf,
  refusalIfLeft,
  removeMember,
} from '../domain/chat-members.ts';
import {
  cardsOf,
  eraseAll,
  erasedSince,
  eraseMessages,
  type Message,
  messageByKey,
  messagesAfter,
  type NewMessage,
  newestMessages,
  refusalIfOld,
  storeMessage,
  unsentAmong,
} from '../domain/chat-messages.ts';
import { now, wireTime } from '../domain/clock.ts';
import { addFeedItem } from '../domain/feed.ts';
import { missingFile, ownFiles } from '../domain/files.ts';
import { addHomework, subjectsIn, takeBackHomework } from '../domain/homework.ts';
import { fullName } from '../domain/names.ts';
import { numbersOfClassmates, numbersOfNamesakes, tellApart } from '../domain/namesakes.ts';
import { invalid, isRefusal, notAllowed, nothingWritten, refuse } from '../domain/refusals.ts';
import { isStudent } from '../domain/roles.ts';
import { rulesOf } from '../domain/rules.ts';
import { idOfKey, signedKey } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

/** The number of messages in a reply when a thread is opened, and when older messages are loaded. */
const threadPage = 50;
/** The number of messages that a poll brings of one group. The next poll brings those that follow. */
const pollPage = 200;
/** The number of messages that a poll brings of a group that was never opened. The unread count shows no more. */
const firstPollPage = 100;
/** The number of characters in a reply. Very long messages that don't fit come with a later call. */
const replySize = 1_000_000;
/** The first messages that have at most `maxCharacters` together, but never fewer than `minCount` messages. */
function takeFitting(
  messages: readonly Message[],
  { minCount, maxCharacters = replySize }: { minCount: number; maxCharacters?: number },
) {
  let characters = 0;
  for (const [index, { text }] of messages.entries()) {
    characters += text.length;
    if (characters > maxCharacters && index >= minCount) return messages.slice(0, index);
  }
  return messages;
}
/** The erasures after the last one that a device knows of. Pages that name no erasure (`undefined`) get none. */
const unknownErasures = (group: PolledGroup, lastKnown: number | undefined) =>
  lastKnown !== undefined && (group.lastErasure ?? 0) > lastKnown ? erasedSince(group, lastKnown) : [];
/** The messages that a poll brings to a device that has seen the messages of a group up to the id `lastSeen`. */
function unseenMessages(caller: Caller, group: PolledGroup, lastSeen: number) {
  if ((group.lastMessage ?? 0) <= lastSeen) return [];
  // A coaching institute's page keeps whole threads, so it needs every message from the first one on.
  const needsAll = lastSeen > 0 || group.type === orgTypes.coaching;
  return needsAll ? messagesAfter(caller, group, lastSeen, pollPage) : newestMessages(caller, group, firstPollPage);
}
/** The number of letters that are sent of a group's last message. The group's card in the list shows only one line. */
const previewLength = 200;
/** The number of groups that one poll can ask for. */
const mostGroups = 500;

const idText = (value: number | null) => (value === null ? null : String(value));
const groupKey = (id: number) => signedKey('chat group', id);

function toWire(caller: Caller, messages: readonly Message[]): ChatMessage[] {
  // Teachers have to know whose child "is ill today". Students don't see each other's admission ids.
  const people = caller.student ? [] : messages.flatMap(({ sender, addressee }) => [sender, addressee ?? sender]);
  // Most polls bring no messages, and then nothing has to be read.
  const numbers = people.length ? numbersOfClassmates([...new Set(people)]) : new Map<number, string>();
  const nameOf = (account: number, first: string | null, last: string | null) =>
    fullName(fullName(first, last), numbers.has(account) ? `(${numbers.get(account)})` : null);
  return messages.map(message => ({
    id: message.id,
    key: signedKey('chat message', message.id),
    group: message.group,
    groupKey: groupKey(message.group),
    senderId: String(message.sender),
    sender: nameOf(message.sender, message.first_name, message.last_name),
    text: message.text,
    time: wireTime(message.time),
    role: message.role,
    files: message.files || null,
    toId: idText(message.addressee),
    toName: message.addressee === null ? null : nameOf(message.addressee, message.to_first, message.to_last),
    deviceId: message.device,
    localId: message.local_id,
  }));
}

/** Students may only send text without files, and only to all of the group's staff. */
const mayWrite = ({ student }: Caller, { files, addressee }: NewMessage) => !student || (!files && addressee === null);

const mayCallStudents = ({ admin, organisation }: Caller) => admin || rulesOf(organisation)['teachers call students'];

/**
 * A call sends several messages as lists of the same length: the texts of all messages, the groups of all messages, ...
 */
type SentLists = Record<'texts' | 'groups' | 'files' | 'devices' | 'localIds' | 'addressees', string[]>;
/** Turns an empty entry of these lists into null. Pages also send such an entry as the text "null". */
const textOrNull = (text: string | undefined) => (text && text !== 'null' ? text : null);
/** Reads the message at one index of the lists, or returns why the call is refused. */
function readNewMessage(caller: Caller, sent: SentLists, index: number): NewMessage | Refusal {
  const group = groupOf(caller, sent.groups[index]);
  if (!group) return noGroup;
  const text = sent.texts[index]!;
  const files = ownFiles(caller, sent.files[index] ?? '');
  // Students may not send files at all, so they are not told that one is missing.
  if (files === undefined) return caller.student ? notAllowed : missingFile;
  if (!text.trim() && !files) return nothingWritten;
  const addresseeId = textOrNull(sent.addressees[index]);
  const addressee = addresseeId === null ? null : membersOf(group, addresseeId)[0]?.account;
  // Somebody may answer a student who has changed to another class since.
  if (addressee === undefined) return refuse('This person is not in this group any more.');
  const haveLeft = addressee === null && refusalIfLeft(caller, group);
  if (haveLeft) return haveLeft;
  const localId = textOrNull(sent.localIds[index]);
  const device = sent.devices[index]!;
  // Pages that are installed separately send "0", because they have no local ids.
  const newMessage = { group, text, files, addressee, device, localId: localId === '0' ? null : localId };
  return mayWrite(caller, newMessage) ? newMessage : notAllowed;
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
        text: beginningOf(cards.get(group.id)?.text ?? '', previewLength),
        branch: String(group.branch),
        type: group.type,
        kind: isOfClass(group) ? 'class' : 'staff',
        // Only the groups of primary classes have a mark. It is left out for all others.
        primary: isPrimary(group) || null,
        erased: cards.get(group.id)?.erased ?? 0,
        newest: cards.get(group.id)?.newest ?? 0,
      })),
      // Null for all others, because false would travel as an empty text.
      isAdmin: caller.admin || null,
      // This is only about the right itself. The app knows that administrators may use these tools in any case.
      usesAdminTools: tokensOf(caller.access).includes(tokenOf('chat')),
      callsStudents: mayCallStudents(caller),
    };
  },

  newestMessages(caller, { group }) {
    const newest = newestMessages(caller, group, threadPage);
    // In a coaching institute devices fetch whole threads, and take a reply with few messages for the end of the
    // thread.
    const isOfCoaching = group.type === orgTypes.coaching;
    const limits = isOfCoaching ? { minCount: minimumPageSize } : { minCount: 1, maxCharacters: mostLettersOnOpening };
    const sent = takeFitting(newest, limits);
    return { messages: toWire(caller, sent) };
  },

  olderMessages(caller, { group, oldest }) {
    const oldestId = idOfKey('chat message', oldest);
    if (!oldestId) return noGroup;
    const older = newestMessages(caller, group, threadPage, Number(oldestId));
    return { messages: toWire(caller, takeFitting(older, { minCount: minimumPageSize })) };
  },

  newMessages(caller, { groups, seen, erased }) {
    const asked = groups.slice(0, mostGroups);
    const allowed = groupsAmong(caller, asked);
    /** The last erasure that the device knows of, for each group. */
    const knownErasures = erased ? erased.split(',').map(id => Number(id) || 0) : [];
    const erasures: Erasure[] = [];
    const messages: Message[] = [];
    let room = replySize;
    for (const [index, id] of asked.entries()) {
      const group = allowed.get(Number(id));
      if (!group || room <= 0) continue;
      erasures.push(...unknownErasures(group, knownErasures[index]));
      const sent = takeFitting(unseenMessages(caller, group, Number(seen[index]) || 0), {
        minCount: 1,
        maxCharacters: room,
      });
      for (const { text } of sent) room -= text.length;
      messages.push(...sent);
    }
    messages.sort((a, b) => a.id - b.id);
    return { messages: toWire(caller, messages), erasures };
  },

  sendMessages(caller, { writtenAt, ...sent }) {
    const { texts, groups, files, devices, localIds, addressees } = sent;
    const haveSameLength = [groups, files, devices, localIds, addressees].every(list => list.length === texts.length);
    if (!texts.length || !haveSameLength) return invalid;
    const newMessages: NewMessage[] = [];
    for (const index of texts.keys()) {
      const newMessage = readNewMessage(caller, sent, index);
      if (isRefusal(newMessage)) return newMessage;
      newMessages.push(newMessage);
    }
    const unsent = unsentAmong(caller, newMessages);
    // Earlier versions of the app don't say when a message was written.
    const areOld = unsent.length && refusalIfOld(Number(writtenAt) || now());
    if (areOld) return areOld;
    const ids = newMessages.map(newMessage => storeMessage(caller, newMessage));
    // Several messages to the same people cause only one notification, and those that were sent before cause none.
    const byAudience = new Map(
      unsent.map(newMessage => [`${newMessage.group.id} ${newMessage.addressee}`, newMessage]),
    );
    for (const { group, addressee } of byAudience.values()) notifyGroup(group, caller, addressee, { isNew: true });
    return { ids, id: ids.at(-1)! };
  },

  clearGroup(caller, { group }) {
    eraseAll(group);
    notifyGroup(group, caller, null);
    return {};
  },

  deleteMessages(caller, { messages: keys }) {
    // Messages that somebody else has deleted meanwhile are skipped.
    const messages = keys.map(messageByKey).filter(message => message !== undefined);
    const groups = [...new Set(messages.map(({ group }) => group))].map(id => groupOf(caller, id));
    if (!groups.every(group => group !== undefined)) return notAllowed;
    for (const group of groups) {
      const ids = messages.filter(message => message.group === group.id).map(({ id }) => id);
      takeBackHomework(group, ids);
      eraseMessages(group, ids);
      // In the list of groups, the card of this group may still show a deleted message.
      notifyGroup(group, caller, null);
    }
    return {};
  },

  members(caller, { group }) {
    const seesAllNumbers = mayCallStudents(caller);
    const members = membersOf(group);
    // A message that is meant for one family must not go to another one. Students don't see each other's admission ids.
    const numbers = numbersOfNamesakes(
      caller.student
        ? []
        : members.map(({ account, first_name, last_name }) => ({ id: account, name: fullName(first_name, last_name) })),
    );
    const numberBehind = ({ account }: Member) => (numbers.has(account) ? `(${numbers.get(account)})` : null);
    return {
      members: members.map(member => ({
        id: String(member.person),
        key: signedKey('user', member.person),
        account: String(member.account),
        accountKey: signedKey('member', member.account),
        first: member.first_name ?? '',
        last: fullName(member.last_name, numberBehind(member)) || null,
        phone: seesAllNumbers || !isStudent(member) ? member.phone : null,
        role: member.role,
        photo: member.photo,
        session: idText(member.session),
        starts: member.starts,
        ends: member.ends,
        section: idText(member.section),
        class: idText(member.class),
      })),
    };
  },

  colleagues: (_, { group }) => ({
    colleagues: tellApart(colleaguesOf(group)).map(({ person, name, membership }) => ({
      id: String(person),
      key: signedKey('user', person),
      name,
      membershipId: idText(membership),
      // Teachers whom the timetable has added have the membership 0. They get no key, so that nobody can remove them.
      membership: membership ? signedKey('chat member', membership) : null,
    })),
  }),

  addMember(_, { person, group }) {
    const account = accountOfColleague(group, idOfKey('user', person));
    if (!account) return notAllowed;
    const id = addMember(group, account);
    refreshGroups(group, account);
    return { membership: signedKey('chat member', id) };
  },

  removeMember(caller, { membership: key }) {
    const id = idOfKey('chat member', key);
    if (!id) return notAllowed;
    const membership = membershipOf(id);
    // The membership was removed before, by somebody else or by an earlier call whose reply was lost.
    if (!membership) return {};
    const group = groupOf(caller, membership.group);
    if (!group) return notAllowed;
    removeMember(membership);
    refreshGroups(group, membership.account);
    return {};
  },

  subjects(_, { group }) {
    if (!isOfClass(group)) return { subjects: [] };
    return {
      subjects: subjectsIn(group).map(({ id, name }) => ({ key: signedKey('subject', id), id: String(id), name })),
    };
  },

  giveHomework(caller, { subjectKey, text, group, files: ids, names }) {
    if (!isOfClass(group)) return notAllowed;
    const haveLeft = refusalIfLeft(caller, group);
    if (haveLeft) return haveLeft;
    const subjectId = idOfKey('subject', subjectKey);
    const subject = subjectsIn(group).find(({ id }) => String(id) === subjectId);
    if (!subject) return { errorCode: chatCodes.noSubject };
    if (text.length > longestHomework) return { errorCode: chatCodes.homeworkTooLong };
    const attached = ids.flatMap((id, index) => (isFileId(id) ? [readNameAndSize(id, names[index] ?? '')] : []));
    if (!text.trim() && !attached.length) return nothingWritten;
    const files = ownFiles(caller, toStoredList(attached));
    if (files === undefined) return missingFile;
    const homework = addHomework(caller, group, subject, text, files);
    addFeedItem({
      type: group.type,
      kind: 'Homework',
      record: homework,
      text: `${subject.name}\n${text}`,
      files: attached,
      // The page also sends the homework as a message to the group, and phones show a notification for that message.
      alert: false,
      mailedBy: group.branch,
      audience: audienceOf(group),
    });
    return {};
  },
});
