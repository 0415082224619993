/** The academic sessions of an institute and the classes that each has. They belong to its head branch. */
import type { Row } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';

export interface AcademicSession {
  id: number;
  name: string;
  starts: string;
  ends: string;
}
/** A session of the caller's institute. */
export const sessionOf = ({ head }: Caller, id: string | number | null) =>
  store.one<AcademicSession>(
    'select id, name, starts, ends from academic_session where id = ? and branch = ?',
    id,
    head,
  );

/** Newest first, staff only those that are shown to them; "1" marks the one that runs today. */
export const sessionsOf = ({ head, session, admin }: Caller) =>
  store.all<Row<'id name starts ends current?'>>(
    `select cast(id as text) id, name, starts, ends, case when id = ? then '1' end current
     from academic_session where branch = ? and (? or shown_to_staff = 1 or id = ?) order by starts desc`,
    ...[session, head, Number(admin), session],
  );
export const classesOf = ({ head }: Caller, session: number | null) =>
  store.all<Row<'id name'>>(
    `select cast(id as text) id, name from class where branch = ? and academic_session is ? order by position, id`,
    head,
    session,
  );

export interface Named {
  id: number;
  name: string;
}
export type Class = Named & { academic_session: number | null };
export const classOf = ({ head }: Caller, id: string) =>
  store.one<Class>('select id, name, academic_session from class where id = ? and branch = ?', id, head);
export type Part = Named & { class: number };
export const sectionOf = ({ branch }: Caller, id: string) =>
  store.one<Part>('select id, name, class from section where id = ? and branch = ?', id, branch);
export const subjectOf = ({ head }: Caller, id: string) =>
  store.one<Part>(
    'select s.id, s.name, s.class from subject s join class c on c.id = s.class where s.id = ? and c.branch = ?',
    id,
    head,
  );
export const subjectsOf = ({ id }: Class) =>
  store.all<Row<'id name'>>('select id, name from subject where class = ? order by id', id);
