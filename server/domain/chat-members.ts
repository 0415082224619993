/** The members of the chat's groups, and the teachers who were added to them. */
import { orgTypes, roles } from '../../contract/records.ts';
import type { Refusal } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { classGroupOf, type Group, isBatchDeserted, isOfClass, teachersSql } from './chat.ts';
import { type Named, sessionIdOf, sessionOf } from './classes.ts';
import { today } from './clock.ts';
import { fullNameSql, nameOrNumberSql } from './names.ts';
import { placesOfPupil } from './pupils.ts';
import { refuse } from './refusals.ts';
import { isColleagueSql, isStaffSql } from './roles.ts';

export interface Member {
  account: number;
  person: number;
  phone: string;
  first_name: string | null;
  last_name: string | null;
  role: string;
  photo: string | null;
  /** The academic session that runs today, with its first and last day. */
  session: number | null;
  starts: string | null;
  ends: string | null;
  /** The class and section of a student in the group of a class. Null for staff. */
  class: number | null;
  section: number | null;
}
const isStudentSql = `a.role = '${roles.student}'`;
/** Whether the account `a` belongs to the group of a class. `place` is the student's place there, if there is one. */
const isInClassSql = `(
  a.role = '${roles.administrator}' or a.id in (${teachersSql(':id', ':section')})
  or (${isStudentSql} and place.id is not null))`;
/** The members of a group: staff first, then students, by name. With `account` only this member is returned. */
export const membersOf = (group: Group, account?: string) =>
  store.all<Member>(
    `select a.id account, a.person, p.phone, p.first_name, p.last_name, a.role, a.photo,
       year.id session, year.starts, year.ends, place.class, place.section
     from account a join person p on p.id = a.person
       left join belongs place on place.account = a.id and place.class = :class and place.section is :section
       left join academic_session year on year.id = (select id from running_session where branch = a.branch)
     where a.branch = :branch and a.active = 1 and a.role <> '${roles.hidden}'
       and ${isOfClass(group) ? isInClassSql : isStaffSql('a')} ${account === undefined ? '' : 'and a.id = :account'}
     order by ${isStudentSql}, lower(${fullNameSql}), a.id`,
    {
      branch: group.branch,
      id: group.id,
      class: group.class,
      section: group.section,
      // Without `account`, the statement doesn't use this value.
      account: Number(account ?? 0),
    },
  );
/** `membersOf` would read the whole branch, which is too slow for each message. */
const hasStudents = ({ branch, class: classId, section }: Group) =>
  !!store.one(
    `select 1 from belongs place join account a on a.id = place.account
     where place.class = :class and place.section is :section and a.branch = :branch and a.active = 1 limit 1`,
    { branch, class: classId, section },
  );
/**
 * Refuses attendance, messages and homework in last year's class once all its students have left it: they have other
 * groups now, and nobody would read what is written here. Teachers still open the group, to finish its marks. In a
 * coaching institute the same goes for messages and homework of a batch that is over.
 */
export function refusalIfLeft(caller: Caller, group: Group): Refusal | undefined {
  if (group.type === orgTypes.coaching && isBatchDeserted(group))
    return refuse('This batch has ended. None of its students can read this any more.');
  const session = sessionOf(caller, sessionIdOf(group));
  if (!session || today() <= session.ends || hasStudents(group)) return undefined;
  return refuse(`The session ${session.name} has ended. All students have left this class.`);
}
/**
 * The students of a class or batch by name, without those who were taken out of it. Students who have moved on to next
 * year's class are still listed, because teachers finish last year's marks.
 */
export const studentsOf = ({ branch, class: classId, section }: Group): Named[] =>
  store.all<Named>(
    `select a.id, ${nameOrNumberSql} name
     from enrolment e join account a on a.id = e.account join person p on p.id = a.person
     where e.class = :class and e.section is :section and e.ended = 0
       and a.branch = :branch and a.active = 1 and ${isStudentSql}
     order by lower(${fullNameSql}), a.id`,
    { branch, class: classId, section },
  );
