/** The chat: groups, their threads, members, and homework that is given in a group. */
import type { WordOf } from '../kinds.ts';
import type { OrgType } from '../records.ts';
import { adds, as, reads, service, takesBack, valued, type WireNames } from '../service.ts';

/** A class group has students and their teachers; the other kind is the staff of a branch. */
export const groupKind = 'class-S|staff-B';
export interface ChatGroup {
  id: number;
  /** The signed id that stands for the group in calls. */
  key: string;
  name: string | null;
  /** Text of the last message; empty when there is none. */
  text: string;
  /** The group's branch. */
  branch: string;
  type: OrgType;
  kind: WordOf<typeof groupKind>;
  /** True for the group of a primary class, and null for all others. */
  primary: boolean | null;
  /** The id of the group's last `Erasure`, or 0 if there was none. */
  erased: number;
  /** The id of the group's last message, or 0 if it has none. The groups with the newest messages come first. */
  newest: number;
}
const chatGroupFields: WireNames<ChatGroup> = {
  id: 'groupId',
  key: 'xg',
  text: 'msg',
  branch: 'orgId',
  type: 'orgType',
  kind: `appType:${groupKind}`,
  primary: 'mclsId:1/0',
};

export interface ChatMessage {
  /** Grows with every message that is stored. */
  id: number;
  /** The signed id that stands for the message in calls. */
  key: string;
  group: number;
  /** The signed id that stands for the group in calls. */
  groupKey: string;
  /** The sender's member id. */
  senderId: string;
  sender: string;
  text: string;
  /** "YYYY-MM-DD HH:mm:ss" of the server. */
  time: string;
  /** The role that the sender had when writing. */
  role: string;
  /** The attached files, as `contract/attachments.ts` describes: "f12@plan.pdf@2048@,". */
  files: string | null;
  /** The one member to whom the message is addressed. Null means the whole group. */
  toId: string | null;
  toName: string | null;
  /** The device that sent the message, and the id that it gave the message. */
  deviceId: string | null;
  localId: string | null;
}
const chatMessageFields: WireNames<ChatMessage> = {
  id: 'msgId',
  key: 'xm',
  group: 'gid',
  groupKey: 'xg',
  senderId: 'byId',
  sender: 'byName',
  text: 'msg',
  time: 'dt',
  files: 'attch',
};

/** Says that the messages of a group with the ids from `first` to `last` were deleted. */
export interface Erasure {
  /** Grows with every erasure. */
  id: number;
  group: number;
  first: number;
  last: number;
}
const erasureFields: WireNames<Erasure> = { group: 'gid' };

export interface ChatMember {
  /** The person's id. */
  id: string;
  /** The signed id that stands for the person in calls. */
  key: string;
  /** The id of the account with which the person belongs to the group. */
  account: string;
  /** The signed id that stands for the account in calls. */
  accountKey: string;
  /** The first name. `last` is the last name. */
  first: string;
  last: string | null;
  /** Null when the caller may not see the number. */
  phone: string | null;
  role: string;
  photo: string | null;
  /** The id of the running academic session. `starts` and `ends` are its first and last day. */
  session: string | null;
  starts: string | null;
  ends: string | null;
  /** The ids of a student's section and class. */
  section: string | null;
  class: string | null;
}
const chatMemberFields: WireNames<ChatMember> = {
  id: 'uid',
  key: 'xu',
  account: 'ovId',
  accountKey: 'xd',
  first: 'fname',
  last: 'lname',
  photo: 'iurl',
  session: 'sid',
  starts: 'sdate',
  ends: 'edate',
  section: 'secid',
  class: 'clsid',
};

/** A staff member who belongs to a group or can be added to it. */
export interface ChatCandidate {
  /** The person's id. */
  id: string;
  /** The signed id that stands for the person in calls. */
  key: string;
  name: string;
  /** Null when the colleague doesn't belong to the group yet. */
  membershipId: string | null;
  /** The signed id that stands for the membership in calls. Null also for teachers whom the timetable has added. */
  membership: string | null;
}
const chatCandidateFields: WireNames<ChatCandidate> = {
  id: 'uid',
  key: 'xu',
  name: 'fname',
  membershipId: 'mapId',
  membership: 'xm',
};

/** A subject of a class. `key` is the signed id that calls take. */
export interface ChatSubject {
  key: string;
  id: string;
  name: string;
}
const chatSubjectFields: WireNames<ChatSubject> = { key: 'xb', id: 'byId', name: 'byName' };

