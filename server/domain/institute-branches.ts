/** What an institute's file says of each branch: its people, whom it holds back, and the folders of its drive. */
import { rupees } from '../../contract/money.ts';
import { roles } from '../../contract/records.ts';
import { accessText, tokensOf } from '../../contract/rights.ts';
import type { Institute } from '../institute-file.ts';
import { store } from '../store/store.ts';
import { now } from './clock.ts';
import { type InstituteInWork, type NamedRow, type Report, syncRows } from './institute-rows.ts';
import { fullNameSql } from './names.ts';
import { keepPerson, type Names, personOf } from './persons.ts';
import { isStaffSql } from './roles.ts';

type BranchEntry = Institute['branches'][number]['value'];
interface StoredBranch {
  id: number;
  held_from: number | null;
  held_after: number;
  /** The administrators of the last file, a line for each, as `toLine` writes them. */
  administrators: string;
  sms_bought: number;
}
/** A branch by the name that it has in the file. */
const branchNamed = (organisation: number, name: string) =>
  store.one<StoredBranch>(
    `select b.id, b.held_from, b.held_after, i.administrators, i.sms_bought
     from branch b join institute_branch i on i.branch = b.id where b.organisation = ? and i.name = ?`,
    organisation,
    name,
  )!;

/** Somebody whom the file names with a number. */
export function namesIn({ name, value: phone }: { name: string; value: string }): Names {
  const [first = '', ...rest] = name.split(' ');
  return { phone, first, last: rest.join(' ') };
}
const nameOf = ({ first, last }: Names) => `${first} ${last}`.trim();
/** "9000000001 Asha Rao" */
const toLine = (names: Names) => `${names.phone} ${nameOf(names)}`;
export const readLines = (administrators: string) =>
  administrators
    .split('\n')
    .filter(Boolean)
    .map(line => {
      const [value = '', ...name] = line.split(' ');
      return namesIn({ name: name.join(' '), value });
    });

/** First administrators: the app looks after them later, and only what changed in the file is done. */
export function saveAdministrators({ branches }: Institute, place: InstituteInWork) {
  const dismissed: Names[] = [];
  for (const { name, value } of branches) {
    const branch = branchNamed(place.id, name);
    const wanted = value.administrators.map(namesIn);
    const before = readLines(branch.administrators);
    const without = (some: readonly Names[], others: readonly Names[]) =>
      some.filter(one => !others.some(other => toLine(other) === toLine(one)));
    for (const person of without(wanted, before)) appoint(person, { id: branch.id, name }, place);
    for (const person of without(before, wanted)) {
      dismissed.push(person);
      place.report.push(
        dismiss(branch.id, person)
          ? `${nameOf(person)} is no administrator of ${name} any more.`
          : `${nameOf(person)} has another name or number in ${name} by now. The app says who is an administrator there.`,
      );
    }
    saveSms(branch, name, value['sms bought'], place.report);
    saveHolding(branch, name, value['hold back'], place.report);
    store.change('institute_branch', { branch: branch.id }, { administrators: wanted.map(toLine).join('\n') });
  }
  for (const person of dismissed.filter(person => !runsAnyBranch(place.id, person))) {
    for (const added of branchesOfApp(place.id)) dismiss(added.id, person);
  }
}
function appoint(person: Names, branch: NamedRow, { id, headBranch: head, report }: InstituteInWork) {
  const came = admit(branch.id, person);
  if (came === 'new') report.push(`${nameOf(person)} is an administrator of ${branch.name}.`);
  if (came === 'back') report.push(`${nameOf(person)} is an administrator of ${branch.name} again.`);
  if (branch.id !== head) return;
  for (const added of branchesOfApp(id)) admit(added.id, person);
}
/** The account of somebody who is an administrator of a branch, or was. */
const administratorOf = (branch: number, person: Names) =>
  store.one<{ id: number }>(
    'select id from account where person = ? and branch = ? and role = ?',
    personOf(person) ?? 0,
    branch,
    roles.administrator,
  )?.id;
/** Answers how somebody came who did not run the branch until now. */
function admit(branch: number, person: Names) {
  const known = administratorOf(branch, person);
  if (known) return store.change('account', { id: known, active: 0 }, { active: 1 }) ? 'back' : undefined;
  store.add('account', { person: keepPerson(person), branch, role: roles.administrator, since: now() });
  return 'new';
}
function dismiss(branch: number, person: Names) {
  const known = administratorOf(branch, person);
  if (known) store.change('account', known, { active: 0 });
  return known;
}
/**
 * Branches that were added in the app, and that the file does not name: who comes to the head branch runs them too, and
 * who runs no other branch any more leaves them.
 */
