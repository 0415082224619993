/** Leave that students apply for. */
import { adds, reads, service } from '../service.ts';
import { profileReaders } from './people.ts';

/** The first and the last day of a leave travel as one text. */
export const toLeaveDays = (starts: string, ends: string) => `${starts}@${ends}`;
export const readLeaveDays = (days: string) => days.split('@');

const list = { leaves: 'fcmBeanList: days=notDt reason=fmsg' } as const;
export const leaveService = service('dwrFCMService', {
  leaves: reads('getStuLeave', 'student', '$eovid $otype', list),
  addLeave: adds('addStuLeave', 'student', 'from:day to:day reason:words200 $bid $eovid $sid $otype'),
});
/** The same of a student whose profile is open. */
export const studentLeaveService = service('dwrChatService', {
  leaves: reads('getStuLeave', profileReaders, 'student:student $otype', list),
});
