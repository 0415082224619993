/** Leave that students apply for. */
import { adds, reads, service } from '../service.ts';
import { profileReaders } from './people.ts';

/** Replies have the first and the last day of a leave as one text: "2026-06-15@2026-06-17". */
export const toLeaveDays = (starts: string, ends: string) => `${starts}@${ends}`;
export const readLeaveDays = (days: string) => days.split('@');

const leavesReply = { leaves: 'fcmBeanList: days=notDt reason=fmsg' } as const;
export const leaveService = service('dwrFCMService', {
  leaves: reads('getStuLeave', 'student', '$eovid $otype', leavesReply),
  addLeave: adds('addStuLeave', 'student', 'from:day to:day reason:words200 $bid $eovid $sid $otype'),
});
/** Shows the office the leave of a student whose profile is open. */
export const studentLeaveService = service('dwrChatService', {
  leaves: reads('getStuLeave', profileReaders, 'student:student $otype', leavesReply),
});
