/** Applications for leave. */
import { isDay } from '../../contract/dates.ts';
import { leaveService, studentLeaveService } from '../../contract/services/leave.ts';
import { apply, leavesOf } from '../domain/leave.ts';
import { invalid, serve } from '../remoting.ts';

const taken = { errorCode: 183 };
const list = (account: number) => ({
  leaves: leavesOf(account).map(({ starts, ends, reason }) => ({ days: `${starts}@${ends}`, reason })),
});

serve(leaveService, {
  leaves: ({ account }) => list(account),
  addLeave({ account }, { from: starts, to: ends, reason: typed }) {
    const reason = typed.trim();
    if (!isDay(starts) || !isDay(ends) || starts > ends || !reason || reason.length > 200) return invalid;
    return apply(account, { starts, ends, reason }) ? {} : taken;
  },
});
serve(studentLeaveService, { leaves: (_, { key: student }) => list(student.id) });
