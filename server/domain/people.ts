/** The people of a branch: each has an account there, with the details that this branch keeps. */
import { isMail } from '../../contract/addresses.ts';
import { isDay } from '../../contract/dates.ts';
import { isPhone, phoneNumber } from '../../contract/phones.ts';
import { roles } from '../../contract/records.ts';
import { accessText, holds, holdsToken, isPersonal, tokensOf } from '../../contract/rights.ts';
import type { Refusal } from '../../contract/service.ts';
import { bloodGroups } from '../../contract/services/people.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { AcademicSession } from './classes.ts';
import { now, today } from './clock.ts';
import { activateSession, tellMoved, tellPhonesOf } from './moves.ts';
import { duplicate, fullName, fullNameSql, instituteNameOf, nameOfAccount } from './names.ts';
import { tellOffice } from './news.ts';
import { sendOut } from './outbox.ts';
import { type Identity, identityOf, keepPerson, leaveNumber, personOf, renamePerson } from './persons.ts';
import { notPromotedBySql, type Place } from './places.ts';
import { notAllowed } from './refusals.ts';
import { isStaffSql, isStudent } from './roles.ts';
import { idOfKey } from './secrets.ts';
import { isTrialBranch, isTrialNumber } from './signin.ts';

export interface Member {
  /** The id of the account. */
  id: number;
  person: number;
  role: string;
  /** 0 for somebody who has left the branch. */
  active: number;
}
/** Finds a person of the branch. Pages with lists send the plain id of the account, profiles the signed one. */
const memberOf = ({ branch }: Caller, id: string) =>
  store.one<Member>(
    `select id, person, role, active from account where id = ? and branch = ? and role <> '${roles.hidden}'`,
    idOfKey('member', id) ?? id,
    branch,
  );
/** Finds a student of the branch. */
export function studentOf(caller: Caller, id: string) {
  const member = memberOf(caller, id);
  return member && isStudent(member) ? member : undefined;
}
/** The right that is needed to change a person's details. Only administrators change those of administrators. */
function rightToManage(member: Member) {
  if (isStudent(member)) return 'students';
  return member.role === roles.administrator ? 'admin' : 'colleagues';
}
/** Finds a person whose details the caller may change. */
export function findManaged(caller: Caller, id: string) {
  const member = memberOf(caller, id);
  if (!member) return undefined;
  return holds(caller, rightToManage(member)) ? member : undefined;
}

/** The list of staff has administrators too, also for colleagues who can't open them. */
const administratorsOnly = { ...notAllowed, reason: 'Only administrators can open the details of an administrator.' };
/** Finds a person whose details the caller may change, and refuses with a reason for anybody else of the branch. */
export function findManagedOrRefuse(caller: Caller, id: string): Member | Refusal | undefined {
  const member = memberOf(caller, id);
  if (!member || holds(caller, rightToManage(member))) return member;
  return member.role === roles.administrator ? administratorsOnly : notAllowed;
}

/** Finds a person whose photo the caller may change. Everybody may change their own. */
export const findForNewPhoto = (caller: Caller, id: string) =>
  id === String(caller.account) ? { id: caller.account } : findManagedOrRefuse(caller, id);

/** What a branch knows about a person in addition to the name and the main phone number. */
export interface Details {
  /** The second phone number. */
  other: string;
  mail: string;
  /** "M", "F", or "T" for any other. */
  gender: string;
  birth: string;
  mother: string;
  father: string;
  address: string;
  blood: string;
  postcode: string;
  admission_id: string;
  /** The day of the admission. */
  admitted: string;
}
/** What has been entered about a person in a form. */
export type Entered = Identity & Partial<Details>;
/** Splits `phones`, such as "9000000001,9000000002", into `phone` and the second number, `other`. */
export function splitPhones<T extends { phones: string }>({ phones, ...rest }: T) {
  const [phone = '', other = ''] = phones.split(',').map(phoneNumber);
  return { ...rest, phone, other };
}
export const trimmed = (entered: Entered) =>
  Object.fromEntries(Object.entries(entered).map(([field, value]) => [field, value.trim()])) as unknown as Entered;
