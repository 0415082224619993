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

/** Newest first; "1" marks the one that runs today. */
export const sessionsOf = ({ head, session }: Caller) =>
  store.all<Row<'id name starts ends current?'>>(
    `select cast(id as text) id, name, starts, ends, iif(id = ?, '1', null) current
     from academic_session where branch = ? order by starts desc`,
    session,
    head,
  );
export const classesOf = ({ head }: Caller, session: number | null) =>
  store.all<Row<'id name'>>(
    `select cast(id as text) id, name from class where branch = ? and academic_session is ? order by position, id`,
    head,
    session,
  );
