/** Applications for leave. */
import { isDay } from '../../contract/dates.ts';
import { leaveService, studentLeaveService } from '../../contract/services/leave.ts';
import { apply, leavesOf } from '../domain/leave.ts';
import { invalid, serve } from '../remoting.ts';

const taken = { errorCode: 183 };
const list = (account: number) => ({
  fcmBeanList: leavesOf(account).map(({ starts, ends, reason }) => ({ days: `${starts}@${ends}`, reason })),
});

serve(leaveService, {
  getStuLeave: ({ account }) => list(account),
  addStuLeave({ account }, { from: starts, to: ends, reason: typed }) {
    const reason = typed.trim();
    if (!isDay(starts) || !isDay(ends) || starts > ends || !reason || reason.length > 200) return invalid;
    return apply(account, { starts, ends, reason }) ? {} : taken;
  },
});
serve(studentLeaveService, { getStuLeave: (_, { key: student }) => list(student.id) });
