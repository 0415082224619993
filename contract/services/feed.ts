/** The feed and the dashboard of an account. */
import { as, method, service } from '../service.ts';

export interface FeedItem {
  notId: number;
  /** The server's time, and one more sign. */
  notDt: string;
  /** Its kind; that of a notice or homework also has "@" and the id of what it tells of. */
  title: string;
  fmsg: string;
  fid: string | null;
}
const feed = { fcmBeanList: as<FeedItem[]>() };

export interface CalendarEntry {
  holId: number;
  name: string;
  startDt: string;
  endDt: string;
  /** "H" holiday, "W" working day, "E" event. */
  type: string;
}
export interface DriveFolder {
  id: number;
  /** The id by which the folder is opened. */
  xd: string;
  /** None for a folder of the first level. */
  parentId: number | null;
  name: string;
  fileCount: number;
}
export interface DriveFile {
  fileId: string;
  eFileId: string;
  /** With its size, as `toNames` writes them. */
  name: string;
}
export interface UnbilledFee {
  componentName: string;
  fromDate: string;
  amount: string;
  /** "C" credit, "D" debit. */
  ttype: string;
}
export interface DashboardState {
  /** Attendance of the session, as `days.ts` reads it, with the session's first and last day. */
  att: string;
  sdt: string | null;
  edt: string | null;
  /** Online payment: "A" active, "I" not activated. */
  astat: string;
  /** The outstanding fee, and the form in which a payment names it. */
  out: string | null;
  xo: string | null;
}

export const dwrFCMService = service('dwrFCMService', {
  getFirstNotificationE: method('staff', 'mark# $bid $hbid $role $eovid $otype $oid', feed),
  getFirstNotificationS: method('student', '$cid $sid mark# $bid $hbid $role $eovid $otype $oid', feed),
  /** `part`: "D" everything, "P" fees and attendance, "C" the calendar; lists of other parts are null. */
  getUsrDashData: method('anyone', '$eovid $bid $hbid $sid $cid $role $otype part', {
    cal: as<CalendarEntry[] | null>(),
    drive: as<DriveFolder[] | null>(),
    unbldTrns: as<UnbilledFee[] | null>(),
    usrDtls: as<DashboardState>(),
    /** The poll that the person is asked to answer. */
    actPoll: 'id _ _ text _ _ answered',
  }),
  getFldrData: method('anyone', 'folder $otype', { drive: as<DriveFolder[]>(), fileList: as<DriveFile[]>() }),
});
