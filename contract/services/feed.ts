/** The feed and the dashboard of an account. */
import { as, reads, service } from '../service.ts';

export interface FeedItem {
  notId: number;
  /** The server's time, and one more sign. */
  notDt: string;
  /** Its kind; that of a notice or homework also has "@" and the id of what it tells of. */
  title: string;
  fmsg: string;
  fid: string | null;
}
const feed = { items: as<FeedItem[]>('fcmBeanList') };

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

export const feedService = service('dwrFCMService', {
  staffFeed: reads('getFirstNotificationE', 'staff', 'mark# $bid $hbid $role $eovid $otype $oid', feed),
  studentFeed: reads('getFirstNotificationS', 'student', '$cid $sid mark# $bid $hbid $role $eovid $otype $oid', feed),
  /** `part`: "D" everything, "P" fees and attendance, "C" the calendar; lists of other parts are null. */
  dashboard: reads('getUsrDashData', 'anyone', '$eovid $bid $hbid $sid $cid $role $otype part', {
    calendar: as<CalendarEntry[] | null>('cal'),
    folders: as<DriveFolder[] | null>('drive'),
    fees: as<UnbilledFee[] | null>('unbldTrns'),
    state: as<DashboardState>('usrDtls'),
    /** The poll that the person is asked to answer. */
    polls: 'actPoll: id _ _ text _ _ answered',
  }),
  folder: reads('getFldrData', 'anyone', 'folder $otype', {
    folders: as<DriveFolder[]>('drive'),
    files: as<DriveFile[]>('fileList'),
  }),
});
