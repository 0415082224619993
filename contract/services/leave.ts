/** Leave that students apply for. `days` are the first and the last, joined by "@". */
import { adds, reads, service } from '../service.ts';
import { profile } from './people.ts';

const list = { leaves: 'fcmBeanList: days=notDt reason=fmsg' } as const;
export const leaveService = service('dwrFCMService', {
  leaves: reads('getStuLeave', 'student', '$eovid $otype', list),
  addLeave: adds('addStuLeave', 'student', 'from:day to:day reason:words200 $bid $eovid $sid $otype'),
});
/** The same of a student whose profile is open. */
export const studentLeaveService = service('dwrChatService', {
  leaves: reads('getStuLeave', profile, 'key:student $otype', list),
});
