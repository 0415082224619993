/**
 * The address of this page says for whom it is open: "stu" for students, "admin" for everybody else, with the account's
 * context. Pages that are installed on their own read it from there.
 */
import { account, name } from '../../frame/session.ts';

export function addressOf(own: typeof account, fullName: string) {
  const { bid, hbid, role, eovid, cid, sid, oid, otype, bname, oname, ovid, cname, sname } = own;
  const values = {
    glblBid: bid,
    glblHbid: hbid,
    glblRole: role,
    glbleOvId: eovid,
    glblCid: cid,
    glblSid: sid,
    glblOid: oid,
    glblOtype: otype,
    glblBName: bname,
    glblOName: oname,
    glblName: fullName,
    glblOvId: ovid,
    glblCnt: '0',
    ...(role === 'S' ? { glblClsName: [cname, sname].filter(Boolean).join('-') } : {}),
  };
  const pairs = Object.entries(values).map(([key, value]) => `${key}=${encodeURIComponent(value ?? '')}`);
  return `${role === 'S' ? 'stu' : 'admin'}?${pairs.join('&')}`;
}

/** The account's id stays in it: the server tells late calls of another account by that. */
export const nameAddress = () =>
  history.replaceState(null, '', `${addressOf(account, name)}&account=${account.accountid}`);
