/** The home of an institute, with what its account may see. */
import { coachingHome, schoolHome } from '../../contract/services/office.ts';
import type { Caller } from '../domain/accounts.ts';
import { today } from '../domain/clock.ts';
import { balanceOf, isHeld, optionalCharges, rupees } from '../domain/money.ts';
import { classesOf, countersOf, sessionsOf, slotsOf, weekdayOf } from '../domain/office.ts';
import { opaque } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

const isDay = (text: string) => /^\d{4}-\d\d-\d\d$/.test(text) && !Number.isNaN(Date.parse(text));
const rightsOf = ({ admin, student, access }: Caller) => (admin || student ? null : access || 'NA');
const shownCounters = (caller: Caller, session: number | null, day: string) =>
  caller.student ? [] : [countersOf(caller, session, day)];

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
      subMrk: classesOf(caller.branch),
      schRes: [],
    };
    if (caller.student) {
      const balance = balanceOf(caller.account);
      return {
        ...reply,
        sa: isHeld(caller.account, balance) ? 'N' : 'Y',
        bal: rupees(balance),
        xbal: opaque('sum', balance),
        schRes: optionalCharges(caller.account).map(({ id, name, about, amount }) => ({
          name,
          about,
          amount: rupees(amount),
          item: opaque('charge', id),
          sum: opaque('sum', amount),
        })),
      };
    }
    const sessions = sessionsOf(caller.branch);
    const chosen = sessions.find(({ id }) => id === session.split('@@')[0]);
    return {
      ...reply,
      maxList: shownCounters(caller, chosen ? Number(chosen.id) : caller.session, isDay(day) ? day : today()),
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
      maxList: shownCounters(caller, caller.session, date),
      schRes: slotsOf(caller, date),
    };
  },
});
