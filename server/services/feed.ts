/** Feed and dashboard. Whose they are the session says; ids in a call never widen what is shown. */
import { lessonsText } from '../../contract/days.ts';
import { rupees } from '../../contract/money.ts';
import { type DashboardState, feedService } from '../../contract/services/feed.ts';
import type { Caller } from '../domain/accounts.ts';
import { sessionRegister } from '../domain/attendance.ts';
import { calendarOf } from '../domain/calendar.ts';
import { type AcademicSession, sessionOf } from '../domain/classes.ts';
import { openFolder, topFolders } from '../domain/drive.ts';
import { feedAfter } from '../domain/feed.ts';
import { balanceOf, openCharges } from '../domain/fees.ts';
import { lessonsOf, monthsOfLessons } from '../domain/lesson-attendance.ts';
import { merchantOf } from '../domain/payments.ts';
import { openPoll } from '../domain/polls.ts';
import { notAllowed } from '../domain/refusals.ts';
import { opaque } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

function stateOf(caller: Caller, session: AcademicSession | undefined): DashboardState {
  const balance = caller.student ? balanceOf(caller.account) : 0;
  const isCoached = caller.student && caller.type === 'C';
  return {
    days: isCoached
      ? lessonsText(lessonsOf(caller))
      : ((session && sessionRegister(session).read(caller.account)) ?? ''),
    starts: null,
    ends: null,
    ...(isCoached ? monthsOfLessons() : session && { starts: session.starts, ends: session.ends }),
    // The demo's payment page stands in for the bank.
    payment: merchantOf(caller.organisation) ? 'A' : 'I',
    owed: caller.student ? rupees(balance) : null,
    sum: caller.student ? opaque('fee', caller.account) : null,
  };
}

serve(feedService, {
  staffFeed: (caller, { mark }) => ({ items: feedAfter(caller, mark) }),
  studentFeed: (caller, { mark }) => ({ items: feedAfter(caller, mark) }),

  dashboard(caller, { part }) {
    const session = sessionOf(caller, caller.academicSession);
    const poll = part === 'all' ? openPoll(caller) : undefined;
    return {
      calendar: part === 'own' ? null : calendarOf(caller, session),
      folders: part === 'all' ? topFolders(caller) : null,
      fees:
        caller.student && part !== 'calendar'
          ? openCharges(caller.account).map(({ name, day, amount }) => ({
              name,
              day,
              amount: rupees(Math.abs(amount)),
              type: amount < 0 ? 'C' : 'D',
            }))
          : null,
      state: stateOf(caller, session),
      polls: poll ? [{ id: String(poll.id), text: poll.text, answered: false }] : [],
    };
  },

  folder: (caller, { folder }) => openFolder(caller, folder) ?? notAllowed,
});
