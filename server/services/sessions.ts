/** Academic sessions, from the first to the next. */

import type { Row } from '../../contract/service.ts';
import { sessionService } from '../../contract/services/sessions.ts';
import { withChanges } from '../domain/changes.ts';
import { sessionOf } from '../domain/classes.ts';
import { sessionsChanged } from '../domain/moves.ts';
import { readName } from '../domain/names.ts';
import { haveGoneElsewhere, promote, type Step } from '../domain/next-class.ts';
import { refuse } from '../domain/refusals.ts';
import { addSession, changeSession, refusalOf } from '../domain/sessions.ts';
import { invalid, notAllowed, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

/** Another choice moves nobody any more: who says that it did leaves the students where they are not looked for. */
const promoted = (place: string) =>
  refuse(`${place} has been promoted to another class before. Its students can be moved in their details.`);

serve(sessionService, {
  sessions: ({ head }) => ({
    sessions: store.all<Row<'id name starts ends status shown'>>(
      `select id, name, starts, ends, status,
         case shown_to_staff when 1 then 'Y' else 'N' end || case shown_to_students when 1 then 'Y' else 'N' end shown
       from academic_session where branch = ? order by starts desc`,
      head,
    ),
  }),

  addSession(caller, { name: typed, starts, ends, copy }) {
    const name = readName(typed);
    if (!name) return invalid;
    const source = ['', 'NA'].includes(copy) ? undefined : sessionOf(caller, copy);
    if (!source && copy && copy !== 'NA') return notAllowed;
    const span = { name, starts, ends };
    const refusal = refusalOf(caller, span);
    if (refusal) return refusal;
    const id = addSession(caller, span, source);
    sessionsChanged(caller);
    return { id: id };
  },

  changeSession(caller, { id: session, name: typed, starts, ends, changed }) {
    const name = readName(typed);
    if (!name) return invalid;
    const span = withChanges(session, { name, starts, ends }, changed);
    const refusal = refusalOf(caller, span, session.id);
    if (refusal) return refusal;
    changeSession(session, span);
    sessionsChanged(caller);
    return {};
  },

  switchSession(caller, { id: session, value, what, changed }) {
    if (what === '1' && /^[PW]$/.test(value))
      store.run('update academic_session set status = ? where id = ?', value, session.id);
    else if (what === '2' && /^[YN]{2}$/.test(value))
      store.run(
        `update academic_session set shown_to_staff = case @changed when 'students' then shown_to_staff else @staff end,
           shown_to_students = case @changed when 'staff' then shown_to_students else @students end where id = @id`,
        { changed, staff: Number(value[0] === 'Y'), students: Number(value[1] === 'Y'), id: session.id },
      );
    else return invalid;
    sessionsChanged(caller);
    return {};
  },

  promoteStudents(caller, { from, to, target, charges }) {
    const steps = from.flatMap((place, at) => (to[at] ? [{ from: place, to: to[at] }] : []));
    const isRight = ({ from, to }: Step) =>
      to.session === target.id && (sessionOf(caller, from.session)?.starts ?? '9') < target.starts;
    if (from.length !== to.length || !steps.length || !steps.every(isRight)) return invalid;
    const gone = steps.find(step => haveGoneElsewhere(caller, step, target))?.from;
    if (gone) return promoted([gone.className, gone.name].filter(Boolean).join(' - '));
    promote(caller, steps, target, charges === 'Y');
    return {};
  },
});