const genders = ['M', 'F', 'T'];
export const isBirthDate = (day: string) => isDay(day) && day <= today();
const optional = (isValid: (text: string) => boolean) => (text: string) => !text || isValid(text);
/** The checks of single fields. All other fields only have to be short. */
const checks: Partial<Record<string, (text: string) => boolean>> = {
  phone: isPhone,
  other: optional(isPhone),
  mail: optional(text => isMail(text, 254)),
  gender: optional(text => genders.includes(text)),
  birth: optional(isBirthDate),
  blood: optional(text => bloodGroups.includes(text)),
  postcode: optional(text => /^\d{6}$/.test(text)),
};
const isShort = (text: string) => text.length <= 100;
/**
 * Whether a field is among the changed ones. "name" stands for the first and the last name. The list is empty for
 * somebody who is being added: then all fields are new.
 */
const isChangedIn = (changed: readonly string[], field: string) => !changed.length || changed.includes(field);
/**
 * Whether the changed fields are valid. The unchanged ones are not checked: an invalid mail address from an old list
 * must not keep the office from changing the postal address.
 */
export function areValidDetails({ first, last, ...entered }: Entered, changed: readonly string[] = []) {
  const isChanged = (field: string) => isChangedIn(changed, field);
  const isValidName = /^\p{L}/u.test(first) && `${first} ${last}`.trim().length <= 80;
  if (isChanged('name') && !isValidName) return false;
  const changedFields = Object.entries(entered).filter(([field]) => isChanged(field));
  return changedFields.every(([field, text]) => (checks[field] ?? isShort)(text));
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
  const identity = { first, last, phone };
  const account = store.add('account', { person: keepPerson(identity), branch, role, since: now() });
  saveDetails(account, details);
  tellPhonesOf(phone);
  return account;
}

/**
 * Finds a student, or a colleague, of the branch with this name and number. When somebody's details are changed,
 * `exceptId` is that person's own account.
 */
export const findNamesake = ({ branch }: Caller, among: 'students' | 'staff', identity: Identity, exceptId = 0) =>
  store.one<{ id: number }>(
    `select id from account
     where person = :person and branch = :branch and id <> :exceptId and active = 1
       and ${among === 'students' ? `role = '${roles.student}'` : isStaffSql('account')}`,
    { person: personOf(identity), branch, exceptId },
  );
/** Whether the branch would list the same person twice if this member got this name and number. */
function hasNamesake(caller: Caller, member: Member, identity: Identity) {
  const among = isStudent(member) ? 'students' : 'staff';
  return Boolean(findNamesake(caller, among, identity, member.id));
}
/**
 * Moves a student to another place of the same academic session. A student who has no place in that session yet is
 * enrolled in it.
 */
export function moveTo(caller: Caller, student: number, { class: classId, section, session }: Place) {
  // A batch has no session, and `null` is equal to nothing here. So its new students are always enrolled below.
  const moved = store.run(
    'update enrolment set class = ?, section = ? where account = ? and academic_session = ?',
    classId,
    section,
    student,
    session,
  );
  if (moved) return;
  const enrolment = { account: student, academic_session: session, class: classId, section, since: today() };
  store.addWithoutId('enrolment', enrolment);
  // The session has a student now, so it is marked to begin on its first day.
  if (session) activateSession(caller, session);
}

/** Whether a change would give the caller another number to sign in with. */
export const movesOwnLogin = ({ person }: Caller, member: Member, { phone }: Entered, changed: readonly string[]) =>
  member.person === person && isChangedIn(changed, 'phone') && identityOf(member).phone !== phone;

/**
 * Whether the caller may change the number with which a person signs in. Whoever has that number can sign in as the
 * person. So colleagues need all the rights that the person has, and can't enter their own number for somebody else.
 * Administrators can change every number, and everybody can change their own.
 */
