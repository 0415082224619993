/** The home of an institute, with what its account may see. */
import { isDay } from '../../contract/dates.ts';
import { rupees } from '../../contract/money.ts';
import { coachingHome, schoolHome } from '../../contract/services/home.ts';
import type { Caller } from '../domain/accounts.ts';
import { coursesOf } from '../domain/batches.ts';
import { classesOf, sessionsOf } from '../domain/classes.ts';
import { today } from '../domain/clock.ts';
import { balanceOf, isHeld, optionalCharges } from '../domain/fees.ts';
import { figuresOf } from '../domain/home.ts';
import { opaque } from '../domain/secrets.ts';
import { slotsOf, weekdayOf } from '../domain/timetable.ts';
import { serve } from '../remoting.ts';

const rightsOf = ({ admin, student, access }: Caller) => (admin || student ? null : access || 'NA');
const shownFigures = (caller: Caller, session: number | null, day: string) =>
  caller.student ? [] : [figuresOf(caller, session, day)];

serve(schoolHome, {
  getSlots(caller, { day, session }) {
    const reply = {
      role: caller.role,
      sa: null,
      bal: null,
      xbal: null,
      access: rightsOf(caller),
      maxList: [],
      subLst: [],
      subMrk: classesOf(caller, caller.session),
      schRes: [],
    };
    if (caller.student) {
      const balance = balanceOf(caller.account);
      return {
        ...reply,
        sa: isHeld(caller.account, balance) ? 'N' : 'Y',
        bal: rupees(balance),
        xbal: opaque('fee', caller.account),
        schRes: optionalCharges(caller.account).map(({ id, name, about, amount }) => ({
          name,
          about,
          amount: rupees(amount),
          item: opaque('charge', id),
          sum: opaque('charge', id),
        })),
      };
    }
    const sessions = sessionsOf(caller);
    const chosen = sessions.find(({ id }) => id === session.split('@@')[0]);
    return {
      ...reply,
      maxList: shownFigures(caller, chosen ? Number(chosen.id) : caller.session, isDay(day) ? day : today()),
      subLst: sessions,
    };
  },
});

serve(coachingHome, {
  getSlots(caller, { day }) {
    const date = isDay(day) ? day : today();
    return {
      access: rightsOf(caller),
      xl: String(weekdayOf(date)),
      maxList: shownFigures(caller, null, date),
      schRes: slotsOf(caller, date),
      subMrk: caller.admin ? coursesOf(caller).map(({ id, name, all }) => ({ id, name, batches: all })) : [],
    };
  },
});
