/** The people of a branch: each has an account there, with the details that this branch keeps. */
import { isMail } from '../../contract/addresses.ts';
import { isDay } from '../../contract/dates.ts';
import { isPhone, phoneNumber } from '../../contract/phones.ts';
import { roles } from '../../contract/records.ts';
import { accessText, holds, holdsToken, tokensOf } from '../../contract/rights.ts';
import type { Refusal } from '../../contract/service.ts';
import { bloodGroups } from '../../contract/services/people.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { AcademicSession } from './classes.ts';
import { now, today } from './clock.ts';
import { activateSession, tellMoved } from './moves.ts';
import { duplicate, fullNameSql, instituteOf, nameOfAccount, wholeName } from './names.ts';
import { tellOffice } from './news.ts';
import { sendOut } from './outbox.ts';
import { keepPerson, type Names, namesOf, personOf, renamePerson } from './persons.ts';
import { type Place, staysUntilSql } from './places.ts';
import { notAllowed } from './refusals.ts';
import { isStaffSql, isStudent } from './roles.ts';
import { reveal } from './secrets.ts';
import { isEverybodysNumber, isTrialBranch } from './signin.ts';

export interface Member {
  id: number;
  person: number;
  role: string;
  active: number;
}
/** Somebody of the branch. Pages with lists send the id, profiles the opaque one. */
const memberOf = ({ branch }: Caller, id: string) =>
  store.one<Member>(
    `select id, person, role, active from account where id = ? and branch = ? and role <> '${roles.hidden}'`,
    reveal('member', id) ?? id,
    branch,
  );
/** A student of the branch. */
export function studentOf(caller: Caller, id: string) {
  const member = memberOf(caller, id);
  return member && isStudent(member) ? member : undefined;
}
/** Only administrators change the details of one. */
function rightToManage(member: Member) {
  if (isStudent(member)) return 'students';
  return member.role === roles.administrator ? 'admin' : 'colleagues';
}
/** Somebody whose details the caller looks after. */
export function findManaged(caller: Caller, id: string) {
  const member = memberOf(caller, id);
  if (!member) return undefined;
  return holds(caller, rightToManage(member)) ? member : undefined;
}

/** Somebody whose details the caller looks after, or the reason for one whom the caller sees in lists alone. */
export const memberFor = (caller: Caller, id: string): Member | Refusal | undefined =>
  findManaged(caller, id) ?? (memberOf(caller, id) && notAllowed);

/** Somebody whose photo the caller may change: also their own. */
export const portraitOf = (caller: Caller, id: string) =>
  id === String(caller.account) ? { id: caller.account } : memberFor(caller, id);

export interface Details {
  other: string;
  mail: string;
  gender: string;
  birth: string;
  mother: string;
  father: string;
  address: string;
  blood: string;
  postcode: string;
  admission_id: string;
  admitted: string;
}
/** What was written about somebody. */
export type Entered = Names & Partial<Details>;
/** "9000000001,9000000002": the main number and the other one. */
export function withPhones<T extends { phones: string }>({ phones, ...rest }: T) {
  const [phone = '', other = ''] = phones.split(',').map(phoneNumber);
  return { ...rest, phone, other };
}
export const trimmed = (entered: Entered) =>
  Object.fromEntries(Object.entries(entered).map(([field, value]) => [field, value.trim()])) as unknown as Entered;
const genders = ['M', 'F', 'T'];
export const isBirth = (day: string) => isDay(day) && day <= today();
const optional = (isValid: (text: string) => boolean) => (text: string) => !text || isValid(text);
const checks: Partial<Record<string, (text: string) => boolean>> = {
  phone: isPhone,
  other: optional(isPhone),
  mail: optional(text => isMail(text, 254)),
  gender: optional(text => genders.includes(text)),
  birth: optional(isBirth),
  blood: optional(text => bloodGroups.includes(text)),
  postcode: optional(text => /^\d{6}$/.test(text)),
};
const isShort = (text: string) => text.length <= 100;
const isChangedIn = (changed: readonly string[]) => (field: string) => !changed.length || changed.includes(field);
/** Whether a branch can keep these details. What nobody has changed is no reason to refuse the rest. */
export function areValidDetails({ first, last, ...entered }: Entered, changed: readonly string[] = []) {
  const isNew = isChangedIn(changed);
  const isNamed = /^\p{L}/u.test(first) && `${first} ${last}`.trim().length <= 80;
  return (
    (isNamed || !isNew('name')) &&
    Object.entries(entered).every(([field, text]) => !isNew(field) || (checks[field] ?? isShort)(text))
  );
}

