/**
 * The administration service. Its many methods stand in one table for each of its subjects; the home has two, because
 * schools and coaching institutes read it differently.
 */
import type { Role } from '../records.ts';
import { as, method, service } from '../service.ts';

const name = 'dwrCoachingOVService';

/** `session` is the chosen academic session and the own section, joined by "@@"; "null" asks for the running session. */
const homeParams = '$bid $hbid day $otype $eovid $role session';
/** Section and batch are one thing, as are class and course. */
const counters = 'sections students staff dues enquiries earning expense sms logins';

export const schoolHome = service(
  name,
  {
    getSlots: method('anyone', homeParams, {
      role: as<Role>(),
      /** "N" when a student's access is held for unpaid dues. */
      sa: as<'Y' | 'N' | null>(),
      /** The outstanding fee, and the opaque form that a payment carries. */
      bal: as<string | null>(),
      xbal: as<string | null>(),
      access: as<string | null>(),
      maxList: counters,
      subLst: 'id name starts ends _ _ current?',
      subMrk: 'id name',
      /** What a student can pay for beside the fee. */
      schRes: 'name _ about? amount item=xd sum=xd4',
    }),
  },
  'Orvell',
  'S',
);
export const coachingHome = service(
  name,
  {
    getSlots: method('anyone', homeParams, {
      access: as<string | null>(),
      /** Weekday of the requested day: 0 is Sunday. */
      xl: as<string>(),
      maxList: counters,
      schRes: 'teacher course subject time teacherId batch',
    }),
  },
  'Orvell',
  'C',
);

/** Pages hold ten records, newest first: "0" the first, "1" the one before the anchor's row, "2" the one after it. */
export type Direction = '0' | '1' | '2';

/** "A" all, "E" staff, "S" students. */
export type Audience = 'A' | 'E' | 'S';
export const noticeService = service(name, {
  addNotice: method('mnMnu_17', 'title text audience $bid $eovid $bid ids[] names[] files website $otype'),
  getNoticeCount: method('mnMnu_21', '$bid $otype', { result: as<number>() }),
  getNoticeList: method('mnMnu_21', '$bid direction anchor $otype', { schRes: 'id text author date website files?' }),
  updNotWstat: method('mnMnu_21', 'website id:notice $otype'),
});

export const branchService = service(name, {
  getBranchLst: method('mnMnu_19', '$oid $otype', { schRes: 'id name active' }),
  addBranch: method('mnMnu_19', '$oid name $eovid $otype', { lastInsertId: as<number>() }),
  updBranch: method('mnMnu_19', 'name id:branch $otype'),
  updBranchStat: method('mnMnu_19', 'id:branch active $otype'),
});