/** The number of letters that a homework may have. */
export const longestHomework = 5000;

/**
 * Splits the text of a homework message into its heading and the homework, and returns undefined for other messages.
 * Screens show the homework as it was typed, without reading markup in it: it can be a lesson about HTML.
 */
export function homeworkIn(message: string) {
  const [, bold, heading, text] = /^(<b>)?(.+ Homework )(?:<\/b>)?\n([\s\S]*)$/.exec(message) ?? [];
  return heading === undefined ? undefined : { isBold: !!bold, heading, text: text! };
}

/** A page of older messages has at least so many of them, unless it reaches the beginning of the thread. */
export const minimumPageSize = 20;
/**
 * A school's thread opens with at most this many letters, so that nobody waits for a whole book that somebody has
 * pasted. In a coaching institute devices fetch whole threads anyway.
 */
export const mostLettersOnOpening = 200_000;
/**
 * When a thread opens with this many letters or more, the server may have left out an older message because it is long.
 * With fewer letters it has left out none: a message has at most 100,000 letters, so the next one would have fit.
 */
export const fullPageLetters = mostLettersOnOpening / 2;

const thread = { messages: as<ChatMessage[]>('cmntList', chatMessageFields) };
/**
 * The columns of the messages that one call sends: the texts of all messages, the groups of all messages and so on.
 * Only `groupName` is a single text, the name of the first message's group.
 */
const sentColumns =
  'senders[] senderNames[] texts[] groups[] roles[] files[] devices[] localIds[] groupName addressees[] addresseeNames[]';

export const chatService = service('dwrChatService', {
  groups: reads('getGroup', 'anyone', '$eaccountid', {
    groups: as<ChatGroup[]>('grpList', chatGroupFields),
    /** True for administrators, for whom it travels as "ADMIN", and null for everybody else. */
    isAdmin: valued('ADMIN/?', 'erole'),
    /** Whether the caller may use the tools as an administrator does. */
    usesAdminTools: valued('1/0', 'access'),
    /** Whether all staff may call students. Otherwise only administrators may. */
    callsStudents: valued('yes', 'sctc'),
  }),
  newestMessages: reads('getMsg', 'anyone', 'group:group $role $eovid', thread),
  olderMessages: reads('loadMoreMsg', 'anyone', 'group:group oldest $role $eovid', thread),
  /**
   * For each of the `groups`, `seen` has the id of the newest message that the device knows. `erased` is a text with the
   * id of each group's last erasure, as "12,0" for two groups. Without `erased` the reply has no erasures. Our server
   * ignores `device`.
   */
  newMessages: reads('pollMsg', 'anyone', 'groups[] seen[] device $role $eovid erased?', {
    ...thread,
    erasures: as<Erasure[]>('erasures', erasureFields),
  }),
  /**
   * `writtenAt` is when the oldest of the messages was written, in milliseconds of the server's clock as the phone knows it.
   * The server refuses messages that have waited for more than a day.
   */
  sendMessages: adds(
    'addMsg',
    'anyone',
    `${sentColumns} writtenAt?`,
    // `id` is the last one of `ids`.
    { ids: as<number[]>('ret'), id: as<number>('lastInsertId') },
    { late: true },
  ),
  clearGroup: takesBack('delMsg', 'admin', 'group:group'),
  deleteMessages: takesBack('delSMsg', 'admin', 'messages[] $eovid'),
  members: reads('getGrpMembers', 'staff', `branch group:group type kind:${groupKind}`, {
    members: as<ChatMember[]>('friendList', chatMemberFields),
  }),
  colleagues: reads('getEmpList', 'admin', 'branch group:group type', {
    colleagues: as<ChatCandidate[]>('friendList', chatCandidateFields),
  }),
  addMember: adds('addGrpMap', 'admin', 'person group:group', { membership: as<string>('xl') }),
  removeMember: takesBack('delGrpMap', 'admin', 'membership'),
  /** All subjects of the group's class. Our server ignores `toolRole`, which says how the caller may use the tools. */
  subjects: reads('getClassSub', 'staff', 'group:group type toolRole:administrator-A|teacher-E? $eovid', {
    subjects: as<ChatSubject[]>('cmntList', chatSubjectFields),
  }),
  /** `files` has the ids of the attached files, and `names` their names and sizes as `toNameAndSize` writes them. */
  giveHomework: adds(
    'insertHomework',
    'staff',
    'subject subjectKey text group:group files[] names[] $eovid type branch',
  ),
});