const branchesOfApp = (organisation: number) =>
  store.all<{ id: number }>(
    'select id from branch where organisation = ? and id not in (select branch from institute_branch)',
    organisation,
  );
const runsAnyBranch = (organisation: number, person: Names) =>
  !!store.one(
    `select 1 from account a join branch b on b.id = a.branch join institute_branch i on i.branch = b.id
     where a.person = ? and a.role = ? and a.active = 1 and b.organisation = ?`,
    personOf(person) ?? 0,
    roles.administrator,
    organisation,
  );

function saveSms({ id, sms_bought: before }: StoredBranch, name: string, bought: number, report: Report) {
  const more = bought - before;
  if (!more) return;
  store.run('update branch set sms_left = sms_left + ? where id = ?', more, id);
  store.change('institute_branch', { branch: id }, { sms_bought: bought });
  report.push(`${name} has ${Math.abs(more)} ${more > 0 ? 'more' : 'fewer'} SMS.`);
}
function saveHolding(before: StoredBranch, name: string, rule: BranchEntry['hold back'], report: Report) {
  const from = rule?.owes ?? null;
  const after = rule?.for ?? 0;
  if (from === before.held_from && after === before.held_after) return;
  store.change('branch', before.id, { held_from: from, held_after: after });
  report.push(
    from ? `${name} holds back who owes ${rupees(from)} for ${after} days.` : `${name} holds back nobody any more.`,
  );
}

/** Folders of the first level only come, since the app looks after them; those within also go, once they are empty. */
export function saveDriveFolders({ branches }: Institute, { id, report, isUnchanged }: InstituteInWork) {
  for (const { name, value } of branches) {
    const branch = branchNamed(id, name).id;
    for (const folder of value['drive folders']) {
      const known = store.one<{ id: number }>(
        'select id from drive_folder where branch = ? and parent is null and lower(name) = lower(?)',
        branch,
        folder.name,
      )?.id;
      if (!known && isUnchanged) continue;
      if (!known) report.push(`${name} has the folder ${folder.name}.`);
      const parent = known ?? store.add('drive_folder', { branch, name: folder.name, access: forEverybody });
      saveFoldersIn({ branch, parent }, folder.value, report);
    }
  }
}
/** Who sees a folder that the file has made, as the drive keeps it. */
const forEverybody = 'A';
const isEmptyFolder = (id: number) =>
  !store.one('select 1 from drive_file where folder = ? union all select 1 from drive_folder where parent = ?', id, id);
function saveFoldersIn(
  where: { branch: number; parent: number },
  folders: BranchEntry['drive folders'],
  report: Report,
) {
  const wanted = folders.map(({ name }) => ({ name, access: forEverybody }));
  syncRows({ table: 'drive_folder', where, what: 'the folder' }, wanted, report, isEmptyFolder);
  for (const { name, value } of folders) {
    const { id } = store.one<NamedRow>(
      'select id, name from drive_folder where parent = ? and name = ?',
      where.parent,
      name,
    )!;
    saveFoldersIn({ branch: where.branch, parent: id }, value, report);
  }
}

/** Rights that no screen gives. Who comes later has them from the first day. */
const specialRights = {
  'bus managers': { token: 'chlTrkBtn', does: 'looks after the buses' },
  'website editors': { token: 'websiteBtn', does: 'fills in the website' },
  'exam publishers': { token: 'exmGrpBtn', does: 'publishes the exams' },
} as const;
/** The lists of people in the file who have one. */
export const specialLists = Object.keys(specialRights) as (keyof typeof specialRights)[];
export function saveSpecialRights({ branches }: Institute, { id, report, isUnchanged }: InstituteInWork) {
  for (const { name: branch, value } of branches) {
    const staff = store.all<{ id: number; access: string | null; phone: string; name: string }>(
      `select a.id, a.access, p.phone, ${fullNameSql} name from account a join person p on p.id = a.person
         join institute_branch i on i.branch = a.branch join branch b on b.id = a.branch
       where b.organisation = ? and i.name = ? and ${isStaffSql('a')} order by a.id`,
      id,
      branch,
    );
    for (const list of specialLists) {
      const { token, does } = specialRights[list];
      const named = value[list].map(({ name, value: phone }) => `${phone} ${name}`.toLowerCase());
      for (const colleague of staff) {
        const held = tokensOf(colleague.access);
        const isNamed = named.includes(`${colleague.phone} ${colleague.name}`.toLowerCase());
        if (held.includes(token) === isNamed || (isUnchanged && !isNamed)) continue;
        colleague.access = accessText(isNamed ? [...held, token] : held.filter(other => other !== token));
        store.change('account', colleague.id, { access: colleague.access });
        report.push(`${colleague.name} ${does} of ${branch}${isNamed ? '' : ' no more'}.`);
      }
    }
  }
}
