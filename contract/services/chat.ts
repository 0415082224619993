/** The chat: groups, their threads, members, and homework that is given in a group. */
import { as, method, service } from '../service.ts';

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

const thread = { cmntList: as<ChatMessage[]>() };
const messages = 'byId[] byName[] msg[] grpId[] role[] attch[] deviceId[] lcalId[] gname toid[] toname[]';

export const dwrChatService = service('dwrChatService', {
  getGroup: method('anyone', '$eaccountid', {
    grpList: as<ChatGroup[]>(),
    erole: as<string | null>(),
    access: as<string>(),
    sctc: as<string>(),
  }),
  getMsg: method('anyone', 'group:group $role $eovid', thread),
  loadMoreMsg: method('anyone', 'group:group oldest $role $eovid', thread),
  pollMsg: method('anyone', 'groups[] seen[] device $role $eovid', thread),
  addMsg: method('anyone', messages, { ret: as<number[]>(), lastInsertId: as<number>() }, { late: true }),
  delMsg: method('admin', 'group:group'),
  delSMsg: method('admin', 'messages[] $eovid'),
  getGrpMembers: method('staff', 'branch group:group type kind', { friendList: as<ChatMember[]>() }),
  getEmpList: method('admin', 'branch group:group type', { friendList: as<ChatCandidate[]>() }),
  addGrpMap: method('admin', 'person group:group', { xl: as<string>() }),
  delGrpMap: method('admin', 'membership'),
  getClassSub: method('staff', 'group:group type toolRole $eovid', {
    cmntList: as<{ xb: string; byId: string; byName: string }[]>(),
  }),
  insertHomework: method('staff', 'subject subjectKey text group:group files[] names[] $eovid type branch'),
});
