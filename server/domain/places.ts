/**
 * A place is where students are listed: a section, a class without sections, or a batch of a coaching institute. Its id
 * is that of the section or batch, such as "12", or "c" with the id of the class, such as "c7".
 */
import { type OrgType, orgTypes, roles } from '../../contract/records.ts';
import { type Audience, topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { AcademicSession } from './classes.ts';
import { noLastDay } from './clock.ts';
import { isStaffSql } from './roles.ts';

/**
 * The courses and batches of a coaching student, who gets the news of all of them. The `class` and `section` of a
 * caller are only the newest ones.
 */
export const batchGroupsOf = (account: number): Audience[] =>
  store
    .all<{ class: number; section: number }>(
      'select class, section from belongs where account = ? and academic_session is null',
      account,
    )
    .flatMap(({ class: classId, section }) => [{ class: classId }, { section }]);

/**
 * SQL for the id of the enrolment that says where a student is today. Of several batches it is the one that was joined
 * last. `account` is the SQL for the account's id.
 */
export function newestEnrolmentSql(account: string) {
  const newestFirst = "coalesce(newest.since, '') desc, newest.id desc";
  const today = `select newest.id from belongs b join enrolment newest on newest.id = b.id
    where b.account = ${account} order by ${newestFirst} limit 1`;
  // For students who are nowhere today, such as those who have left all batches.
  const atAnyTime = `select newest.id from enrolment newest
    where newest.account = ${account} order by newest.ended, ${newestFirst} limit 1`;
  return `coalesce((${today}), (${atAnyTime}))`;
}

/** SQL for the id of the last enrolment that the student `a` had before :session. */
const enrolmentBeforeSql = `(
  select earlier.id from enrolment earlier join academic_session year on year.id = earlier.academic_session
  where earlier.account = a.id and earlier.ended = 0
    and year.starts < (select starts from academic_session where id = :session)
  order by year.starts desc limit 1)`;
const isRunningSql = ':session = (select id from running_session where branch = :branch)';
const isInSessionSql = 'exists (select 1 from enrolment where academic_session = :session and account = a.id)';
/**
 * SQL for the students of :branch who wait to be promoted to :session, with their place in an earlier one. There are none
 * unless :session is the academic session that runs.
 */
export const leftBehindSql = `
  select e.account, e.class, e.section, e.academic_session session
  from account a join enrolment e on e.id = ${enrolmentBeforeSql}
  where a.branch = :branch and a.role = '${roles.student}' and a.active = 1 and ${isRunningSql} and not ${isInSessionSql}`;
/**
 * SQL condition: the student of the enrolment `e` has not gone on to a later class by a certain session. So the list of
 * a class of an earlier year has only the students who still wait in it to be promoted. `session` is the SQL for the
 * id.
 */
export const notPromotedBySql = (session: string) => `not exists (
  select 1 from enrolment later join academic_session year on year.id = later.academic_session
  where later.account = e.account
    and year.starts > (select starts from academic_session where id = e.academic_session)
    and year.starts <= (select starts from academic_session where id = ${session}))`;
/** The batch that a coaching student has joined last, or null in a school. */
export const newestBatchOf = (account: number) =>
  store.one<{ section: number }>(
    `select section from enrolment
     where id = ${newestEnrolmentSql('cast(:account as integer)')} and academic_session is null`,
    { account },
  )?.section ?? null;

/**
 * The groups that get news for the students of a class in one branch: its sections, and each student who is in none.
 * The class itself can't be such a group, since other branches have students in it too.
 */
export const classGroupsOf = (branch: number, classId: number): Audience[] => [
  ...store.all<{ section: number }>('select id section from section where class = ? and branch = ?', classId, branch),
  ...store.all<{ account: number }>(
    `select e.account from belongs e join account a on a.id = e.account
     where e.class = ? and e.section is null and a.active = 1 and a.branch = ?`,
    classId,
    branch,
  ),
];

/**
 * The personal topics of the students of a class or section, or none for any other topic. A phone listens to the class
 * that it knew when the app started. After a move it would miss news of the new class, so all news of a class also goes
 * to each student.
 */
export function topicsOfStudents(topic: string): string[] {
  // "SC12S" has an "S" for a school, a "C" for a class, its id, and an "S" for the students. In "CS34S" the "C" is for
  // a coaching institute and the "S" for a section or batch.
  const [, type, kind, id] = /^([CS])([CS])(\d+)S$/.exec(topic) ?? [];
  if (!type) return [];
  return accountsIn(kind === 'C' ? { class: Number(id) } : { section: Number(id) }).map(account =>
    topicOf(type as OrgType, { account }),
  );
}

/** Whether the account `a` is or was in a batch. These enrolments have no academic session. */
const hasHadBatchSql = 'exists (select 1 from enrolment e where e.account = a.id and e.academic_session is null)';
/** Whether the account `a` is in a batch whose students may still sign in: `until` is the last day on which they may. */
const hasBatchSql = `exists (select 1 from enrolment e left join batch on batch.section = e.section
    where e.account = a.id and e.ended = 0 and coalesce(batch.until, '${noLastDay}') >= today())`;
/**
 * Whether news for everybody or for all students also go to the account `a`. They do to staff and to students of schools,
 * who never have a batch, and to coaching students who still have one. Whoever has left all batches can sign in to pay,
 * but gets only personal news.
 */
export const isStillHereSql = `(not ${hasHadBatchSql} or ${hasBatchSql})`;
export const hasLeftAllBatches = (account: number) =>
  !!store.one(`select 1 from account a where a.id = ? and not ${isStillHereSql}`, account);

const conditionSql = { everybody: 'true', staff: isStaffSql('a'), students: `a.role = '${roles.student}'` };
/** The accounts of an audience. */
export function accountsIn(audience: Audience): number[] {
  if ('account' in audience) return [audience.account];
  const read = (sql: string, id: number) => store.all<{ account: number }>(sql, id).map(({ account }) => account);
  if ('section' in audience) return read('select account from belongs where section = ?', audience.section);
  if ('class' in audience) return read('select account from belongs where class = ?', audience.class);
  const accountsSql = `
    select a.id account from account a join branch b on b.id = a.branch
    where ${conditionSql[audience.who]} and ${isStillHereSql}`;
  if ('branch' in audience) return read(`${accountsSql} and b.id = ?`, audience.branch);
  return read(`${accountsSql} and b.organisation = ?`, audience.organisation);
}

export interface Place {
  id: string;
  section: number | null;
  class: number;
  /** The id of the academic session, or null in a coaching institute. */
  session: number | null;
  /** The name of the section or batch. */
  name: string | null;
  className: string;
}

/** "7 - B", or "7" where the class has no sections. */
export const placeName = ({ className, name }: Pick<Place, 'className' | 'name'>, joiner = ' - ') =>
  [className, name].filter(Boolean).join(joiner);

/** SQL conditions: whether the class `c` has sections in :branch, and students there who are in none of them. */
const hasSectionsSql = 'exists (select 1 from section where class = c.id and branch = :branch)';
const hasStudentsWithoutSectionSql = `exists (
  select 1 from enrolment e join account a on a.id = e.account
  where e.class = c.id and e.section is null and a.branch = :branch)`;
/** SQL for all places of :branch: every section, and the classes whose students are not all in sections. */
const placesSql = `
  select coalesce(cast(s.id as text), 'c' || c.id) id, s.id section, c.id class, c.academic_session session,
    s.name, c.name className, c.position
  from (
    select id class, null section from class where branch = :head
    union all select class, id from section where branch = :branch) p
    join class c on c.id = p.class left join section s on s.id = p.section
  where c.branch = :head
    and (p.section is not null or not ${hasSectionsSql} or ${hasStudentsWithoutSectionSql})`;

/**
 * Finds a place by its id. "c7" is class 7 without sections. When a colleague adds its first section, that section takes
 * over all of the class. A form that is open for the class is then saved for this section, and nobody types it again.
 */
export const placeOf = ({ branch, head }: Pick<Caller, 'branch' | 'head'>, id: string) =>
  store.one<Place>(
    `select * from (${placesSql}) p where id = :id or 'c' || class = :id and (
       select count(*) from section where class = p.class and branch = :branch) = 1
     order by case when id = :id then 0 else 1 end limit 1`,
    { branch, head, id },
  );

/** The places of an academic session in their order, with the number of their students. */
export const placesOf = ({ branch, head, type }: Caller, session: AcademicSession | undefined) =>
  store.all<Place & { students: number }>(
    `select p.*, (
       select count(*) from enrolment e join account a on a.id = e.account
       where e.class = p.class and e.section is p.section and e.ended = 0
         and a.active = 1 and a.branch = :branch) students
     from (${placesSql}) p where p.session is :session order by p.position, p.class, lower(p.name)`,
    { branch, head, session: type === orgTypes.school ? (session?.id ?? null) : null },
  );

/**
 * Places of earlier years in which students wait to be promoted. There are none unless `session` is the running one.
 */
export const waitingPlacesOf = ({ branch }: Caller, session: AcademicSession | undefined) =>
  store.all<Place & { students: number }>(
    `select coalesce(cast(s.id as text), 'c' || c.id) id, s.id section, c.id class, year.id session, s.name,
       c.name || ' (' || year.name || ')' className, waiting.students
     from (select class, section, count(*) students from (${leftBehindSql}) l group by class, section) waiting
       join class c on c.id = waiting.class join academic_session year on year.id = c.academic_session
       left join section s on s.id = waiting.section order by year.starts desc, c.position, c.id, lower(s.name)`,
    { branch, session: session?.id ?? null },
  );

/** All places with students of the branch. In the first days of a year most are still in last year's classes. */
export const allPlacesOf = (caller: Caller, session: AcademicSession | undefined) => [
  ...placesOf(caller, session),
  ...waitingPlacesOf(caller, session),
];

/** Adds the chat groups that new classes, sections and branches still lack, in every branch of the institute. */
export function addMissingGroups(organisation: number) {
  // A group of the kind "S" for each section, and for each class without sections, unless its session is over and
  // no longer the running one.
  store.run(
    `insert into chat_group(branch, kind, class, section)
     select b.id, 'S', c.id, s.id from branch b
       left join branch head on head.organisation = b.organisation and head.head = 1
       join class c on c.branch = coalesce(head.id, b.id)
       left join section s on s.class = c.id and s.branch = b.id
       left join academic_session year on year.id = c.academic_session
     where b.organisation = ?
       and (year.id is null or year.ends >= today() or year.id = (select id from running_session where branch = b.id))
       and not exists (select 1 from chat_group g where g.branch = b.id and g.class = c.id and g.section is s.id)`,
    organisation,
  );
  // A group of the kind "B" for the staff of each branch.
  store.run(
    `insert into chat_group(branch, kind) select b.id, 'B' from branch b
     where b.organisation = ? and not exists (select 1 from chat_group where branch = b.id and kind = 'B')`,
    organisation,
  );
}

/** Adds a section. The first one takes over the students, the chat group and the worksheets of its class. */
export const addSection = ({ branch }: Pick<Caller, 'branch'>, classId: number, name: string) =>
  store.transaction(() => {
    const isFirst = !store.one('select 1 from section where class = ? and branch = ?', classId, branch);
    const id = store.add('section', { branch, class: classId, name });
    if (!isFirst) return id;
    for (const table of ['chat_group', 'worksheet']) {
      const takeOverSql = `update ${table} set section = ? where class = ? and section is null and branch = ?`;
      store.run(takeOverSql, id, classId, branch);
    }
    store.run(
      `update enrolment set section = ? where class = ? and section is null
         and account in (select id from account where branch = ?)`,
      id,
      classId,
      branch,
    );
    return id;
  });
