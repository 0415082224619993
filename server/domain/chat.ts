/** The groups of the chat, and which of them a person belongs to. */
import { chatCodes } from '../../contract/codes.ts';
import { type OrgType, roles } from '../../contract/records.ts';
import { masterClasses } from '../../contract/services/classes.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { leftBehindSql, placeOf } from './places.ts';
import { reveal } from './secrets.ts';

/** How the table keeps the kinds of groups: those of a class, and that of a branch's staff. */
const kindLetters = { class: 'S', staff: 'B' } as const;
export interface Group {
  id: number;
  branch: number;
  /** Of its institute. */
  type: OrgType;
  kind: (typeof kindLetters)[keyof typeof kindLetters];
  name: string;
  class: number | null;
  section: number | null;
  /** Which of `masterClasses` it is; none for the classes that a school named itself. */
  level: number | null;
}
export const isOfClass = ({ kind }: Group) => kind === kindLetters.class;
/** Below the sixth class a school counts as primary. */
const sixthClass = masterClasses.find(([, name]) => name === 'Class 6')![0];
export const isPrimary = ({ level }: Group) => level !== null && level < sixthClass;

/** Teachers keep the groups of earlier years: those say of which year, for this year's class has the same name. */
const groupsSql = `
  select g.id, g.branch, g.kind, g.class, g.section, o.type, c.level,
    coalesce(g.name, c.name || coalesce(' ' || s.name, '') || coalesce(' (' || y.name || ')', ''), 'Staff') name
  from chat_group g join branch b on b.id = g.branch join organisation o on o.id = b.organisation
    left join class c on c.id = g.class left join section s on s.id = g.section
    left join academic_session y on y.id = c.academic_session and y.id <> :session`;

/** Whoever was added to a group teaches there, and in a coaching institute whoever has a lesson of the batch. */
export const teachersSql = (group: string, section: string) =>
  `select account from chat_member where chat_group = ${group} union all select teacher from slot where section = ${section}`;
/** A coaching student talks in the groups of all batches. */
const learnsHereSql =
  'exists (select 1 from belongs where account = :account and class = g.class and section is g.section)';
const isOfStaffSql = `g.kind = '${kindLetters.staff}'`;
/** Whether the caller belongs to a group `g`. */
function isMemberSql({ admin, student, role }: Caller) {
  if (admin) return 'g.branch = :branch';
  const teachesHereSql = `:account in (${teachersSql('g.id', 'g.section')})`;
  if (student) return `g.branch = :branch and (${teachesHereSql} or ${learnsHereSql})`;
  // Hidden accounts are no colleagues.
  return `g.branch = :branch and (${teachesHereSql}${role === roles.hidden ? '' : ` or ${isOfStaffSql}`})`;
}
const sqlValues = ({ account, branch, academicSession: session }: Caller) => ({ account, branch, session });

const isOfThisYearSql = 'y.id is null';
const thisYearStartsSql = '(select starts from academic_session where id = :session)';
/** Administrators prepare the next year. Of earlier ones they need the classes whose students wait to be promoted. */
const administratorSeesSql = `(y.starts > ${thisYearStartsSql}
  or exists (select 1 from (${leftBehindSql}) l where l.class = g.class and l.section is g.section))`;
/** Teachers keep the groups of earlier years, and see the next one's when it begins. */
const othersSeeSql = `y.starts < ${thisYearStartsSql}`;

/** The caller's groups, newest talk first, those of other years last. */
export const groupsOf = (caller: Caller) =>
  store.all<Group>(
    `${groupsSql} where ${isMemberSql(caller)}
       and (${isOfThisYearSql} or ${caller.admin ? administratorSeesSql : othersSeeSql})
     order by y.id is not null, (select max(id) from chat_message where chat_group = g.id) desc nulls last,
       c.position nulls first, name`,
    sqlValues(caller),
  );
/** A group, when the caller belongs to it. */
export const groupOf = (caller: Caller, id: string | number | undefined): Group | undefined =>
  id
    ? store.one<Group>(`${groupsSql} where g.id = :id and ${isMemberSql(caller)}`, {
        ...sqlValues(caller),
        id: Number(id),
      })
    : undefined;

/** The ids of the last ones in a group. A phone compares them with what it has: in most groups nothing is new. */
interface Newest {
  message: number | null;
  erasure: number | null;
}
/** Of the groups with these ids, the ones that the caller belongs to. */
export const groupsAmong = (caller: Caller, ids: readonly string[]) =>
  new Map(
    store
      .all<Group & Newest>(
        `select g.*, (select max(id) from chat_message where chat_group = g.id) message,
           (select max(id) from chat_erasure where chat_group = g.id) erasure
         from (${groupsSql} where ${isMemberSql(caller)}
           and g.id in (select cast(value as integer) from json_each(:ids))) g`,
        { ...sqlValues(caller), ids: JSON.stringify(ids.map(id => Number(id) || 0)) },
      )
      .map(group => [group.id, group]),
  );

/** The group is gone, or was never the caller's. */
export const noGroup = { errorCode: chatCodes.noGroup };
export const groupByKey = (caller: Caller, key: string) => groupOf(caller, reveal('chat group', key)) ?? noGroup;

/** The place whose group it is, as `places.ts` names it. */
export const placeIdOf = ({ class: classId, section }: Pick<Group, 'class' | 'section'>) =>
  String(section ?? `c${classId}`);
/** The group of a place, when the caller belongs to it. */
export function classGroupOf(caller: Caller, placeId: string) {
  const place = placeOf(caller, placeId);
  if (!place) return undefined;
  return store.one<Group>(`${groupsSql} where g.class = :class and g.section is :section and ${isMemberSql(caller)}`, {
    ...sqlValues(caller),
    class: place.class,
    section: place.section,
  });
}
