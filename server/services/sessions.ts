/** Handlers for academic sessions, and for the promotion of students from one to the next. */
import { noCopy, sessionService } from '../../contract/services/sessions.ts';
import { withChanges } from '../domain/changes.ts';
import { sessionOf } from '../domain/classes.ts';
import { announceSessionChange } from '../domain/moves.ts';
import { haveGoneElsewhere, promote, type Step } from '../domain/next-class.ts';
import { placeName } from '../domain/places.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import {
  addSession,
  changeSession,
  listedSessions,
  refusalOfSession,
  showSession,
  switchSession,
} from '../domain/sessions.ts';
import { serve } from '../remoting.ts';

/**
 * Refuses to promote a section whose students have all been promoted to another class before. Otherwise the office
 * would look for them in the class that it has just chosen.
 */
const refusePromoted = (place: string) =>
  refuse(`${place} has been promoted to another class before. Its students can be moved in their details.`);

serve(sessionService, {
  sessions: caller => ({ sessions: listedSessions(caller) }),

  addSession(caller, { name, starts, ends, copiedId }) {
    const copiesClasses = copiedId !== '' && copiedId !== noCopy;
    const copiedSession = copiesClasses ? sessionOf(caller, copiedId) : undefined;
    if (copiesClasses && !copiedSession) return notAllowed;
    const span = { name, starts, ends };
    const refusal = refusalOfSession(caller, span);
    if (refusal) return refusal;
    const id = addSession(caller, span, copiedSession);
    announceSessionChange(caller);
    return { id };
  },

  changeSession(caller, { session, name, starts, ends, changed }) {
    const span = withChanges(session, { name, starts, ends }, changed);
    const refusal = refusalOfSession(caller, span, session.id);
    if (refusal) return refusal;
    changeSession(caller, session, span);
    announceSessionChange(caller);
    return {};
  },

  switchSession(caller, { session, value, changed }) {
    // All values but "on" and "off" say who sees the session. With them, `changed` is the group for which the person has
    // switched that: "staff" or "students".
    if (value === 'on' || value === 'off') switchSession(session, value === 'on');
    else showSession(session, value, changed);
    announceSessionChange(caller);
    return {};
  },

  promoteStudents(caller, { from, to, target, charges }) {
    if (!from.length || from.length !== to.length) return invalid;
    const steps = from.map((place, index): Step => ({ from: place, to: to[index]! }));
    /** Whether the students go from an earlier session to the target session. */
    const leadsToTarget = ({ from, to }: Step) => {
      const source = sessionOf(caller, from.session);
      return !!source && source.starts < target.starts && to.session === target.id;
    };
    if (!steps.every(leadsToTarget)) return invalid;
    const promotedPlace = steps.find(step => haveGoneElsewhere(caller, step, target))?.from;
    if (promotedPlace) return refusePromoted(placeName(promotedPlace));
    promote(caller, steps, target, charges);
    return {};
  },
});
