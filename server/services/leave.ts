/** The services for applications for leave. */
import { leaveService, studentLeaveService, toLeaveDays } from '../../contract/services/leave.ts';
import { applyForLeave, leavesOf } from '../domain/leave.ts';
import { invalid } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

const leavesReply = (account: number) => ({
  leaves: leavesOf(account).map(({ starts, ends, reason }) => ({ days: toLeaveDays(starts, ends), reason })),
});

serve(leaveService, {
  leaves: ({ account }) => leavesReply(account),
  addLeave(caller, { from, to, reason }) {
    if (from > to) return invalid;
    const refusal = applyForLeave(caller, { starts: from, ends: to, reason });
    return refusal ?? {};
  },
});
serve(studentLeaveService, { leaves: (_, { student }) => leavesReply(student.id) });
