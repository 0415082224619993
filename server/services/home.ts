/** The home of an institute, with all that the caller can see there. */
import { isDay } from '../../contract/dates.ts';
import { rupees } from '../../contract/money.ts';
import { holds } from '../../contract/rights.ts';
import { coachingHome, schoolHome, sessionFromText } from '../../contract/services/home.ts';
import type { Caller } from '../domain/accounts.ts';
import { activitiesFor } from '../domain/activities.ts';
import { coursesOf } from '../domain/batches.ts';
import { classesWithCounts, sessionsOf } from '../domain/classes.ts';
import { today } from '../domain/clock.ts';
import { balanceOf, owesTooMuch } from '../domain/fees.ts';
import { figuresOf, isOfficeBranch } from '../domain/home.ts';
import { countStudentsToPromote } from '../domain/next-class.ts';
import { signedKey } from '../domain/secrets.ts';
import { slotsOf, weekdayOf } from '../domain/timetable.ts';
import { serve } from '../remoting.ts';

/** The text with the rights of an account. Staff without any right get "NA". */
function accessText({ admin, student, access }: Caller) {
  if (access) return access;
  const needsNoText = admin || student;
  return needsNoText ? null : 'NA';
}
/** False for students with old debts, who can only open the Activity page. Null for staff. */
const mayEnter = ({ student, account }: Caller) => (student ? !owesTooMuch(account) : null);
/** The numbers at the top of the home, as a list with one row. Students get an empty list. */
const figureRows = (caller: Caller, session: number | null, day: string) =>
  caller.student ? [] : [figuresOf(caller, session, day)];
/** The activities, such as a trip, that a student can pay for online. */
const payablesOf = (caller: Caller) =>
  activitiesFor(caller).map(({ name, value: { about, amount } }) => {
    // The app knows the activity by `item`, and starts its payment with `key`. Both are the same text.
    const key = signedKey('activity', name);
    return { name, about, amount: rupees(amount), item: key, key };
  });

serve(schoolHome, {
  home(caller, { day, session }) {
    const { role, student, admin, account, academicSession } = caller;
    const sessions = student ? [] : sessionsOf(caller);
    const chosenSession = sessions.find(({ id }) => id === sessionFromText(session));
    const shownSession = chosenSession ? Number(chosenSession.id) : academicSession;
    return {
      role,
      mayEnter: mayEnter(caller),
      isOffice: admin ? isOfficeBranch(caller) : null,
      owed: student ? rupees(balanceOf(account)) : null,
      owedKey: student ? signedKey('fee', account) : null,
      access: accessText(caller),
      figures: figureRows(caller, shownSession, isDay(day) ? day : today()),
      sessions,
      // The classes are always those of the running session, even if the caller has chosen another one.
      classes: classesWithCounts(caller, academicSession),
      payables: student ? payablesOf(caller) : [],
      waiting: holds(caller, 'promotion') ? countStudentsToPromote(caller) : null,
    };
  },
});

serve(coachingHome, {
  home(caller, { day }) {
    const date = isDay(day) ? day : today();
    return {
      mayEnter: mayEnter(caller),
      isOffice: caller.admin ? isOfficeBranch(caller) : null,
      access: accessText(caller),
      weekday: weekdayOf(date),
      figures: figureRows(caller, null, date),
      lessons: slotsOf(caller, date),
      courses: caller.admin
        ? coursesOf(caller).map(({ id, name, allBatches }) => ({ id, name, batches: allBatches }))
        : [],
    };
  },
});
