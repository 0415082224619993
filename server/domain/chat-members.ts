/** The members of the chat's groups, and the teachers who were added to them. */
import { roles } from '../../contract/records.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { classGroupOf, type Group, isOfClass, teachersSql } from './chat.ts';
import type { Named } from './classes.ts';
import { fullName, fullNameSql } from './names.ts';
import { placesOfPupil } from './pupils.ts';
import { isColleagueSql, isStaffSql, isStudent } from './roles.ts';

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
/**
 * The enrolments of all years, except those of students who were taken out of a batch. Marks are still entered for
 * students who have moved on to next year's class.
 */
const enrolmentsOfAllYearsSql = '(select * from enrolment where ended = 0)';
const isStudentSql = `a.role = '${roles.student}'`;
const isEnrolledSql = `(${isStudentSql} and e.id is not null)`;
/** Whether the account `a` belongs to a group. `e` is its enrolment in the group's class, if it has one. */
const isInGroupSql = (group: Group) =>
  isOfClass(group)
    ? `(a.role = '${roles.administrator}' or a.id in (${teachersSql(':id', ':section')}) or ${isEnrolledSql})`
    : isStaffSql('a');
/** `enrolmentsSql` is the table of enrolments that count. With `account` only this member is read. */
const readMembers = (group: Group, enrolmentsSql: string, account?: string) =>
  store.all<Member>(
    `select a.id account, a.person, p.phone, p.first_name, p.last_name, a.role, a.photo,
       year.id session, year.starts, year.ends, e.class, e.section
     from account a join person p on p.id = a.person
       left join ${enrolmentsSql} e on e.account = a.id and e.class = :class and e.section is :section
       left join academic_session year on year.id = (select id from running_session where branch = a.branch)
     where a.branch = :branch and a.active = 1 and a.role <> '${roles.hidden}' and ${isInGroupSql(group)}
       ${account === undefined ? '' : 'and a.id = :account'}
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
/** The members of a group: staff first, then students, by name. With `account` only this member is returned. */
export const membersOf = (group: Group, account?: string) => readMembers(group, 'belongs', account);
/** The students of a class by name, also those who have moved on to next year's class. */
export const studentsOf = (group: Group): Named[] =>
  readMembers(group, enrolmentsOfAllYearsSql)
    .filter(isStudent)
    .map(({ account, first_name, last_name, phone }) => ({
      id: account,
      name: fullName(first_name, last_name) || phone,
    }));
/** Whether the caller belongs to the chat group of a student's class or section, as its teachers do. */
export const teaches = (caller: Caller, student: number, classId: number) =>
  placesOfPupil(student, classId).some(place => {
    // Undefined if the caller doesn't belong to the group.
    const callersGroup = classGroupOf(caller, place);
    // A class without sections can have students in several branches, and a group in each. So the student may belong to
    // the group of another branch.
    return !!callersGroup && readMembers(callersGroup, enrolmentsOfAllYearsSql, String(student)).length > 0;
  });

interface Colleague {
  person: number;
  first_name: string | null;
  last_name: string | null;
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
    `select a.person, p.first_name, p.last_name,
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
/** Copies the teachers of one academic session to the classes and sections with the same names in another session. */
export const copyTeachers = (fromSession: number, toSession: number) =>
  store.run(
    `insert into chat_member(chat_group, account)
     select new_group.id, m.account from class c join chat_group g on g.class = c.id
       left join section s on s.id = g.section
       join chat_member m on m.chat_group = g.id join account a on a.id = m.account and a.active = 1
       join class new_class on new_class.academic_session = ? and new_class.name = c.name
       left join section new_section
         on new_section.class = new_class.id and new_section.branch = g.branch and new_section.name = s.name
       join chat_group new_group on new_group.class = new_class.id and new_group.section is new_section.id
         and new_group.branch = g.branch
     where c.academic_session = ? on conflict do nothing`,
    toSession,
    fromSession,
  );
