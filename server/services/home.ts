/** The home of an institute, with what its account may see. */
import { isDay } from '../../contract/dates.ts';
import { rupees } from '../../contract/money.ts';
import { holds } from '../../contract/rights.ts';
import { coachingHome, schoolHome } from '../../contract/services/home.ts';
import type { Caller } from '../domain/accounts.ts';
import { activitiesFor } from '../domain/activities.ts';
import { coursesOf } from '../domain/batches.ts';
import { classesOf, sessionsOf } from '../domain/classes.ts';
import { today } from '../domain/clock.ts';
import { balanceOf, isHeld } from '../domain/fees.ts';
import { figuresOf, isOffice } from '../domain/home.ts';
import { waitingToday } from '../domain/next-class.ts';
import { opaque } from '../domain/secrets.ts';
import { slotsOf, weekdayOf } from '../domain/timetable.ts';
import { serve } from '../remoting.ts';

const rightsOf = ({ admin, student, access }: Caller) => access || (admin || student ? null : 'NA');
const mayEnter = ({ student, account }: Caller) => (student ? !isHeld(account) : null);
const shownFigures = (caller: Caller, session: number | null, day: string) =>
  caller.student ? [] : [figuresOf(caller, session, day)];

serve(schoolHome, {
  home(caller, { day, session }) {
    const reply = {
      role: caller.role,
      mayEnter: mayEnter(caller),
      isOffice: caller.admin ? isOffice(caller) : null,
      owed: null,
      owedKey: null,
      access: rightsOf(caller),
      figures: [],
      sessions: [],
      classes: classesOf(caller, caller.academicSession),
      payables: [],
      waiting: holds(caller, 'promotion') ? waitingToday(caller) : null,
    };
    if (caller.student) {
      const balance = balanceOf(caller.account);
      return {
        ...reply,
        owed: rupees(balance),
        owedKey: opaque('fee', caller.account),
        payables: activitiesFor(caller).map(({ name, value: { about, amount } }) => ({
          name,
          about,
          amount: rupees(amount),
          item: opaque('activity', name),
          sum: opaque('activity', name),
        })),
      };
    }
    const sessions = sessionsOf(caller);
    const chosen = sessions.find(({ id }) => id === session.split('@@')[0]);
    return {
      ...reply,
      figures: shownFigures(caller, chosen ? Number(chosen.id) : caller.academicSession, isDay(day) ? day : today()),
      sessions: sessions,
    };
  },
});

serve(coachingHome, {
  home(caller, { day }) {
    const date = isDay(day) ? day : today();
    return {
      mayEnter: mayEnter(caller),
      isOffice: caller.admin ? isOffice(caller) : null,
      access: rightsOf(caller),
      weekday: weekdayOf(date),
      figures: shownFigures(caller, null, date),
      lessons: slotsOf(caller, date),
      courses: caller.admin ? coursesOf(caller).map(({ id, name, all }) => ({ id, name, batches: all })) : [],
    };
  },
});
