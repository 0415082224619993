/** The groups of the chat, and which of them a person belongs to. */
import { chatCodes } from '../../contract/codes.ts';
import { type OrgType, orgTypes, roles } from '../../contract/records.ts';
import { standardClasses } from '../../contract/services/classes.ts';
import { store } from '../store/store.ts';
import { type Caller, mayOpenSql } from './accounts.ts';
import { leftBehindSql, placeOf } from './places.ts';
import { idOfKey } from './secrets.ts';

/** The values of the column `kind`: the group of a class, and the group of a branch's staff. */
const kindLetters = { class: 'S', staff: 'B' } as const;
export interface Group {
  id: number;
  branch: number;
  /** The type of the institute. */
  type: OrgType;
  kind: (typeof kindLetters)[keyof typeof kindLetters];
  name: string;
  class: number | null;
  section: number | null;
  /** The id of the class in `standardClasses`. Null for classes that a school has named itself. */
  level: number | null;
}
export const isOfClass = ({ kind }: Group) => kind === kindLetters.class;
/** The id of Class 6 in `standardClasses`. All classes below Class 6 are primary classes. */
const sixthClass = standardClasses.find(([, name]) => name === 'Class 6')![0];
export const isPrimary = ({ level }: Group) => level !== null && level < sixthClass;

/**
 * Groups of another academic session have its name in theirs, "7 B (2026-27)", because this year's class has the same
 * name. For groups of the running session, the join `other_year` finds nothing.
 */
const groupsSql = `
  select g.id, g.branch, g.kind, g.class, g.section, o.type, c.level,
    case when g.name is not null then g.name
      when g.class is null then 'Staff'
      else c.name || coalesce(' ' || s.name, '') || coalesce(' (' || other_year.name || ')', '')
    end name
  from chat_group g join branch b on b.id = g.branch join organisation o on o.id = b.organisation
    left join class c on c.id = g.class left join section s on s.id = g.section
    left join academic_session other_year
      on other_year.id = c.academic_session and other_year.id <> :session`;

/**
 * The accounts that teach in a group: its added members, and the teachers of the batch's lessons. `group` and `section`
 * are SQL for the ids, such as ":id" or "g.id".
 */
export const teachersSql = (group: string, section: string) =>
  `select account from chat_member where chat_group = ${group}
   union all select teacher from slot where section = ${section}`;
/** Whether the caller is a student of the group's class or batch. A coaching student can have several batches. */
const learnsHereSql =
  'exists (select 1 from belongs where account = :account and class = g.class and section is g.section)';
const isOfStaffSql = `g.kind = '${kindLetters.staff}'`;
/** Whether the caller belongs to the group `g`. */
function isMemberSql({ admin, student, role }: Caller) {
  if (admin) return 'g.branch = :branch';
  if (student) return `g.branch = :branch and ${learnsHereSql}`;
  const teachesHereSql = `:account in (${teachersSql('g.id', 'g.section')})`;
  // Hidden accounts don't belong to the group of the staff.
  if (role === roles.hidden) return `g.branch = :branch and ${teachesHereSql}`;
  return `g.branch = :branch and (${teachesHereSql} or ${isOfStaffSql})`;
}
const sqlValues = ({ account, branch, academicSession: session }: Caller) => ({ account, branch, session });

const isOfThisYearSql = 'other_year.id is null';
const thisYearStartsSql = '(select starts from academic_session where id = :session)';
const isOfNextYearSql = `other_year.starts > ${thisYearStartsSql}`;
const isOfEarlierYearSql = `other_year.starts < ${thisYearStartsSql}`;
/** Whether students of the group still have to be promoted. */
const hasLeftBehindSql = `exists (select 1 from (${leftBehindSql}) left_behind
  where left_behind.class = g.class and left_behind.section is g.section)`;
/** Whether the lessons of the group's batch are over. */
const isOverSql = 'exists (select 1 from batch where section = g.section and ends < today())';
/** Whether a student of the group's batch can still sign in, and so write to the group. */
const hasWritersSql = `exists (
  select 1 from enrolment e join account a on a.id = e.account
  where e.section = g.section and e.ended = 0 and ${mayOpenSql})`;
/** Whether the group's batch is over and nobody is left who could read what its teachers write there. */
export const isBatchDeserted = ({ id }: Pick<Group, 'id'>) =>
  !!store.one(`select 1 from chat_group g where g.id = ? and ${isOverSql} and not ${hasWritersSql}`, id);
/**
 * Administrators prepare the groups of the next year, which nobody else sees yet. Of earlier years they see only the
 * groups with students to promote, and of batches that are over only those whose students can still write. Teachers keep
 * all of theirs.
 */
function isListedSql({ admin, type }: Caller) {
  if (!admin) return `(${isOfThisYearSql} or ${isOfEarlierYearSql})`;
  if (type === orgTypes.coaching) return `(not ${isOverSql} or ${hasWritersSql})`;
  return `(${isOfThisYearSql} or ${isOfNextYearSql} or ${hasLeftBehindSql})`;
}

/** The caller's groups. Groups with the newest messages come first, those of other years and ended batches last. */
export const groupsOf = (caller: Caller) =>
  store.all<Group>(
    `${groupsSql} where ${isMemberSql(caller)} and ${isListedSql(caller)}
     order by other_year.id is not null or ${isOverSql}, (select max(id) from chat_message where chat_group = g.id) desc nulls last,
       c.position nulls first, g.class, name`,
    sqlValues(caller),
  );
/** A group, when the caller belongs to it. */
export function groupOf(caller: Caller, id: string | number | undefined) {
  if (!id) return undefined;
  const values = { ...sqlValues(caller), id: Number(id) };
  return store.one<Group>(`${groupsSql} where g.id = :id and ${isMemberSql(caller)}`, values);
}

/** A group with the ids of its last message and erasure, which tell whether a phone needs anything from it. */
export interface PolledGroup extends Group {
  lastMessage: number | null;
  lastErasure: number | null;
}
/** The groups with these ids that the caller belongs to, by id. */
export const groupsAmong = (caller: Caller, ids: readonly string[]) =>
  new Map(
    store
      .all<PolledGroup>(
        `select found.*, (select max(id) from chat_message where chat_group = found.id) lastMessage,
           (select max(id) from chat_erasure where chat_group = found.id) lastErasure
         from (${groupsSql} where ${isMemberSql(caller)}
           and g.id in (select cast(value as integer) from json_each(:ids))) found`,
        { ...sqlValues(caller), ids: JSON.stringify(ids.map(Number).filter(Number.isSafeInteger)) },
      )
      .map(group => [group.id, group]),
  );

/** The refusal for a group that was deleted, or that the caller doesn't belong to. */
export const noGroup = { errorCode: chatCodes.noGroup };
export const groupByKey = (caller: Caller, key: string) => groupOf(caller, idOfKey('chat group', key)) ?? noGroup;

/** The id that `places.ts` has for the section or class of a group: "12", or "c3" for a class without sections. */
export const placeIdOf = ({ class: classId, section }: Pick<Group, 'class' | 'section'>) =>
  String(section ?? `c${classId}`);
/** The group of a class or section, when the caller belongs to it. */
export function classGroupOf(caller: Caller, placeId: string) {
  const place = placeOf(caller, placeId);
  if (!place) return undefined;
  return store.one<Group>(`${groupsSql} where g.class = :class and g.section is :section and ${isMemberSql(caller)}`, {
    ...sqlValues(caller),
    class: place.class,
    section: place.section,
  });
}
