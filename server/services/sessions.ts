/** Academic sessions, from the first to the next. */
import { sessionService } from '../../contract/services/sessions.ts';
import { withChanges } from '../domain/changes.ts';
import { sessionOf } from '../domain/classes.ts';
import { noLastDay } from '../domain/clock.ts';
import { sessionsChanged } from '../domain/moves.ts';
import { haveGoneElsewhere, promote, type Step } from '../domain/next-class.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { addSession, changeSession, listedSessions, refusalOf, setActive, showSession } from '../domain/sessions.ts';
import { serve } from '../remoting.ts';

/** Another choice moves nobody any more: who says that it did leaves the students where they are not looked for. */
const promoted = (place: string) =>
  refuse(`${place} has been promoted to another class before. Its students can be moved in their details.`);

serve(sessionService, {
  sessions: caller => ({ sessions: listedSessions(caller) }),

  addSession(caller, { name, starts, ends, copy }) {
    const source = ['', 'NA'].includes(copy) ? undefined : sessionOf(caller, copy);
    if (!source && copy && copy !== 'NA') return notAllowed;
    const span = { name, starts, ends };
    const refusal = refusalOf(caller, span);
    if (refusal) return refusal;
    const id = addSession(caller, span, source);
    sessionsChanged(caller);
    return { id };
  },

  changeSession(caller, { id: session, name, starts, ends, changed }) {
    const span = withChanges(session, { name, starts, ends }, changed);
    const refusal = refusalOf(caller, span, session.id);
    if (refusal) return refusal;
    changeSession(session, span);
    sessionsChanged(caller);
    return {};
  },

  switchSession(caller, { id: session, value, changed }) {
    if (value === 'open' || value === 'closed') setActive(session, value === 'open');
    else showSession(session, value, changed);
    sessionsChanged(caller);
    return {};
  },

  promoteStudents(caller, { from, to, target, charges }) {
    const steps = from.flatMap((place, at) => (to[at] ? [{ from: place, to: to[at] }] : []));
    const isRight = ({ from, to }: Step) =>
      to.session === target.id && (sessionOf(caller, from.session)?.starts ?? noLastDay) < target.starts;
    if (from.length !== to.length || !steps.length || !steps.every(isRight)) return invalid;
    const gone = steps.find(step => haveGoneElsewhere(caller, step, target))?.from;
    if (gone) return promoted([gone.className, gone.name].filter(Boolean).join(' - '));
    promote(caller, steps, target, charges);
    return {};
  },
});