/** Saves the given details and leaves all others as they are. */
export function saveDetails(account: number, details: Partial<Details>) {
  for (const [column, value] of Object.entries(details)) {
    store.run(
      `insert into details(account, ${column}) values (?, ?)
       on conflict(account) do update set ${column} = excluded.${column}`,
      account,
      value || null,
    );
  }
}

export function addAccount(
  { branch }: Caller,
  role: typeof roles.student | typeof roles.staff,
  { first, last, phone, ...details }: Entered,
) {
  const names = { first, last, phone };
  const account = store.add('account', { person: keepPerson(names), branch, role, since: now() });
  saveDetails(account, details);
  return account;
}

/** Somebody else whom the branch has under this name and number among its students or its staff. */
export const findNamesake = ({ branch }: Caller, among: 'students' | 'staff', names: Names, except = 0) =>
  store.one<{ id: number }>(
    `select id from account
     where person = ? and branch = ? and active = 1 and role <> '${roles.hidden}' and (role = '${roles.student}') = ? and id <> ?`,
    personOf(names),
    branch,
    Number(among === 'students'),
    except,
  );
/** Whether a branch would have the same person twice if this one were called so. */
const hasNamesake = (caller: Caller, { id, role }: Member, names: Names) =>
  Boolean(findNamesake(caller, isStudent({ role }) ? 'students' : 'staff', names, id));
/** Moves a student to another place of the same academic session; admits one who has no place in it. */
export function moveTo(caller: Caller, student: number, { class: to, section, session }: Place) {
  const moved = store.run(
    'update enrolment set class = ?, section = ? where account = ? and academic_session = ?',
    to,
    section,
    student,
    session,
  );
  if (moved) return;
  store.addWithoutId('enrolment', { account: student, academic_session: session, class: to, section, since: today() });
  if (session) activateSession(caller, session);
}

/** Whether the caller would sign in with another number afterwards. */
export const movesOwnLogin = ({ person }: Caller, member: Member, { phone }: Entered, changed: readonly string[]) =>
  member.person === person && isChangedIn(changed)('phone') && namesOf(member).phone !== phone;

/**
 * Whoever has somebody's number can sign in as them. So beside administrators only those change it who hold all their
 * rights, and nobody gives them the own one.
 */
function mayMoveLogin(caller: Caller, member: Member, phone: string) {
  if (isEverybodysNumber(namesOf(member).phone)) return false;
  if (holds(caller, 'admin') || member.person === caller.person) return true;
  return phone !== caller.phone && holdsAll(caller, tokensOf(accessOf(member)));
}
function tellOldNumber({ branch }: Caller, { first, last, phone }: Names) {
  if (isTrialBranch(branch)) return;
  const who = wholeName(first, last) || 'The account of this number';
  const place = instituteOf(branch);
  const text = `${who} signs in at ${place} with another number from now on. If that is wrong, please tell the office.`;
  sendOut(phone, 'sms', text);
}

/**
 * Saves the changed fields and the new place, if any; what somebody else changed meanwhile stays. Answers why it could
 * not be.
 */
export const changeMember = (
  caller: Caller,
  member: Member,
  entered: Entered,
  changed: readonly string[],
  to: Place | undefined,
): Refusal | undefined =>
  store.transaction(() => {
    const isNew = isChangedIn(changed);
    const { first, last, phone, ...details } = entered;
    const before = namesOf(member);
    const names = { ...(isNew('name') ? { first, last } : before), phone: isNew('phone') ? phone : before.phone };
    const isMoved = names.phone !== before.phone;
    if (isMoved && !mayMoveLogin(caller, member, names.phone)) return notAllowed;
    if (isNew('name') || isNew('phone')) {
      if (personOf(names) !== member.person && hasNamesake(caller, member, names)) return duplicate;
      renamePerson(caller, member, names);
      if (isMoved) tellOldNumber(caller, before);
    }
    saveDetails(member.id, Object.fromEntries(Object.entries(details).filter(([field]) => isNew(field))));
    if (to) {
      moveTo(caller, member.id, to);
      tellMoved(caller, [member.id]);
    }
    return undefined;
  });

