/** The academic sessions of an institute and their classes. The institute's head branch keeps both. */
import { holds } from '../../contract/rights.ts';
import type { Row } from '../../contract/service.ts';
import { standardClasses, standardClassIn, standardClassOf } from '../../contract/services/classes.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { isListedSql } from './enquiries.ts';
import { rename } from './names.ts';

export interface AcademicSession {
  id: number;
  name: string;
  starts: string;
  ends: string;
}
/** Finds a session by its id, if it belongs to the caller's institute. */
export const sessionOf = ({ head }: Caller, id: string | number | null) =>
  store.one<AcademicSession>(
    'select id, name, starts, ends from academic_session where id = ? and branch = ?',
    id,
    head,
  );

/** The last day of the previous session and the first day of the next one, or null where there is none. */
export const neighboursOf = ({ head }: Caller, { starts }: AcademicSession) =>
  store.one<{ previousEnd: string | null; nextStart: string | null }>(
    `select max(ends) filter (where starts < :starts) previousEnd, min(starts) filter (where starts > :starts) nextStart
     from academic_session where branch = :head`,
    { head, starts },
  )!;

export const sessionBefore = ({ head }: Caller, { starts }: AcademicSession) =>
  store.one<AcademicSession>(
    `select id, name, starts, ends from academic_session where branch = ? and starts < ?
     order by starts desc limit 1`,
    head,
    starts,
  );

/**
 * SQL condition: the academic session is shown to these people beside the running one. As long as the office hasn't
 * chosen that (2), a session is shown once it is over.
 */
export const isShownToSql = (group: 'staff' | 'students') =>
  `(shown_to_${group} = 1 or (shown_to_${group} = 2 and ends < today()))`;
/** The same for a colleague. Staff who promote students see all sessions. */
export const isShownToStaffSql = (caller: Caller) => (holds(caller, 'promotion') ? 'true' : isShownToSql('staff'));
/** The sessions that are released to staff, and the running one, newest first. `current` is 1 for the running one. */
export const sessionsOf = (caller: Caller) =>
  store.all<{ id: string; name: string; starts: string; ends: string; current: number | null }>(
    `select cast(id as text) id, name, starts, ends, case when id = :running then 1 end current
     from academic_session where branch = :head and (${isShownToStaffSql(caller)} or id = :running) order by starts desc`,
    { running: caller.academicSession, head: caller.head },
  );
/**
 * The classes of a session with the number of their subjects, and of their chat groups that have no teacher yet. A
 * `Row` has the listed columns: "#" marks a number, and "?" a column that can be null.
 */
export const classesWithCounts = ({ branch, head }: Caller, session: number | null) =>
  store.all<Row<'id name subjects# untaught#'>>(
    `select cast(id as text) id, name, (select count(*) from subject where class = class.id) subjects,
       (select count(*) from chat_group g where g.class = class.id and g.branch = ?
         and not exists (select 1 from chat_member where chat_group = g.id)) untaught
     from class where branch = ? and academic_session is ? order by position, id`,
    branch,
    head,
    session,
  );

export interface Named {
  id: number;
  name: string;
}
export interface Class extends Named {
  academic_session: number | null;
  /** A number of `standardClasses`. Courses have none. */
  level: number | null;
}
export const classOf = ({ head }: Caller, id: string) =>
  store.one<Class>('select id, name, academic_session, level from class where id = ? and branch = ?', id, head);
/** A record that belongs to a class, such as a section or a subject. */
export type ClassPart = Named & { class: number };
export const sectionOf = ({ branch }: Caller, id: string) =>
  store.one<ClassPart>('select id, name, class from section where id = ? and branch = ?', id, branch);
export const subjectOf = ({ head }: Caller, id: string) =>
  store.one<ClassPart>(
    'select s.id, s.name, s.class from subject s join class c on c.id = s.class where s.id = ? and c.branch = ?',
    id,
    head,
  );
export const subjectsOf = ({ id }: Class) =>
  store.all<Row<'id name'>>('select id, name from subject where class = ? order by id', id);

/**
 * The classes of a session. `withEnquiries` adds how many enquiries about each are open at the caller's branch.
 * Enquiries about the class of the same name in another session count too.
 */
export const listClasses = ({ branch, head }: Caller, session: AcademicSession | undefined, withEnquiries: boolean) =>
  store.all<Row<'id name session? enquiries#?'>>(
    `select id, name, academic_session session, case when ? then (
       select count(*) from enquiry e where e.branch = ? and e.open = 1 and ${isListedSql}) end enquiries
     from class c where branch = ? and academic_session is ? order by position, id`,
    Number(withEnquiries),
    branch,
    head,
    session?.id ?? null,
  );
export const sectionsIn = ({ branch }: Caller, { id }: Class) =>
  store.all<Row<'id name'>>(
    'select id, name from section where class = ? and branch = ? order by lower(name), id',
    id,
    branch,
  );

/** Classes are listed in the order of the standard classes. */
const positionOf = (level: number) => standardClasses.findIndex(([standardLevel]) => standardLevel === level);
/** `level` is the number of the class in `standardClasses`. Returns undefined if there is no such standard class. */
export function addClass({ head }: Caller, session: AcademicSession, { name, level }: { name: string; level: number }) {
  const position = positionOf(level);
  if (position < 0) return undefined;
  return store.add('class', { branch: head, academic_session: session.id, name, level, position });
}
/**
 * Gives a class another name. For "Sevnth" the app has proposed the standard class "Less than 1", where it would stay
 * for ever, first in all lists and with worksheets. So it gets the one of its new name, unless the office has chosen
 * another than the proposed one, or the new name stands for none.
 */
export function changeClassName({ id, name: oldName, level }: Class, name: string) {
  rename('class', id, name);
  const newLevel = standardClassIn(name);
  if (newLevel && level === standardClassOf(oldName))
    store.change('class', id, { level: newLevel, position: positionOf(newLevel) });
}
/** Adds a course of a coaching institute at the end of its list. */
export const addCourse = ({ head }: Caller, name: string) =>
  store.insert(
    `insert into class(branch, name, position)
     select ?, ?, coalesce(max(position), 0) + 1 from class where branch = ?`,
    head,
    name,
    head,
  );
export const addSubject = ({ head }: Caller, { id }: Class, name: string) =>
  store.add('subject', { branch: head, class: id, name });
/** The id of the academic session of a record's class, or null when the class has none. */
export const sessionIdOf = ({ class: classId }: { class: number | null }) =>
  store.one<{ session: number }>('select academic_session session from class where id = ?', classId)?.session ?? null;
