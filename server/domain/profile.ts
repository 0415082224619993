/** The search for people of a branch, and what the profile of a student shows. */
import { normalName } from '../../contract/names.ts';
import { roles } from '../../contract/records.ts';
import { searchLimit } from '../../contract/services/people.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { AcademicSession } from './classes.ts';
import { now } from './clock.ts';
import { fullNameSql, nameOrNumberSql } from './names.ts';
import { type Member, registrationSql } from './people.ts';
import { leftBehindSql } from './places.ts';

/** A student or a member of staff, as a search and the list of a student's relatives show them. */
export interface BranchPerson {
  id: number;
  name: string;
  role: string;
  phone: string;
  /** The second phone number. */
  other: string | null;
  section: number | null;
  class: number | null;
  sectionName: string | null;
  className: string | null;
}
/**
 * SQL for the places of students in the academic session `:session`, or in a class of an earlier session where they
 * still wait to be promoted. A coaching institute has no sessions.
 */
const studentPlacesSql = `
  select account, class, section, academic_session session from enrolment
  where academic_session is :session and ended = 0 union all ${leftBehindSql}`;
/** SQL for the name of a student's class: "7", or "7 (2025-26)" for a class of an earlier session. */
const classNameSql = `c.name || coalesce((
  select ' (' || name || ')' from academic_session where id = place.session and id <> :session), '')`;
/** SQL for the staff of a branch, and for its students who have a place. */
const branchPeopleSql = `
  select a.id, ${nameOrNumberSql} name, a.role, p.phone, d.other, place.class, place.section,
    ${classNameSql} className, s.name sectionName
  from account a join person p on p.id = a.person left join details d on d.account = a.id
    left join (${studentPlacesSql}) place on place.account = a.id
    left join class c on c.id = place.class left join section s on s.id = place.section
  where a.branch = :branch and a.active = 1 and a.role <> '${roles.hidden}'
    and (a.role <> '${roles.student}' or place.account is not null)`;

/** People whose name contains the text. Names that begin with it come first, then those with a later word that does. */
export const searchPeople = ({ branch }: Caller, text: string, session: AcademicSession | undefined) =>
  store.all<BranchPerson>(
    `select * from (${branchPeopleSql}) people where lower(name) like lower(:contains) escape '\\'
     order by lower(name) like lower(:begins) escape '\\' desc, lower(name) like lower(:wordBegins) escape '\\' desc,
       lower(name), id
     limit ${searchLimit}`,
    { branch, session: session?.id ?? null, ...searchPatterns(text) },
  );
/** Whether a letter has a capital form that `lower` in the database leaves as it is, because it knows only A to Z. */
const hasUnknownCapital = (letter: string) => letter > 'z' && letter.toLowerCase() !== letter.toUpperCase();
/**
 * The patterns for `like`. "%" and "_" have a meaning there, so those in the text are escaped. No name has 100 letters,
 * and SQLite fails with very long patterns, so the rest of a longer text is left out.
 */
function searchPatterns(text: string) {
  const escaped = normalName(text)
    .slice(0, 100)
    .replace(/[\\%_]/g, '\\$&');
  // "_" fits any letter. Some phones type "D’Souza" and others "D'Souza", and "é" has to find "Élodie".
  const pattern = escaped
    .replace(/['’]/g, '_')
    .replace(/\p{L}/gu, letter => (hasUnknownCapital(letter) ? '_' : letter));
  return { contains: `%${pattern}%`, begins: `${pattern}%`, wordBegins: `% ${pattern}%` };
}

/** The other students with the same mobile number, who are mostly brothers and sisters. */
export const siblingsOf = ({ branch }: Caller, { id, person }: Member, session: AcademicSession | undefined) =>
  store.all<BranchPerson>(
    `select * from (${branchPeopleSql}) people where role = '${roles.student}' and id <> :id
       and phone = (select phone from person where id = :person) order by lower(name)`,
    { branch, id, person, session: session?.id ?? null },
  );

export interface Profile {
  name: string;
  phone: string;
  /** The second phone number. */
  other: string | null;
  mail: string | null;
  photo: string | null;
  gender: string | null;
  birth: string | null;
  mother: string | null;
  father: string | null;
  address: string | null;
  bloodGroup: string | null;
  postcode: string | null;
  /** The admission id of a student, or the account's id of a colleague. */
  registration: string | null;
}
export const profileOf = ({ id }: { id: number }) =>
  store.one<Profile>(
    `select ${fullNameSql} name, p.phone, d.other, d.mail, a.photo,
       d.gender, d.birth, d.mother, d.father, d.address, d.blood bloodGroup, d.postcode, ${registrationSql} registration
     from account a join person p on p.id = a.person left join details d on d.account = a.id where a.id = ?`,
    id,
  )!;

/** The caller's class and section, such as "7 - B". Null for staff. */
export const classNameOf = ({ class: classId, section }: Caller) =>
  store.one<{ name: string }>(
    `select c.name || coalesce(' - ' || s.name, '') name from class c left join section s on s.id = ? where c.id = ?`,
    section,
    classId,
  )?.name ?? null;

/**
 * The attendance of a student in an academic session, with the session's first day. Students who still wait in a class
 * of an earlier session to be promoted have that session's attendance here, as on their own home.
 */
export const attendanceOf = ({ id }: Member, session: AcademicSession | undefined) =>
  store.one<{ days: string; starts: string }>(
    `select coalesce(attendance.days, '') days, year.starts
     from enrolment e join academic_session year on year.id = e.academic_session
       left join attendance on attendance.account = e.account and attendance.academic_session = year.id
     where e.account = ? and year.starts <= ? order by year.starts desc limit 1`,
    id,
    session?.starts,
  );
/**
 * Whether a student has gone on from `session` to a later one that runs now. Fees are then received in the later one.
 */
export const hasGoneOn = ({ id }: Member, session: AcademicSession | undefined, running: AcademicSession | undefined) =>
  Boolean(
    store.one(
      `select 1 from enrolment e join academic_session year on year.id = e.academic_session
       where e.account = ? and year.starts > ? and year.starts <= ?`,
      id,
      session?.starts,
      running?.starts,
    ),
  );

export interface Remark {
  author: string;
  text: string;
  time: number;
}
export const remarksOn = ({ id }: Member) =>
  store.all<Remark>(
    `select r.text, r.time, ${fullNameSql} author
     from remark r join account a on a.id = r.author join person p on p.id = a.person
     where r.student = ? order by r.id desc`,
    id,
  );
export const addRemark = ({ account }: Caller, { id }: Member, text: string) =>
  store.add('remark', { student: id, author: account, text, time: now() });
