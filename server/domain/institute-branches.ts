/** Applies what an institute's file says about its branches: administrators, special rights, SMS and unpaid fees. */
import { rupees } from '../../contract/money.ts';
import { normalName, plainName } from '../../contract/names.ts';
import { roles } from '../../contract/records.ts';
import { accessText, tokensOf } from '../../contract/rights.ts';
import type { Institute } from '../institute-file.ts';
import { store } from '../store/store.ts';
import type { Entry } from '../written-file.ts';
import { now } from './clock.ts';
import type { InstituteInWork, NamedRow, Report } from './institute-rows.ts';
import { fullNameSql } from './names.ts';
import { type Identity, identityOf, keepPerson } from './persons.ts';
import { isStaffSql } from './roles.ts';

type BranchEntry = Institute['branches'][number]['value'];
interface StoredBranch {
  id: number;
  /** Students who have owed this amount, in paise, for `held_after` days can use only a small part of the app. */
  held_from: number | null;
  held_after: number;
  /** The administrators in the file as it was last applied, a line for each, as `toPersonLine` writes them. */
  administrators: string;
  sms_bought: number;
}
/** Finds a branch by its name in the file, which can differ from its name in the app. */
export const findBranch = (organisation: number, name: string) =>
  store.one<StoredBranch>(
    `select b.id, b.held_from, b.held_after, i.administrators, i.sms_bought
     from branch b join institute_branch i on i.branch = b.id where b.organisation = ? and i.name = ?`,
    organisation,
    name,
  )!;

/** The names and the number of a person from an entry such as "Asha Rao: 9000000001". */
export function identityIn({ name, value: phone }: { name: string; value: string }): Identity {
  const [first = '', ...rest] = normalName(plainName(name)).split(' ');
  return { phone, first, last: rest.join(' ') };
}
const nameOf = ({ first, last }: Identity) => `${first} ${last}`.trim();
/** "9000000001 Asha Rao" */
const toPersonLine = (person: Identity) => `${person.phone} ${nameOf(person)}`;
/** Capital letters don't matter: whoever corrects "rita Paul" in the file still means the same person. */
const findPerson = (people: readonly Identity[], person: Identity) =>
  people.find(other => toPersonLine(other).toLowerCase() === toPersonLine(person).toLowerCase());
const includesPerson = (people: readonly Identity[], person: Identity) => !!findPerson(people, person);
/** Reads the people from a text of lines that `toPersonLine` has written. */
export const readPersonLines = (administrators: string) =>
  administrators
    .split('\n')
    .filter(Boolean)
    .map(line => {
      const [phone = '', ...names] = line.split(' ');
      return identityIn({ name: names.join(' '), value: phone });
    });

/** Saves the administrators of each branch, its SMS, and which students with unpaid fees it holds back. */
export function saveBranches({ branches }: Institute, inWork: InstituteInWork) {
  const removedPeople: Identity[] = [];
  for (const { name, value } of branches) {
    const branch = findBranch(inWork.id, name);
    removedPeople.push(...saveAdministrators(branch, name, value.administrators.map(identityIn), inWork));
    saveSms(branch, name, value['sms bought'], inWork.report);
    saveHoldingBack(branch, name, value['hold back'], inWork.report);
  }
  // Whoever runs none of the file's branches any more doesn't run those that were added in the app either.
  for (const person of removedPeople.filter(person => !runsAnyBranch(inWork.id, person))) {
    for (const branch of branchesOfApp(inWork.id)) removeAdministrator(branch.id, person);
  }
}
/**
 * Adds and removes the administrators that were added to or removed from the file since it was last applied. All others
 * stay as they are, because administrators are managed in the app too. Returns the people who were removed from the
 * file.
 */