function mayMoveLogin(caller: Caller, member: Member, phone: string) {
  // With the trial number everybody can try the app: nobody may take its accounts away.
  if (isTrialNumber(identityOf(member).phone)) return false;
  if (holds(caller, 'admin') || member.person === caller.person) return true;
  return phone !== caller.phone && holdsAll(caller, tokensOf(accessOf(member)));
}
/** Sends an SMS to the number with which the person signed in before: the change may be a mistake or a fraud. */
function tellOldNumber({ branch }: Caller, { first, last, phone }: Identity) {
  if (isTrialBranch(branch)) return;
  // Students can be on the list before anybody has entered their name.
  const name = fullName(first, last) || 'The account of this number';
  const institute = instituteNameOf(branch);
  const news = `${name} signs in at ${institute} with another number from now on.`;
  sendOut(phone, 'sms', `${news} If that is wrong, please tell the office.`);
}

const numberRefused = { ...notAllowed, reason: "You can't change the phone number of this person." };
/**
 * Gives a member another name or number. Returns undefined once saved, otherwise the reason why the member keeps the old
 * ones.
 */
function changeIdentity(caller: Caller, member: Member, newIdentity: Identity): Refusal | undefined {
  const oldIdentity = identityOf(member);
  const hasNewNumber = newIdentity.phone !== oldIdentity.phone;
  if (hasNewNumber && !mayMoveLogin(caller, member, newIdentity.phone)) return numberRefused;
  // Somebody whom the branch lists twice already can still be saved with the same name and number.
  if (personOf(newIdentity) !== member.person && hasNamesake(caller, member, newIdentity)) return duplicate;
  renamePerson(caller, member, newIdentity);
  if (hasNewNumber) {
    if (member.person !== caller.person) leaveNumber(oldIdentity.phone, member);
    tellOldNumber(caller, oldIdentity);
    tellPhonesOf(newIdentity.phone);
  }
  return undefined;
}
/**
 * Saves the fields in `changed`, and moves a student to `newPlace` if that is given. Other fields stay as they are
 * stored, since colleagues may have changed them meanwhile. Returns undefined once saved, otherwise the reason.
 */
export const changeMember = (
  caller: Caller,
  member: Member,
  entered: Entered,
  changed: readonly string[],
  newPlace: Place | undefined,
): Refusal | undefined =>
  store.transaction(() => {
    const isChanged = (field: string) => isChangedIn(changed, field);
    const { first, last, phone, ...details } = entered;
    if (isChanged('name') || isChanged('phone')) {
      const refusal = changeIdentity(caller, member, {
        ...identityOf(member),
        ...(isChanged('name') && { first, last }),
        ...(isChanged('phone') && { phone }),
      });
      if (refusal) return refusal;
    }
    saveDetails(member.id, Object.fromEntries(Object.entries(details).filter(([field]) => isChanged(field))));
    if (newPlace) {
      moveTo(caller, member.id, newPlace);
      tellMoved(caller, [member.id]);
    }
    return undefined;
  });

/** The stored text of a member's rights. `tokensOf` splits it into tokens, one for each right. */
export const accessOf = ({ id }: Member) =>
  store.one<{ access: string | null }>('select access from account where id = ?', id)!.access;
const holdsAll = (caller: Caller, tokens: readonly string[]) => tokens.every(token => holdsToken(caller, token));
/**
 * Changes a member's rights to those in the text `access`. `before` is the text that the caller saw. Only the difference
 * between the two is saved, since a colleague may have changed other rights meanwhile. For example, the caller saw
 * "students, dues" and wants "students, drive", and a colleague has just added "enquiries". Then "students, enquiries,
 * drive" is stored. Returns false when the caller would give or take a right that he or she doesn't hold.
 */
