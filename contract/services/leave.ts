/** Leave that students apply for. `days` are the first and the last, joined by "@". */
import { method, service } from '../service.ts';
import { profile } from './people.ts';

const list = { fcmBeanList: 'days=notDt reason=fmsg' } as const;
export const leaveService = service('dwrFCMService', {
  getStuLeave: method('student', '$eovid $otype', list),
  addStuLeave: method('student', 'from to reason $bid $eovid $sid $otype'),
});
/** The same of a student whose profile is open. */
export const studentLeaveService = service('dwrChatService', {
  getStuLeave: method(profile, 'key:student $otype', list),
});