function saveAdministrators(branch: StoredBranch, name: string, inFile: readonly Identity[], inWork: InstituteInWork) {
  const inLastFile = readPersonLines(branch.administrators);
  const addedPeople = inFile.filter(person => !includesPerson(inLastFile, person));
  const removedPeople = inLastFile.filter(person => !includesPerson(inFile, person));
  for (const person of addedPeople) appoint(person, { id: branch.id, name }, inWork);
  for (const person of removedPeople) {
    const wasFound = removeAdministrator(branch.id, person);
    inWork.report.push(
      wasFound
        ? `${nameOf(person)} is no administrator of ${name} any more.`
        : `${nameOf(person)} has another name or number in ${name} by now. The app says who is an administrator there.`,
    );
  }
  for (const person of inFile) {
    const before = findPerson(inLastFile, person);
    if (before && nameOf(before) !== nameOf(person)) correctCapitals(branch.id, nameOf(before), person, inWork.report);
  }
  store.change('institute_branch', { branch: branch.id }, { administrators: inFile.map(toPersonLine).join('\n') });
  return removedPeople;
}
/** Writes an administrator's name as it is written in the file by now, unless the app has changed it meanwhile. */
function correctCapitals(branch: number, nameBefore: string, person: Identity, report: Report) {
  const account = findAdministrator(branch, person);
  if (!account) return;
  const { person: id } = store.one<{ person: number }>('select person from account where id = ?', account)!;
  const { first, last } = identityOf({ id: account, person: id });
  if (nameOf({ first, last, phone: '' }) !== nameBefore) return;
  const name = nameOf(person);
  // Both names are equally long, so the last name begins in the same place.
  const newNames = { first_name: name.slice(0, first.length), last_name: name.slice(first.length + 1) || null };
  store.change('person', id, newNames);
  report.push(`${nameBefore} is called ${name} now.`);
}
/**
 * Makes somebody an administrator of a branch. The administrators of the head branch also run the branches that were
 * added in the app.
 */
function appoint(person: Identity, branch: NamedRow, { id, headBranch, report }: InstituteInWork) {
  const outcome = addAdministrator(branch.id, person);
  if (outcome === 'new') report.push(`${nameOf(person)} is an administrator of ${branch.name}.`);
  if (outcome === 'returned') report.push(`${nameOf(person)} is an administrator of ${branch.name} again.`);
  if (branch.id !== headBranch) return;
  for (const addedBranch of branchesOfApp(id)) addAdministrator(addedBranch.id, person);
}
/**
 * SQL for the administrators with a number and a whole name. The file doesn't say where the last name begins: in the app
 * "Rita Devi Paul" can have the first name "Rita Devi".
 */
const administratorsSql = `account a join person p on p.id = a.person and a.role = '${roles.administrator}'
  and p.phone = ? and lower(${fullNameSql}) = lower(?)`;
/** The id of the account of a present or former administrator of a branch. */
const findAdministrator = (branch: number, person: Identity) =>
  store.one<{ id: number }>(
    `select a.id from ${administratorsSql} where a.branch = ? order by a.active desc, a.id`,
    person.phone,
    nameOf(person),
    branch,
  )?.id;
/** Returns undefined when the person was an administrator already. */
function addAdministrator(branch: number, person: Identity) {
  const account = findAdministrator(branch, person);
  if (account) {
    const wasInactive = store.change('account', { id: account, active: 0 }, { active: 1 });
    return wasInactive ? 'returned' : undefined;
  }
  store.add('account', { person: keepPerson(person), branch, role: roles.administrator, since: now() });
  return 'new';
}
/** Returns the id of the account, or undefined when the branch has no such administrator. */
function removeAdministrator(branch: number, person: Identity) {
  const account = findAdministrator(branch, person);
  if (account) store.change('account', account, { active: 0 });
  return account;
}
/** Branches that were added in the app and that the file doesn't name. */
const branchesOfApp = (organisation: number) =>
  store.all<{ id: number }>(
    'select id from branch where organisation = ? and id not in (select branch from institute_branch)',
    organisation,
  );
/** Whether somebody is an administrator of any branch that the file names. */
const runsAnyBranch = (organisation: number, person: Identity) =>
  !!store.one(
    `select 1 from ${administratorsSql} join branch b on b.id = a.branch join institute_branch i on i.branch = b.id
     where a.active = 1 and b.organisation = ?`,
    person.phone,
    nameOf(person),
    organisation,
  );