export const accessOf = ({ id }: Member) =>
  store.one<{ access: string | null }>('select access from account where id = ?', id)!.access;
const holdsAll = (caller: Caller, tokens: readonly string[]) => tokens.every(token => holdsToken(caller, token));
/** Gives somebody other rights. Nobody gives or takes a right that they don't hold themselves. */
export function changeRights(caller: Caller, member: Member, access: string, before: string) {
  const { account: author, branch, name } = caller;
  const held = tokensOf(accessOf(member));
  const known = before ? tokensOf(before) : held;
  const wanted = tokensOf(access);
  const isChanged = (token: string) => known.includes(token) !== wanted.includes(token);
  if (!holdsAll(caller, [...known, ...wanted].filter(isChanged))) return false;
  const after = [...held.filter(token => !isChanged(token)), ...wanted.filter(isChanged)];
  store.change('account', member.id, { access: accessText(after) });
  const text = `${name} changed the rights of ${nameOfAccount(member.id)}.`;
  if (accessText(after) !== accessText(held))
    tellOffice('Access', branch, { text, author, record: member.id }, [member.id]);
  return true;
}

/** Ends the account of somebody who has left: it can't be opened any more. */
export function terminate({ account }: Caller, member: Member, reason = '') {
  if (!member.active) return;
  store.transaction(() => {
    store.change('account', member.id, { active: 0 });
    store.addWithoutId('termination', { account: member.id, day: today(), reason, author: account });
  });
}
/** Opens an ended account again, unless the person was taken on anew meanwhile. */
export function takeBack(caller: Caller, member: Member): Refusal | undefined {
  if (hasNamesake(caller, member, namesOf(member))) return duplicate;
  store.change('account', member.id, { active: 1 });
  return undefined;
}

/** The number under which the branch keeps somebody: a student's admission id, and the user id of staff. */
export const registrationSql = `case a.role when '${roles.student}' then d.admission_id else cast(a.id as text) end`;
export const registrationOf = (account: number) =>
  store.one<{ number: string | null }>(
    `select ${registrationSql} number from account a left join details d on d.account = a.id where a.id = ?`,
    account,
  )!.number;

export interface Listed {
  id: number;
  name: string;
  phone: string;
  other: string | null;
  mail: string | null;
  active: number;
  photo: string | null;
  mother: string | null;
  father: string | null;
  address: string | null;
  gender: string | null;
  birth: string | null;
  blood: string | null;
  postcode: string | null;
}
const listedSql = (active = 'a.active') => `
  select a.id, ${fullNameSql} name, p.phone, d.other,
    d.mail, ${active} active, a.photo, d.mother, d.father, d.address, d.gender, d.birth, d.blood, d.postcode
  from account a join person p on p.id = a.person left join details d on d.account = a.id`;

/** Everybody who works for the branch, and who did. */
export const staffOf = ({ branch }: Caller) =>
  store.all<Listed>(
    `select * from (${listedSql()} where a.branch = ? and ${isStaffSql('a')}) l order by lower(name), id`,
    branch,
  );

export const studentsIn = (
  { branch }: Caller,
  { class: classId, section }: Place,
  session?: AcademicSession | undefined,
) =>
  store.all<Listed>(
    // Students who have left the batch, or the institute, stay in its list.
    `select * from (${listedSql('a.active = 1 and e.ended = 0')} join enrolment e on e.account = a.id
     where e.class = ? and e.section is ? and a.branch = ? and a.role = '${roles.student}' and ${staysUntilSql('?')}) l order by lower(name), id`,
    classId,
    section,
    branch,
    session?.id ?? null,
  );
