/** What an account reads on its home: the feed with its news, the dashboard and the drive. */
import type { WordOf } from '../kinds.ts';
import { as, reads, service, type WireNames } from '../service.ts';

export interface FeedItem {
  id: number;
  /** The server's time, "2026-07-15 09:30:00." Installed pages cut off the last character, so there is a dot. */
  time: string;
  /** The kind of news, "Homework". News that can be corrected later also name their record: "Notice@12". */
  title: string;
  text: string;
  /** The attached files, as `toFeedList` writes them. */
  files: string | null;
}
export const newsTitle = (kind: string, recordId?: string | number) =>
  recordId === undefined ? kind : `${kind}@${recordId}`;
/** An item that names its record is replaced by the next item with the same title. */
export const isReplaceable = (title: string) => title.includes('@');
export const newsKind = (title: string) => title.split('@')[0]!;
/** Only notices and promotions can contain markup. All other news quote plain texts that somebody typed. */
export const mayBeMarkup = (kind: string) => kind === 'Notice' || kind === 'Promotion';
const feedItemFields: WireNames<FeedItem> = { id: 'notId', time: 'notDt', text: 'fmsg', files: 'fid' };
const feedReply = { items: as<FeedItem[]>('fcmBeanList', feedItemFields) };

export const entryType = 'holiday-H|event-E|workingDay-W';
export interface CalendarEntry {
  id: number;
  name: string;
  starts: string;
  ends: string;
  type: WordOf<typeof entryType>;
}
const calendarEntryFields: WireNames<CalendarEntry> = {
  id: 'holId',
  starts: 'startDt',
  ends: 'endDt',
  type: `type:${entryType}`,
};
export interface DriveFolder {
  id: number;
  /** The encoded id with which the folder is opened. */
  key: string;
  /** Null for a folder on the top level. */
  parent: number | null;
  name: string;
  fileCount: number;
}
const driveFolderFields: WireNames<DriveFolder> = { key: 'xd', parent: 'parentId' };
export interface DriveFile {
  id: string;
  /** The encoded id with which the file is removed. */
  key: string;
  /** The name together with the size, as `toNameAndSize` writes them. */
  name: string;
  /** Whether the caller can remove the file: one of his or her own, or of a sender who can't remove it any more. */
  mayRemove: boolean;
}
const driveFileFields: WireNames<DriveFile> = { id: 'fileId', key: 'eFileId', mayRemove: 'own:yes' };
export const feeType = 'credit-C|debit-D';
/** A charge that is on no receipt yet. A credit lowers what the student owes. */
export interface UnbilledFee {
  name: string;
  day: string;
  amount: string;
  type: WordOf<typeof feeType>;
}
const unbilledFeeFields: WireNames<UnbilledFee> = { name: 'componentName', day: 'fromDate', type: `ttype:${feeType}` };
export const onlinePayment = 'active-A|notActivated-I';
/** The account's attendance, and a student's outstanding fee. */
export interface DashboardSummary {
  /**
   * One letter for each day, "PPA" (`contract/days.ts`). A coaching student has such a text for each subject:
   * "PPA@@Maths,PXP@@Physics".
   */
  attendance: string;
  /**
   * The first and the last day of the attendance. Null for staff of a coaching institute, and in a school without a
   * running academic session.
   */
  starts: string | null;
  ends: string | null;
  /** Whether the institute takes payments online. */
  payment: WordOf<typeof onlinePayment>;
  /** The outstanding fee in rupees. Null for staff. */
  owed: string | null;
  /** The encoded id with which a payment of the outstanding fee is started. */
  owedKey: string | null;
}
const dashboardSummaryFields: WireNames<DashboardSummary> = {
  attendance: 'att',
  starts: 'sdt',
  ends: 'edt',
  payment: `astat:${onlinePayment}`,
  owed: 'out',
  owedKey: 'xo',
};

/** The number of items that one reply can have. */
export const mostFeedItems = 100;
export const feedService = service('dwrFCMService', {
  /** Returns the items that follow the one with the id `after`. With 0 it returns the newest items. */
  staffFeed: reads('getFirstNotificationE', 'staff', 'after# $bid $hbid $role $eovid $otype $oid', feedReply),
  studentFeed: reads(
    'getFirstNotificationS',
    'student',
    '$cid $sid after# $bid $hbid $role $eovid $otype $oid',
    feedReply,
  ),
  /**
   * The part "own" asks for the fees, "calendar" for the calendar, and "all" for every list. The lists that were not
   * asked for are null, or empty in the case of `polls`. The `summary` is always there.
   */
  dashboard: reads('getUsrDashData', 'anyone', '$eovid $bid $hbid $sid $cid $role $otype part:all-D|own-P|calendar-C', {
    calendar: as<CalendarEntry[] | null>('cal', calendarEntryFields),
    folders: as<DriveFolder[] | null>('drive', driveFolderFields),
    fees: as<UnbilledFee[] | null>('unbldTrns', unbilledFeeFields),
    summary: as<DashboardSummary>('usrDtls', dashboardSummaryFields),
    /** One row with the poll that the person still has to answer, or no row. So `answered` is always false. */
    polls: 'actPoll: id _ _ text _ _ answered:1/0',
  }),
  folder: reads('getFldrData', 'anyone', 'folder $otype', {
    folders: as<DriveFolder[]>('drive', driveFolderFields),
    files: as<DriveFile[]>('fileList', driveFileFields),
  }),
});