/** `bought` counts all SMS that the branch has ever bought, so only the difference to the last file is added. */
function saveSms({ id, sms_bought: boughtBefore }: StoredBranch, name: string, bought: number, report: Report) {
  const difference = bought - boughtBefore;
  if (!difference) return;
  store.run('update branch set sms_left = sms_left + ? where id = ?', difference, id);
  store.change('institute_branch', { branch: id }, { sms_bought: bought });
  report.push(`${name} has ${Math.abs(difference)} ${difference > 0 ? 'more' : 'fewer'} SMS.`);
}
/** Saves which students with unpaid fees are held back. */
function saveHoldingBack(branch: StoredBranch, name: string, rule: BranchEntry['hold back'], report: Report) {
  const amount = rule?.owes ?? null;
  const days = rule?.for ?? 0;
  if (amount === branch.held_from && days === branch.held_after) return;
  store.change('branch', branch.id, { held_from: amount, held_after: days });
  report.push(
    amount ? `${name} holds back who owes ${rupees(amount)} for ${days} days.` : `${name} holds back nobody any more.`,
  );
}

/** The rights that only the file can give, by the names of its lists. `does` describes each right for the report. */
const specialRights = {
  'bus managers': { token: 'chlTrkBtn', does: 'looks after the buses' },
  'website editors': { token: 'websiteBtn', does: 'fills in the website' },
  'exam publishers': { token: 'exmGrpBtn', does: 'publishes the exams' },
} as const;
/** The lists of the file that name people with a special right. */
export const specialLists = Object.keys(specialRights) as (keyof typeof specialRights)[];
/** The staff of a branch, which is found by its name in the file. */
const staffOfBranch = (organisation: number, branch: string) =>
  store.all<{ id: number; access: string | null; phone: string; name: string }>(
    `select a.id, a.access, p.phone, ${fullNameSql} name from account a join person p on p.id = a.person
       join institute_branch i on i.branch = a.branch join branch b on b.id = a.branch
     where b.organisation = ? and i.name = ? and ${isStaffSql('a')} order by a.id`,
    organisation,
    branch,
  );
/** Gives the special rights to the people whom the file names, and takes them from all others. */
export function saveSpecialRights({ branches }: Institute, inWork: InstituteInWork) {
  for (const branch of branches) {
    for (const list of specialLists) saveSpecialRight(list, branch, inWork);
  }
}
type Colleague = ReturnType<typeof staffOfBranch>[number];
const hasNumber = (entry: Entry<string>, { phone }: Colleague) => entry.value === phone;
const hasName = (entry: Entry<string>, { name }: Colleague) =>
  normalName(plainName(entry.name)).toLowerCase() === name.toLowerCase();
/** Whether an entry of the file, such as "Ravi Sen: 9000000002", is about this colleague. */
const isAbout = (entry: Entry<string>, colleague: Colleague) =>
  hasNumber(entry, colleague) && hasName(entry, colleague);
function saveSpecialRight(
  list: keyof typeof specialRights,
  { name: branch, value }: Institute['branches'][number],
  { id: organisation, report, isUnchanged }: InstituteInWork,
) {
  const { token, does } = specialRights[list];
  const staff = staffOfBranch(organisation, branch);
  const entries = value[list];
  // When the office changes a colleague's name or number in the app, the file still has the old one.
  const outdatedEntries = entries.filter(entry => !staff.some(colleague => isAbout(entry, colleague)));
  /**
   * Whether a colleague who has the right is missing in the list only because of a new name or number in the app. While
   * the file is unchanged, there is no other reason.
   */
  const isRenamed = (colleague: Colleague) =>
    isUnchanged || outdatedEntries.some(entry => hasNumber(entry, colleague) || hasName(entry, colleague));
  for (const colleague of staff) {
    const { id, access, name } = colleague;
    const tokens = tokensOf(access);
    const hasRight = tokens.includes(token);
    const isInList = entries.some(entry => isAbout(entry, colleague));
    if (isInList && !hasRight) {
      store.change('account', id, { access: accessText([...tokens, token]) });
      report.push(`${name} ${does} of ${branch}.`);
    }
    if (hasRight && !isInList && !isRenamed(colleague)) {
      store.change('account', id, { access: accessText(tokens.filter(other => other !== token)) });
      report.push(`${name} ${does} of ${branch} no more.`);
    }
  }
}
