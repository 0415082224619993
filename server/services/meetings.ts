/**
 * Handlers for the meetings with parents. Teachers rate the students in four areas. One round of ratings is a cycle.
 */
import { meetingService } from '../../contract/services/meetings.ts';
import type { Named } from '../domain/classes.ts';
import {
  addCycle,
  areasOf,
  chooseAreas,
  chosenAreas,
  cyclesIn,
  isAnotherCycleOpen,
  isPublished,
  switchCycle,
} from '../domain/meetings.ts';
import { duplicate, isNameTaken, removeUnused, rename } from '../domain/names.ts';
import { addReportsToFeeds, replaceReportsInFeeds } from '../domain/ratings.ts';
import { noSession, refuse } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

const notFourAreas = refuse('4 areas must be selected');
const anotherIsOpen = refuse('Only 1 cycle is allowed');

const idsOf = (areas: readonly Named[]) => areas.map(({ id }) => id).join();

serve(meetingService, {
  areas: (caller, { session }) => ({
    areas: areasOf(caller),
    // A list with one row, whose column has all ids.
    chosen: session ? [{ chosen: idsOf(chosenAreas(session.id)) }] : [],
  }),
  chooseAreas(caller, { session, ids }) {
    if (!session) return noSession;
    return chooseAreas(caller, session.id, ids) ? {} : notFourAreas;
  },

  cycles: (caller, { session }) => ({ cycles: cyclesIn(caller, session) }),
  addCycle(caller, { name, session }) {
    if (!session) return noSession;
    if (isNameTaken('cycle', name, { branch: caller.branch, academic_session: session.id })) return duplicate;
    return { id: addCycle(caller, session, name) };
  },
  renameCycle({ branch }, { name, cycle: { id, academic_session } }) {
    if (isNameTaken('cycle', name, { branch, academic_session }, id)) return duplicate;
    rename('cycle', id, name);
    return {};
  },
  deleteCycle: (_, { cycle }) => removeUnused('cycle', cycle.id),

  switchCycle(caller, { value, cycle, field }) {
    // A cycle has the switches "open" and "published", and `field` names one of them. `value` is the same word to turn
    // the switch on, and "closed" or "withdrawn" to turn it off.
    const isOn = value === field;
    if (isOn && field === 'open' && isAnotherCycleOpen(caller, cycle)) return anotherIsOpen;
    const changesPublished = field === 'published' && isOn !== isPublished(cycle);
    switchCycle(cycle, field, isOn);
    if (changesPublished && isOn) addReportsToFeeds(caller, cycle);
    if (changesPublished && !isOn) replaceReportsInFeeds(caller, cycle);
    return { record: cycle.id };
  },
});
