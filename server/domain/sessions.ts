/** Academic sessions. They never overlap, and a new one can take over the classes of an older one. */
import { activityCodes } from '../../contract/codes.ts';
import { isDay } from '../../contract/dates.ts';
import { startingOn } from '../../contract/days.ts';
import type { Refusal } from '../../contract/service.ts';
import { longestSession } from '../../contract/services/sessions.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { copyTeachers } from './chat-members.ts';
import { type AcademicSession, isShownToSql } from './classes.ts';
import { dayLength, today } from './clock.ts';
import { copyClassFees } from './fees.ts';
import { duplicate, isNameTaken } from './names.ts';
import { addMissingGroups } from './places.ts';
import { invalid } from './refusals.ts';

const endsTooSoon = { errorCode: activityCodes.endsTooSoon };
const tooLong = { errorCode: activityCodes.sessionTooLong };
const overlaps = { errorCode: activityCodes.sessionsOverlap };
/** The letters that the table stores: a session is open, or waits until somebody switches it on. */
const statusLetters = { open: 'P', waiting: 'W' } as const;
/** Stored until the office chooses who sees a session beside the running one, see `isShownToSql`. */
const notChosen = 2;

export type SessionDetails = Omit<AcademicSession, 'id'>;

/** The reason why a session can't be saved, or undefined. `exceptId` is the session that is being changed. */
export function refusalOfSession(
  { head }: Caller,
  { name, starts, ends }: SessionDetails,
  exceptId = 0,
): Refusal | undefined {
  if (!isDay(starts) || !isDay(ends)) return invalid;
  if (ends <= starts) return endsTooSoon;
  if (Date.parse(ends) - Date.parse(starts) > longestSession * dayLength) return tooLong;
  if (isNameTaken('academic_session', name, { branch: head }, exceptId)) return duplicate;
  const other = store.one(
    'select 1 from academic_session where branch = ? and id <> ? and starts <= ? and ends >= ?',
    head,
    exceptId,
    ends,
    starts,
  );
  return other ? overlaps : undefined;
}

/**
 * While a school has no students yet, the session of today is switched on by itself. Somebody who begins with last
 * year's session, or mistypes a year, would otherwise set up the classes in a session that is over.
 */
const switchOnBeforeFirstStudent = ({ head }: Caller) =>
  store.run(
    `update academic_session set status = '${statusLetters.open}' where branch = :head and :today between starts and ends
       and not exists (
         select 1 from enrolment e join academic_session year on year.id = e.academic_session where year.branch = :head)`,
    { head, today: today() },
  );

/**
 * Adds a session, with the classes of `source` if that is given. A new session waits until somebody switches it on,
 * except the first one of an institute, since nobody could work without a session. `showSession` later releases it to
 * staff and students.
 */
export const addSession = (caller: Caller, { name, starts, ends }: SessionDetails, source?: AcademicSession) =>
  store.transaction(() => {
    const { head, organisation } = caller;
    const isFirst = !store.one('select 1 from academic_session where branch = ?', head);
    const id = store.add('academic_session', {
      branch: head,
      name,
      starts,
      ends,
      status: isFirst ? statusLetters.open : statusLetters.waiting,
      shown_to_staff: notChosen,
      shown_to_students: notChosen,
    });
    switchOnBeforeFirstStudent(caller);
    if (source) {
      copyClasses(source.id, id);
      addMissingGroups(organisation);
      copyTeachers(source.id, id);
    }
    return id;
  });

function copyClasses(from: number, to: number) {
  const originals = store.all<{ id: number }>('select id from class where academic_session = ? order by id', from);
  for (const { id: original } of originals) {
    const copy = store.insert(
      `insert into class(branch, academic_session, name, name_in_file, level, position)
       select branch, ?, name, name_in_file, level, position from class where id = ?`,
      to,
      original,
    );
    copyClassFees(original, copy);
    store.run(
      'insert into section(class, branch, name) select ?, branch, name from section where class = ? order by id',
      copy,
      original,
    );
    store.run(
      `insert into subject(class, branch, name, graded)
       select ?, branch, name, graded from subject where class = ? order by id`,
      copy,
      original,
    );
    // Without its learning subjects, a class would find empty pages on the first day of the year.
    store.run(
      `insert into subject_class(learning_subject, class)
       select learning_subject, ? from subject_class where class = ? order by id`,
      copy,
      original,
    );
    // Each new subject gets the learning subjects of the old subject with the same name.
    store.run(
      `insert into subject_taught(subject, learning_subject)
       select copied.id, taught.learning_subject from subject copied
         join subject original on original.name = copied.name and original.class = ?
         join subject_taught taught on taught.subject = original.id
       where copied.class = ?`,
      original,
      copy,
    );
  }
}

/**
 * Attendance is stored as one letter a day from the session's first day on, so the letters shift when that day changes.
 */
export const changeSession = (
  caller: Caller,
  { id, starts: oldStart }: AcademicSession,
  { name, starts, ends }: SessionDetails,
) =>
  store.transaction(() => {
    store.change('academic_session', id, { name, starts, ends });
    switchOnBeforeFirstStudent(caller);
    if (starts === oldStart) return;
    const attendance = store.all<{ account: number; days: string }>(
      'select account, days from attendance where academic_session = ?',
      id,
    );
    for (const { account, days } of attendance) {
      store.change('attendance', { account, academic_session: id }, { days: startingOn(starts, days, oldStart) });
    }
  });

/** Who sees a session. */
type Shown = 'all' | 'staff' | 'students' | 'nobody';
/** All sessions for the screen on which they are managed, newest first. */
export const listedSessions = ({ head }: Caller) =>
  store.all<{ id: number; name: string; starts: string; ends: string; active: number; shown: Shown }>(
    `select id, name, starts, ends, case status when '${statusLetters.open}' then 1 else 0 end active,
       case when ${isShownToSql('staff')} and ${isShownToSql('students')} then 'all'
         when ${isShownToSql('staff')} then 'staff' when ${isShownToSql('students')} then 'students'
         else 'nobody' end shown
     from academic_session where branch = ? order by starts desc`,
    head,
  );
export const switchSession = ({ id }: AcademicSession, isOpen: boolean) =>
  store.change('academic_session', id, { status: isOpen ? statusLetters.open : statusLetters.waiting });
/**
 * Changes who sees a session. If `changed` is "staff" or "students", nothing changes for the other group. Older pages
 * leave it empty, and then both groups change.
 */
export function showSession({ id }: AcademicSession, shown: Shown, changed: string) {
  const staff = Number(shown === 'all' || shown === 'staff');
  const students = Number(shown === 'all' || shown === 'students');
  if (changed !== 'students') store.change('academic_session', id, { shown_to_staff: staff });
  if (changed !== 'staff') store.change('academic_session', id, { shown_to_students: students });
}
