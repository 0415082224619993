/** The chat: groups, their threads, members, and homework that is given in a group. */
import { as, reads, service, writes } from '../service.ts';

export interface ChatGroup {
  groupId: number;
  /** The opaque id: it names the group in calls. */
  xg: string;
  name: string | null;
  /** Text of the last message. */
  msg: string;
  /** The group's branch. */
  orgId: string;
  orgType: 'S' | 'C';
  /** "S" a class group: students and their teachers; "B" the staff of a branch. */
  appType: 'S' | 'B';
  /** "1" a primary class. */
  mclsId: string | null;
  /** Its last erasure. */
  erased: number;
}

export interface ChatMessage {
  /** Grows with every message that is stored. */
  msgId: number;
  /** The opaque id: it names the message in calls. */
  xm: string;
  gid: number;
  xg: string;
  /** The sender's member id. */
  byId: string;
  byName: string;
  msg: string;
  /** "YYYY-MM-DD HH:mm:ss" of the server. */
  dt: string;
  role: string;
  attch: string | null;
  /** The one member it was addressed to; null means the whole group. */
  toId: string | null;
  toName: string | null;
  deviceId: string | null;
  localId: string | null;
}

/** The messages of a group from one id to another are gone. */
export interface Erasure {
  /** Grows with every erasure. */
  id: number;
  gid: number;
  first: number;
  last: number;
}

export interface ChatMember {
  uid: string;
  xu: string;
  ovId: string;
  xd: string;
  fname: string;
  lname: string | null;
  phone: string | null;
  role: string;
  iurl: string | null;
  sid: string | null;
  sdate: string | null;
  edate: string | null;
  secid: string | null;
  clsid: string | null;
}

/** A staff member of a branch; who belongs to the group has a membership. */
export interface ChatCandidate {
  uid: string;
  xu: string;
  fname: string;
  mapId: string | null;
  xm: string | null;
}

/** A reply with this many older messages may have more behind it; one with fewer is the last. */
export const moreMessages = 20;

const thread = { messages: as<ChatMessage[]>('cmntList') };
const messages = 'byId[] byName[] msg[] grpId[] role[] attch[] deviceId[] lcalId[] gname toid[] toname[]';

export const chatService = service('dwrChatService', {
  groups: reads('getGroup', 'anyone', '$eaccountid', {
    groups: as<ChatGroup[]>('grpList'),
    role: as<string | null>('erole'),
    access: as<string>(),
    places: as<string>('sctc'),
  }),
  newestMessages: reads('getMsg', 'anyone', 'group:group $role $eovid', thread),
  olderMessages: reads('loadMoreMsg', 'anyone', 'group:group oldest $role $eovid', thread),
  /** `erased`: of each group the last erasure that the device knows of, as "12,0"; without it there is no word of them. */
  newMessages: reads('pollMsg', 'anyone', 'groups[] seen[] device $role $eovid erased?', {
    ...thread,
    erasures: as<Erasure[]>(),
  }),
  sendMessages: writes(
    'addMsg',
    'anyone',
    messages,
    { ids: as<number[]>('ret'), id: as<number>('lastInsertId') },
    { late: true },
  ),
  clearGroup: writes('delMsg', 'admin', 'group:group'),
  deleteMessages: writes('delSMsg', 'admin', 'messages[] $eovid'),
  members: reads('getGrpMembers', 'staff', 'branch group:group type kind', { members: as<ChatMember[]>('friendList') }),
  colleagues: reads('getEmpList', 'admin', 'branch group:group type', {
    colleagues: as<ChatCandidate[]>('friendList'),
  }),
  addMember: writes('addGrpMap', 'admin', 'person group:group', { membership: as<string>('xl') }),
  removeMember: writes('delGrpMap', 'admin', 'membership'),
  subjects: reads('getClassSub', 'staff', 'group:group type toolRole $eovid', {
    subjects: as<{ xb: string; byId: string; byName: string }[]>('cmntList'),
  }),
  giveHomework: writes(
    'insertHomework',
    'staff',
    'subject subjectKey text group:group files[] names[] $eovid type branch',
  ),
});
