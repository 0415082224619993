/** The feed and the dashboard of an account. */
import type { Choice } from '../kinds.ts';
import { as, reads, service, type Wired } from '../service.ts';

export interface FeedItem {
  id: number;
  /** The server's time, and one more sign. */
  time: string;
  /** The kind of news and, where they can be told anew, what they tell of: "Notice@12", as `newsTitle` writes it. */
  title: string;
  text: string;
  files: string | null;
}
export const newsTitle = (kind: string, record?: string | number) =>
  record === undefined ? kind : `${kind}@${record}`;
/** Newer news with the same title take the place of these. */
export const canBeToldAnew = (title: string) => title.includes('@');
export const newsKind = (title: string) => title.split('@')[0]!;
/** All else that people are told names what somebody has typed: a question, homework, a title. */
export const mayBeMarkup = (kind: string) => kind === 'Notice' || kind === 'Promotion';
const feedItemFields: Wired<FeedItem> = { id: 'notId', time: 'notDt', text: 'fmsg', files: 'fid' };
const feed = { items: as<FeedItem[]>('fcmBeanList', feedItemFields) };

export const entryType = 'holiday-H|event-E|workingDay-W';
export interface CalendarEntry {
  id: number;
  name: string;
  starts: string;
  ends: string;
  type: Choice<typeof entryType>;
}
const calendarEntryFields: Wired<CalendarEntry> = {
  id: 'holId',
  starts: 'startDt',
  ends: 'endDt',
  type: `type:${entryType}`,
};
export interface DriveFolder {
  id: number;
  /** The id by which the folder is opened. */
  key: string;
  /** None for a folder of the first level. */
  parent: number | null;
  name: string;
  files: number;
}
const driveFolderFields: Wired<DriveFolder> = { key: 'xd', parent: 'parentId', files: 'fileCount' };
export interface DriveFile {
  id: string;
  key: string;
  /** With its size, as `toNames` writes them. */
  name: string;
  /** The caller has put it there. */
  own: boolean;
}
const driveFileFields: Wired<DriveFile> = { id: 'fileId', key: 'eFileId', own: 'own:yes' };
export const feeType = 'credit-C|debit-D';
export interface UnbilledFee {
  name: string;
  day: string;
  amount: string;
  type: Choice<typeof feeType>;
}
const unbilledFeeFields: Wired<UnbilledFee> = { name: 'componentName', day: 'fromDate', type: `ttype:${feeType}` };
export const onlinePayment = 'active-A|notActivated-I';
export interface DashboardState {
  /** Attendance as `days.ts` reads it, of a coaching student in each subject, and the first and last day on view. */
  days: string;
  starts: string | null;
  ends: string | null;
  /** Whether the institute takes payments online. */
  payment: Choice<typeof onlinePayment>;
  /** The outstanding fee, and the form in which a payment names it. */
  owed: string | null;
  sum: string | null;
}
const dashboardStateFields: Wired<DashboardState> = {
  days: 'att',
  starts: 'sdt',
  ends: 'edt',
  payment: `astat:${onlinePayment}`,
  owed: 'out',
  sum: 'xo',
};

export const feedService = service('dwrFCMService', {
  /** What has come since the item with the id `after`; 0 asks for the newest items. */
  staffFeed: reads('getFirstNotificationE', 'staff', 'after# $bid $hbid $role $eovid $otype $oid', feed),
  studentFeed: reads('getFirstNotificationS', 'student', '$cid $sid after# $bid $hbid $role $eovid $otype $oid', feed),
  /** `own`: fees and attendance. Lists of other parts are null. */
  dashboard: reads('getUsrDashData', 'anyone', '$eovid $bid $hbid $sid $cid $role $otype part:all-D|own-P|calendar-C', {
    calendar: as<CalendarEntry[] | null>('cal', calendarEntryFields),
    folders: as<DriveFolder[] | null>('drive', driveFolderFields),
    fees: as<UnbilledFee[] | null>('unbldTrns', unbilledFeeFields),
    state: as<DashboardState>('usrDtls', dashboardStateFields),
    /** The poll that the person is asked to answer. */
    polls: 'actPoll: id _ _ text _ _ answered:1/0',
  }),
  folder: reads('getFldrData', 'anyone', 'folder $otype', {
    folders: as<DriveFolder[]>('drive', driveFolderFields),
    files: as<DriveFile[]>('fileList', driveFileFields),
  }),
});