/** Whether the caller belongs to the chat group of a student's class or section, as its teachers do. */
export function teaches(caller: Caller, student: number, classId: number) {
  // A class without sections can have students in several branches. Teachers have only those of their own branch.
  const isOfOwnBranch = store.one(
    `select 1 from account a where a.id = ? and a.branch = ? and a.active = 1 and ${isStudentSql}`,
    student,
    caller.branch,
  );
  return !!isOfOwnBranch && placesOfPupil(student, classId).some(place => classGroupOf(caller, place));
}

interface Colleague extends Named {
  person: number;
  /**
   * The id in `chat_member`. Null for people who are not in the group, and 0 for those who belong to it because the
   * timetable names them as teachers of the batch.
   */
  membership: number | null;
}
/**
 * The staff of a group's branch. Administrators are left out: they belong to every group, so nobody has to add them.
 */
export const colleaguesOf = ({ id, branch, section }: Group) =>
  store.all<Colleague>(
    `select a.id, a.person, ${fullNameSql} name,
       case when exists (select 1 from slot where section = :section and teacher = a.id) then 0 else m.id end membership
     from account a join person p on p.id = a.person
       left join chat_member m on m.account = a.id and m.chat_group = :id
     where a.branch = :branch and a.active = 1 and ${isColleagueSql('a')}
     order by lower(${fullNameSql}), a.id`,
    { id, branch, section },
  );
/** The account that a person of the staff has in the branch of a group. */
export const accountOfColleague = ({ branch }: Group, person: string | undefined) =>
  store.one<{ id: number }>(
    `select a.id from account a where a.person = ? and a.branch = ? and a.active = 1 and ${isColleagueSql('a')}`,
    person,
    branch,
  )?.id;

/**
 * Adds an account to a group and returns the id of the membership. An account that is a member already keeps its id.
 */
export function addMember({ id }: Group, account: number) {
  store.addIfMissing('chat_member', { chat_group: id, account });
  const member = store.one<{ id: number }>(
    'select id from chat_member where chat_group = ? and account = ?',
    id,
    account,
  )!;
  // If this call is repeated, the server can then tell whether the member was removed meanwhile.
  store.noteAdded('chat_member', member.id);
  return member.id;
}
export const membershipOf = (id: string | undefined) =>
  store.one<{ id: number; group: number; account: number }>(
    'select id, chat_group "group", account from chat_member where id = ?',
    id,
  );
export const removeMember = ({ id }: { id: number }) => store.run('delete from chat_member where id = ?', id);

/** The groups of a class in the caller's branch: one for each section. */
export const groupsOfClass = ({ branch }: Caller, { id: classId }: { id: number }) =>
  store.all<Named>(
    `select g.id, c.name || coalesce(' ' || s.name, '') name from chat_group g join class c on c.id = g.class
       left join section s on s.id = g.section where g.branch = ? and g.class = ? order by lower(s.name), g.id`,
    branch,
    classId,
  );
/** The names of the teachers who were added to a group. */
export const teachersOf = (group: number) =>
  store
    .all<{ name: string }>(
      `select ${fullNameSql} name from chat_member m join account a on a.id = m.account join person p on p.id = a.person
       where m.chat_group = ? and a.active = 1 order by lower(${fullNameSql}), a.id`,
      group,
    )
    .map(({ name }) => name);
/** The groups of classes, with the names of their class and section. */
const namedGroupsSql = `(
  select g.id, g.branch, c.academic_session, c.name class, s.name section
  from chat_group g join class c on c.id = g.class left join section s on s.id = g.section)`;
/** Copies the teachers of one academic session to the classes and sections with the same names in another session. */
export const copyTeachers = (fromSession: number, toSession: number) =>
  store.run(
    `insert into chat_member(chat_group, account)
     select copy.id, teacher.id from ${namedGroupsSql} original
       join ${namedGroupsSql} copy
         on copy.branch = original.branch and copy.class = original.class and copy.section is original.section
       join chat_member m on m.chat_group = original.id join account teacher on teacher.id = m.account
     where original.academic_session = ? and copy.academic_session = ? and teacher.active = 1
     on conflict do nothing`,
    fromSession,
    toSession,
  );
