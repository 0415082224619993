/** Records that several services and screens share. Their field names are those of the wire and of the device's store. */

/** One person of a mobile number; a number can stand for several. */
export interface Person {
  deviceid: string | null;
  edeviceid: string | null;
  euserid: string;
  fname: string | null;
  joindt: string | null;
  lname: string | null;
  logouttime: string | null;
  phone1: string;
  photo: string | null;
  photodt: string | null;
  pstatus: string | null;
  pstatusdt: string | null;
  userid: string;
  xuserid: string;
}

/** "S" a school, "C" a coaching institute. */
export type OrgType = 'S' | 'C';
/** "A" administrator, "S" student, "I" hidden; any other letter is staff. */
export type Role = 'A' | 'S' | 'I' | 'E' | 'O';

/** What a person is in one branch of one institute. */
export interface AccountFields {
  accountid: string;
  eaccountid: string;
  phone1: string;
  /** The member id; "-1" means none. */
  ovid: string;
  eovid: string;
  fname: string | null;
  lname: string | null;
  oid: string;
  oname: string;
  otype: OrgType;
  role: Role;
  aflag: string | null;
  bid: string;
  hbid: string;
  bname: string;
  cid: string | null;
  cname: string | null;
  sid: string | null;
  sname: string | null;
  accesslist: string | null;
  /** The login key and the opaque id of the account's login address. */
  cookie: string;
  eid: string;
  edate: string | null;
  /** File server and box server, as host labels. */
  fsvr: string | null;
  dsvr: string;
}
/** As the server sends it. */
export type SentAccount = AccountFields & { url: string | null };
/** As the device keeps it: the picture's file id is named `iurl`. */
export type Account = AccountFields & { iurl: string | null };

/** What ends every road of sign-in. */
export interface PersonReply {
  code: number;
  cfsvr?: string;
  user?: Person[];
  account?: SentAccount[];
}