export function changeRights(caller: Caller, member: Member, access: string, before: string) {
  const { account: author, branch, name } = caller;
  const storedTokens = tokensOf(accessOf(member));
  // Some pages don't send `before`, which is "@@@" for somebody without rights. They show all stored rights except the
  // personal ones, for which they have no button. So these rights stay as they are.
  const seenTokens = before ? tokensOf(before) : storedTokens;
  const hiddenTokens = before ? [] : storedTokens.filter(isPersonal);
  const wantedTokens = [...tokensOf(access), ...hiddenTokens];
  const given = wantedTokens.filter(token => !seenTokens.includes(token));
  const taken = seenTokens.filter(token => !wantedTokens.includes(token));
  const changed = [...given, ...taken];
  if (!holdsAll(caller, changed)) return false;
  const newTokens = [...storedTokens.filter(token => !changed.includes(token)), ...given];
  store.change('account', member.id, { access: accessText(newTokens) });
  if (accessText(newTokens) !== accessText(storedTokens)) {
    const text = `${name} changed the rights of ${nameOfAccount(member.id)}.`;
    tellOffice('Access', branch, { text, author, record: member.id }, [member.id]);
    // The member's home has other entries now.
    tellMoved(caller, [member.id]);
  }
  return true;
}

/** Ends the account of somebody who has left: it can't be opened any more. */
export function terminate(caller: Caller, member: Member, reason = '') {
  if (!member.active) return;
  store.transaction(() => {
    store.change('account', member.id, { active: 0 });
    store.addWithoutId('termination', { account: member.id, day: today(), reason, author: caller.account });
  });
  // Phones that have the account open close it.
  tellMoved(caller, [member.id]);
}
/** Opens an ended account again, unless the branch has given the same person a new account meanwhile. */
export function takeBackMember(caller: Caller, member: Member): Refusal | undefined {
  const identity = identityOf(member);
  if (hasNamesake(caller, member, identity)) return duplicate;
  store.change('account', member.id, { active: 1 });
  tellPhonesOf(identity.phone);
  return undefined;
}

/** SQL for the number under which the branch keeps a person: the admission id of students, the account id of staff. */
export const registrationSql = `case a.role when '${roles.student}' then d.admission_id else cast(a.id as text) end`;
export const registrationOf = (account: number) =>
  store.one<{ number: string | null }>(
    `select ${registrationSql} number from account a left join details d on d.account = a.id where a.id = ?`,
    account,
  )!.number;

/** A person in the list of students or staff. */
export interface ListedPerson {
  id: number;
  role: string;
  name: string;
  phone: string;
  /** The second phone number. */
  other: string | null;
  mail: string | null;
  /** 0 for people who have left the branch, and for students who have left the batch that is listed. */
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
/** Selects people as `ListedPerson`. `activeSql` is the SQL for the column `active`. */
const listedSql = (activeSql = 'a.active') => `
  select a.id, a.role, ${fullNameSql} name, p.phone, d.other,
    d.mail, ${activeSql} active, a.photo, d.mother, d.father, d.address, d.gender, d.birth, d.blood, d.postcode
  from account a join person p on p.id = a.person left join details d on d.account = a.id`;

/** Everybody who works for the branch or has worked there. */
export const staffOf = ({ branch }: Caller) =>
  store.all<ListedPerson>(
    `select * from (${listedSql()} where a.branch = ? and ${isStaffSql('a')}) listed order by lower(name), id`,
    branch,
  );

/**
 * The students of a place. Students stay in their old class until they are promoted. With a `session`, those who have
 * been promoted by then are left out.
 */
export const studentsIn = (
  { branch }: Caller,
  { class: classId, section }: Place,
  session?: AcademicSession | undefined,
) =>
  store.all<ListedPerson>(
    // Students who have left the batch, or the institute, stay in the list with `active` 0.
    `select * from (${listedSql('a.active = 1 and e.ended = 0')} join enrolment e on e.account = a.id
     where e.class = ? and e.section is ? and a.branch = ? and a.role = '${roles.student}'
       and ${notPromotedBySql('?')}) listed
     order by lower(name), id`,
    classId,
    section,
    branch,
    session?.id ?? null,
  );
