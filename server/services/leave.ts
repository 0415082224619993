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
  addLeave(caller, { from: starts, to: ends, reason }) {
    if (starts > ends) return invalid;
    return applyForLeave(caller, { starts, ends, reason }) ?? {};
  },
});
serve(studentLeaveService, { leaves: (_, { student }) => leavesReply(student.id) });
