/** Who belongs to which chat group, what each person sees there, and what is new. */
import { chatCodes } from '../../contract/codes.ts';
import type { Erasure } from '../../contract/services/chat.ts';
import { masterClasses } from '../../contract/services/classes.ts';
import { type Group as Audience, topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { alertPhones } from './alerts.ts';
import type { Named } from './classes.ts';
import { now } from './clock.ts';
import { fullName, wholeName } from './names.ts';
import { leftBehind, placeOf } from './places.ts';
import { placesOfPupil } from './pupils.ts';
import { notify } from './push.ts';
import { reveal } from './secrets.ts';

export interface Group {
  id: number;
  branch: number;
  type: 'S' | 'C';
  /** "S" a class group, "B" the staff of a branch. */
  kind: 'S' | 'B';
  name: string;
  class: number | null;
  section: number | null;
  level: number | null;
}
/** Below the sixth class a school counts as primary. */
const sixth = masterClasses.find(([, name]) => name === 'Class 6')![0];
export const isOfClass = ({ kind }: Group) => kind === 'S';
export const isPrimary = ({ level }: Group) => level !== null && level < sixth;

/** Those who taught a class of another year keep its group, which says so: this year's bears the same name. */
const groupQuery = `
  select g.id, g.branch, g.kind, g.class, g.section, o.type, c.level,
    coalesce(g.name, c.name || coalesce(' ' || s.name, '') || coalesce(' (' || y.name || ')', ''), 'Staff') name
  from chat_group g join branch b on b.id = g.branch join organisation o on o.id = b.organisation
    left join class c on c.id = g.class left join section s on s.id = g.section
    left join academic_session y on y.id = c.academic_session and y.id <> :session`;

/** Whoever was added to a group teaches there, and in a coaching institute whoever has a lesson of the batch. */
const teachersIn = (group: string, section: string) =>
  `select account from chat_member where chat_group = ${group} union all select teacher from slot where section = ${section}`;
/** A coaching student talks in the groups of all batches. */
const attends = 'exists (select 1 from belongs where account = :account and class = g.class and section is g.section)';
/** Which groups a caller belongs to, over the names that `valuesOf` gives. */
function belongs({ admin, student, role }: Caller) {
  if (admin) return 'g.branch = :branch';
  const always = student ? attends : `g.kind = 'B' and '${role}' <> 'I'`;
  return `g.branch = :branch and (:account in (${teachersIn('g.id', 'g.section')}) or (${always}))`;
}
const valuesOf = ({ account, branch, academicSession: session }: Caller) => ({ account, branch, session });

const thisYear = '(select starts from academic_session where id = :session)';
/**
 * The caller's groups, newest talk first, those of other years last. Teachers keep those of earlier years, and see the
 * next one's when it begins. Administrators prepare that, and of earlier years need only who is still there.
 */
export const groupsOf = (caller: Caller) =>
  store.all<Group>(
    `${groupQuery} where ${belongs(caller)} and (y.id is null or ${
      caller.admin
        ? `y.starts > ${thisYear} or exists (select 1 from (${leftBehind}) l where l.class = g.class and l.section is g.section)`
        : `y.starts < ${thisYear}`
    })
     order by y.id is not null, (select max(id) from chat_message where chat_group = g.id) desc nulls last, c.position nulls first, name`,
    valuesOf(caller),
  );
/** A group, when the caller belongs to it. */
export const groupOf = (caller: Caller, id: string | number | undefined): Group | undefined =>
  id
    ? store.one<Group>(`${groupQuery} where g.id = :id and ${belongs(caller)}`, { ...valuesOf(caller), id: Number(id) })
    : undefined;

/** What a phone compares with what it has: in most groups nothing is new. */
interface Newest {
  message: number | null;
  erasure: number | null;
}
/** Those of some groups that the caller belongs to, by their ids. */
export const groupsAmong = (caller: Caller, ids: readonly string[]) =>
  new Map(
    store
      .all<Group & Newest>(
        `select g.*, (select max(id) from chat_message where chat_group = g.id) message,
           (select max(id) from chat_erasure where chat_group = g.id) erasure
         from (${groupQuery} where ${belongs(caller)}
           and g.id in (select cast(value as integer) from json_each(:ids))) g`,
        { ...valuesOf(caller), ids: JSON.stringify(ids.map(id => Number(id) || 0)) },
      )
      .map(group => [group.id, group]),
  );

/** The group is gone, or was never the caller's. */
export const noGroup = { errorCode: chatCodes.noGroup };
export const groupByKey = (caller: Caller, key: string) => groupOf(caller, reveal('chat group', key)) ?? noGroup;

/** The group of a section, or of a class without one: whoever belongs to it teaches there. */
export function classGroupOf(caller: Caller, id: string) {
  const place = placeOf(caller, id);
  return (
    place &&
    store.one<Group>(`${groupQuery} where g.class = :place and g.section is :part and ${belongs(caller)}`, {
      ...valuesOf(caller),
      place: place.class,
      part: place.section,
    })
  );
}

export interface Message {
  id: number;
  group: number;
  sender: number;
  first_name: string | null;
  last_name: string | null;
  role: string;
  text: string;
  files: string;
  addressee: number | null;
  to_first: string | null;
  to_last: string | null;
  time: number;
  device: string | null;
  local_id: string | null;
}
/** Students see what staff write and what they wrote, but nothing that staff wrote to another member. */
const visible = ({ student }: Caller) =>
  student
    ? "(m.sender = :account or (m.role <> 'S' and (m.addressee is null or m.addressee = :account)))"
    : ':account = :account';
const messageQuery = `
  select m.id, m.chat_group "group", m.sender, p.first_name, p.last_name, m.role, m.text, m.files, m.addressee,
    q.first_name to_first, q.last_name to_last, m.time, m.device, m.local_id
  from chat_message m join account a on a.id = m.sender join person p on p.id = a.person
    left join account b on b.id = m.addressee left join person q on q.id = b.person`;

/** The newest messages of a group that the caller may see, newest first; with `before` only older ones than that. */
export const newestMessages = (caller: Caller, group: Group, limit: number, before = Number.MAX_SAFE_INTEGER) =>
  store.all<Message>(
    `${messageQuery} where m.chat_group = :group and m.id < :before and ${visible(caller)} order by m.id desc limit :limit`,
    { account: caller.account, group: group.id, before, limit },
  );
/** What the cards of groups show: the newest text that the caller may see, and the last erasure. */
export const cardsOf = (caller: Caller, groups: readonly Group[]) =>
  new Map(
    store
      .all<{ id: number; text: string | null; erased: number | null }>(
        `select g.id, (select max(id) from chat_erasure where chat_group = g.id) erased, (
           select m.text from chat_message m where m.chat_group = g.id and ${visible(caller)} order by m.id desc limit 1) text
         from chat_group g where g.id in (select cast(value as integer) from json_each(:groups))`,
        { account: caller.account, groups: JSON.stringify(groups.map(({ id }) => id)) },
      )
      .map(card => [card.id, card]),
  );
/** What came after a message, oldest first. */
export const messagesAfter = (caller: Caller, group: Group, after: number, limit: number) =>
  store.all<Message>(
    `${messageQuery} where m.chat_group = :group and m.id > :after and ${visible(caller)} order by m.id limit :limit`,
    { account: caller.account, group: group.id, after, limit },
  );

export interface Member {
  account: number;
  person: number;
  phone: string;
  first_name: string | null;
  last_name: string | null;
  role: string;
  photo: string | null;
  session: number | null;
  starts: string | null;
  ends: string | null;
  class: number | null;
  section: number | null;
}
/** With those who have gone on to the class of another year: their marks are still written here. */
const everListed = '(select * from enrolment where ended = 0)';
const peopleOf = ({ id, kind, branch, class: own, section }: Group, students: string, account?: string) =>
  store.all<Member>(
    `select a.id account, a.person, p.phone, p.first_name, p.last_name, a.role, a.photo,
       y.id session, y.starts, y.ends, e.class, e.section
     from account a join person p on p.id = a.person
       left join ${students} e on e.account = a.id and e.class = :class and e.section is :section
       left join academic_session y on y.id = (select id from running_session where branch = a.branch)
     where a.branch = :branch and a.active = 1 and a.role <> 'I' and (
       a.role = 'A' or a.id in (${teachersIn(':id', ':section')})
       or (:kind = 'B' and a.role <> 'S') or (a.role = 'S' and e.id is not null))
       ${account === undefined ? '' : 'and a.id = :account'}
     order by a.role = 'S', p.first_name, p.last_name, a.id`,
    { branch, id, kind, class: own, section, ...(account === undefined ? {} : { account: Number(account) }) },
  );
/** Everybody in a group, or one of them: staff first, then students, by name. */
export const membersOf = (group: Group, account?: string) => peopleOf(group, 'belongs', account);
/** The students of a class, by name. */
export const studentsOf = (group: Group): Named[] =>
  peopleOf(group, everListed)
    .filter(({ role }) => role === 'S')
    .map(({ account, first_name, last_name, phone }) => ({
      id: account,
      name: wholeName(first_name, last_name) || phone,
    }));
/** Whether the caller teaches a student in a class. */
export function teaches(caller: Caller, student: number, of: number) {
  return placesOfPupil(student, of).some(place => {
    const group = classGroupOf(caller, place);
    // Two branches can both have students in a class without sections.
    return !!group && peopleOf(group, everListed, String(student)).length > 0;
  });
}
/** The place whose group it is, as `places.ts` names it. */
export const placeIdOf = ({ class: classId, section }: Pick<Group, 'class' | 'section'>) =>
  String(section ?? `c${classId}`);

/** A class without sections is taught in other branches too, so its students are told one by one. */
export function pupilsOf(group: Group): Audience[] {
  if (group.section) return [{ section: group.section }];
  return membersOf(group).flatMap(({ role, account }) => (role === 'S' ? { account } : []));
}
/** Who teaches in a class group, and the administrators; the staff group is the branch's staff. */
function namedMembers({ id, branch, kind, section }: Group) {
  if (kind === 'B') return [{ branch, who: 'staff' as const }];
  return store.all<{ account: number }>(
    `${teachersIn(':id', ':section')} union select id from account where branch = :branch and role = 'A'`,
    { id, branch, section },
  );
}
export const audienceOf = (group: Group): Audience[] => [...pupilsOf(group), ...namedMembers(group)];

/** The given messages of a group, or all of them. */
export const erase = (group: Group, messages?: readonly number[]) =>
  store.transaction(() => {
    const last = store.one<{ last: number | null }>(
      'select max(id) "last" from chat_message where chat_group = ?',
      group.id,
    )?.last;
    if (!last) return;
    // Whoever hears that all are gone needs no earlier word.
    if (!messages) store.run('delete from chat_erasure where chat_group = ?', group.id);
    for (const [first, end] of messages?.map(id => [id, id]) ?? [[0, last]]) {
      store.run('delete from chat_message where chat_group = ? and id between ? and ?', group.id, first, end);
      store.addWithoutId('chat_erasure', { chat_group: group.id, first, last: end });
    }
  });
const mostErasures = 500;
/** What was erased after the last erasure that a device knows of. */
export const erasedSince = ({ id }: Group, known: number) =>
  store.all<Erasure>(
    `select id, chat_group "group", first, last from chat_erasure where chat_group = ? and id > ? order by id limit ${mostErasures}`,
    id,
    known,
  );

/** Tells the devices of those who may see a message that there is one, or that one is gone. */
export function notifyGroup(group: Group, caller: Caller, addressee: number | null, isNew = false) {
  const one = addressee === null ? [] : [{ account: addressee }];
  const students = caller.student || addressee !== null ? one : pupilsOf(group);
  const audience = [...students, ...namedMembers(group)];
  notify(
    [...audience, { account: caller.account }].map(who => topicOf(group.type, who)),
    'chat',
  );
  if (isNew) alertPhones('chat', `${group.name}: ${caller.name}`, audience, { cause: caller.account });
}

/** The account's pages learn of a group that came or went. */
export const groupsChanged = ({ type }: Pick<Group, 'type'>, account: number) =>
  notify([topicOf(type, { account })], 'chat');

/* What is written, and who is added */

export interface Draft {
  group: Group;
  text: string;
  files: string;
  addressee: number | null;
  device: string;
  localId: string | null;
}
/** Stores a message once: the same local id of the same sender answers the message that is there. */
export function storeMessage(caller: Caller, { group, text, files, addressee, device, localId }: Draft) {
  const before =
    localId &&
    store.one<{ id: number }>('select id from chat_message where sender = ? and local_id = ?', caller.account, localId);
  if (before) return before.id;
  return store.add('chat_message', {
    chat_group: group.id,
    sender: caller.account,
    role: caller.role,
    text,
    files,
    addressee,
    time: now(),
    device,
    local_id: localId,
  });
}

/** Which group a message stands in. */
export const messageByKey = (key: string) =>
  store.one<{ id: number; group: number }>(
    'select id, chat_group "group" from chat_message where id = ?',
    reveal('chat message', key),
  );

const isColleague = "active = 1 and role not in ('S', 'A', 'I')";
/**
 * The staff of a group's branch; `map` is the membership of those who were added to it, 0 of whoever belongs there by a
 * lesson of the batch.
 */
export const colleaguesOf = (group: Group) =>
  store.all<{
    person: number;
    first_name: string | null;
    last_name: string | null;
    map: number | null;
  }>(
    `select a.person, p.first_name, p.last_name,
         case when exists (select 1 from slot where section = ? and teacher = a.id) then 0 else m.id end map
       from account a join person p on p.id = a.person
         left join chat_member m on m.account = a.id and m.chat_group = ?
       where a.branch = ? and a.active = 1 and a.role not in ('S', 'A', 'I')
       order by p.first_name, p.last_name, a.id`,
    group.section,
    group.id,
    group.branch,
  );
export const colleagueOf = ({ branch }: Group, person: string | undefined) =>
  store.one<{ id: number }>(`select id from account where person = ? and branch = ? and ${isColleague}`, person, branch)
    ?.id;
/** Answers the membership, also of who was a member before. */
export function addMember({ id }: Group, account: number) {
  store.run('insert into chat_member(chat_group, account) values (?, ?) on conflict do nothing', id, account);
  const member = store.one<{ id: number }>(
    'select id from chat_member where chat_group = ? and account = ?',
    id,
    account,
  )!;
  return store.isAdding('chat_member', member.id);
}
/** The groups of a class in the caller's branch: one for each section. */
export const groupsOfClass = ({ branch }: Caller, { id }: { id: number }) =>
  store.all<Named>(
    `select g.id, c.name || coalesce(' ' || s.name, '') name from chat_group g join class c on c.id = g.class
       left join section s on s.id = g.section where g.branch = ? and g.class = ? order by s.name, g.id`,
    branch,
    id,
  );
export const teachersOf = (group: number) =>
  store
    .all<{ name: string }>(
      `select ${fullName} name from chat_member m join account a on a.id = m.account join person p on p.id = a.person
       where m.chat_group = ? and a.active = 1 order by name, a.id`,
      group,
    )
    .map(({ name }) => name);
/** Each class and section is taught by those who taught the one of this name in another academic session. */
export const takeTeachersAlong = (from: number, to: number) =>
  store.run(
    `insert into chat_member(chat_group, account)
     select n.id, m.account from class c join chat_group g on g.class = c.id left join section s on s.id = g.section
       join chat_member m on m.chat_group = g.id join account a on a.id = m.account and a.active = 1
       join class k on k.academic_session = ? and k.name = c.name
       left join section t on t.class = k.id and t.branch = g.branch and t.name = s.name
       join chat_group n on n.class = k.id and n.section is t.id and n.branch = g.branch
     where c.academic_session = ? on conflict do nothing`,
    to,
    from,
  );
export const membershipOf = (id: string | undefined) =>
  store.one<{ id: number; group: number; account: number }>(
    'select id, chat_group "group", account from chat_member where id = ?',
    id,
  );
export const removeMember = ({ id }: { id: number }) => store.run('delete from chat_member where id = ?', id);

export const subjectsIn = ({ class: classId }: Group) =>
  store.all<Named>('select id, name from subject where class = ? order by name', classId);
export const addHomework = ({ account }: Caller, { id }: Group, subject: Named, text: string, files: string) =>
  store.add('homework', { chat_group: id, sender: account, subject: subject.id, text, files, time: now() });
