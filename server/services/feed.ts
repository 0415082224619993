/** The feed, the dashboard and the folders that the caller sees on the home. */
import { lessonsText } from '../../contract/days.ts';
import { rupees } from '../../contract/money.ts';
import { orgTypes } from '../../contract/records.ts';
import { type DashboardSummary, feedService, type UnbilledFee } from '../../contract/services/feed.ts';
import type { Caller } from '../domain/accounts.ts';
import { sessionRegister } from '../domain/attendance.ts';
import { calendarOf } from '../domain/calendar.ts';
import { type AcademicSession, sessionOf } from '../domain/classes.ts';
import { openFolder, topFolders } from '../domain/drive.ts';
import { feedAfter } from '../domain/feed.ts';
import { balanceOf, openCharges } from '../domain/fees.ts';
import { lessonAttendanceOf, monthsOfLessons } from '../domain/lesson-attendance.ts';
import { merchantOf } from '../domain/payments.ts';
import { unansweredPollOf } from '../domain/polls.ts';
import { notAllowed } from '../domain/refusals.ts';
import { signedKey } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

/**
 * The caller's attendance with its first and last day. For students of a coaching institute, the text has the attendance
 * of each subject.
 */
function attendanceOf(caller: Caller, session: AcademicSession | undefined) {
  if (caller.student && caller.type === orgTypes.coaching)
    return { attendance: lessonsText(lessonAttendanceOf(caller)), ...monthsOfLessons() };
  if (!session) return { attendance: '', starts: null, ends: null };
  const { starts, ends } = session;
  return { attendance: sessionRegister(session).read(caller.account) ?? '', starts, ends };
}
const summaryOf = (caller: Caller, session: AcademicSession | undefined): DashboardSummary => ({
  ...attendanceOf(caller, session),
  payment: merchantOf(caller.organisation) ? 'active' : 'notActivated',
  owed: caller.student ? rupees(balanceOf(caller.account)) : null,
  owedKey: caller.student ? signedKey('fee', caller.account) : null,
});

const unbilledFees = (student: number): UnbilledFee[] =>
  openCharges(student).map(({ name, day, amount }) => ({
    name,
    day,
    amount: rupees(Math.abs(amount)),
    type: amount < 0 ? 'credit' : 'debit',
  }));

serve(feedService, {
  staffFeed: (caller, { after }) => ({ items: feedAfter(caller, after) }),
  studentFeed: (caller, { after }) => ({ items: feedAfter(caller, after) }),

  // Every part has the summary. `own` adds the caller's fees, `calendar` the calendar, and `all` everything.
  dashboard(caller, { part }) {
    const session = sessionOf(caller, caller.academicSession);
    const poll = part === 'all' ? unansweredPollOf(caller) : undefined;
    return {
      calendar: part === 'own' ? null : calendarOf(caller, session),
      folders: part === 'all' ? topFolders(caller) : null,
      fees: caller.student && part !== 'calendar' ? unbilledFees(caller.account) : null,
      summary: summaryOf(caller, session),
      polls: poll ? [{ id: poll.id, text: poll.text, answered: false }] : [],
    };
  },

  folder: (caller, { folder }) => openFolder(caller, folder) ?? notAllowed,
});
