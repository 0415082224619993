/**
 * Applies the file that describes an institute. The file sets only what the app's screens can't, such as prices, exams,
 * grades and polls. Prices are set for the classes of the running academic session and of later ones, exams and polls
 * only for those of the running session.
 */
import { dirname, join } from 'node:path';
import { orgTypes, roles } from '../../contract/records.ts';
import { type Institute, type Rules, readInstitute, rulesIn } from '../institute-file.ts';
import { log } from '../log.ts';
import { store } from '../store/store.ts';
import { FileFaults } from '../written-file.ts';
import { insertBranch, isBranchNameTaken } from './branches.ts';
import { waitForTurn } from './budget.ts';
import { keepInstitutePage } from './community.ts';
import { identityIn, readPersonLines, saveBranches, saveSpecialRights, specialLists } from './institute-branches.ts';
import {
  classesToSet,
  saveExams,
  saveFeeNames,
  saveGradedSubjects,
  saveGrades,
  savePrices,
} from './institute-classes.ts';
import { saveDriveFolders } from './institute-drive.ts';
import { savePolls } from './institute-polls.ts';
import type { InstituteInWork, NamedRow, Report } from './institute-rows.ts';
import { keepLogo, readLogo } from './logo.ts';
import { personOf } from './persons.ts';
import { addMissingGroups } from './places.ts';
import { readRules } from './rules.ts';

/**
 * Whether the file has none of the administrators that the institute with its number had so far. Then somebody has
 * copied the file of that institute for another one and forgotten to change the number.
 */
function isOfOtherInstitute(id: number, branches: Institute['branches']) {
  const administratorsBefore = store
    .all<{ administrators: string }>(
      'select i.administrators from institute_branch i join branch b on b.id = i.branch where b.organisation = ?',
      id,
    )
    .flatMap(({ administrators }) => readPersonLines(administrators));
  const phonesInFile = branches.flatMap(({ value }) => value.administrators.map(({ value: phone }) => phone));
  return administratorsBefore.length > 0 && !administratorsBefore.some(({ phone }) => phonesInFile.includes(phone));
}

/** Adds a branch of the file that the institute doesn't have yet, and returns its id. */
function addBranch(
  institute: Institute,
  { name, line }: Institute['branches'][number],
  storedBranches: readonly NamedRow[],
  report: Report,
) {
  const organisation = institute.number.value;
  const wasInEarlierFile = ({ id }: NamedRow) => store.one('select 1 from institute_branch where branch = ?', id);
  const isInFile = (stored: NamedRow) => institute.branches.some(branch => branch.name === stored.name);
  // When a branch of an earlier file is missing in this one, somebody has probably tried to rename it there.
  const renamed = storedBranches.find(stored => !isInFile(stored) && wasInEarlierFile(stored));
  if (renamed) {
    throw new FileFaults([
      `Line ${line}: The branch "${renamed.name}" is missing and "${name}" is new. Branches get another name in the app; here the old one stays.`,
    ]);
  }
  if (isBranchNameTaken(organisation, name))
    throw new FileFaults([`Line ${line}: In the app another branch is called "${name}".`]);
  const isHead = !store.one('select 1 from branch where organisation = ?', organisation);
  const branch = insertBranch(organisation, name, isHead);
  report.push(`Made the branch ${name}.`);
  return branch;
}

/** A row of the table `organisation`. */
interface StoredInstitute {
  name: string;
  /** One of `orgTypes`. */
  type: string;
  /** 1 if students can open worksheets from the list of accounts, 0 if they get them only as homework. */
  worksheets: number;
  /** The institute's name at the bank. Null when nobody can pay online. */
  merchant: string | null;
}
const kindText = (type: string) => (type === orgTypes.school ? 'school' : 'coaching institute');
/** Reports what the file changes about the institute itself. Worksheets are on unless the file says no. */
function reportChanges(
  stored: StoredInstitute,
  { name, kind, worksheets = true, merchant }: Institute,
  report: Report,
) {
  if (stored.name !== name) report.push(`${stored.name} is called ${name} now.`);
  if (stored.type !== kind.value) report.push(`It is a ${kindText(kind.value)} now.`);
  if (stored.worksheets !== Number(worksheets))
    report.push(worksheets ? 'It has worksheets.' : 'It has no worksheets any more.');
  if ((stored.merchant ?? '') !== merchant)
    report.push(merchant ? `People pay online to ${merchant}.` : 'Nobody pays online any more.');
}
/**
 * Whether an institute has classes, courses, sessions or people beside its administrators. Until then it can still become
 * a school or a coaching institute, for somebody who has copied the file of the other kind.
 */
const isSetUp = (id: number) =>
  !!store.one(
    `select 1 from branch b where b.organisation = :id and (
       exists (select 1 from class where branch = b.id) or exists (select 1 from academic_session where branch = b.id)
       or exists (select 1 from account where branch = b.id and role <> '${roles.administrator}'))`,
    { id },
  );
/** Refuses a file that has the number of another institute. */
function checkNumber(stored: StoredInstitute, { number, name, kind, branches }: Institute) {
  if (stored.type !== kind.value && isSetUp(number.value)) {
    throw new FileFaults([
      `Line ${kind.line}: ${stored.name} is a ${kindText(stored.type)}, and stays one. Another institute has another number.`,
    ]);
  }
  if (stored.name !== name && isOfOtherInstitute(number.value, branches)) {
    throw new FileFaults([
      `Line ${number.line}: ${number.value} is the number of ${stored.name}, which has other administrators. Another institute has another number; to rename this one, leave an administrator as before.`,
    ]);
  }
}
/** Adds or changes the institute itself, and adds its new branches. Branches can be renamed only in the app. */
function saveInstitute(institute: Institute, report: Report): InstituteInWork {
  const { number, name, kind, worksheets = true, merchant } = institute;
  const id = number.value;
  const stored = store.one<StoredInstitute>(
    'select name, type, worksheets, merchant from organisation where id = ?',
    id,
  );
  if (stored) {
    checkNumber(stored, institute);
    reportChanges(stored, institute, report);
  } else {
    report.push(`Made the institute ${name}.`);
  }
  store.run(
    `insert into organisation(id, name, type, worksheets, merchant) values (?, ?, ?, ?, ?)
     on conflict(id) do update set name = excluded.name, type = excluded.type, worksheets = excluded.worksheets,
       merchant = excluded.merchant`,
    id,
    name,
    kind.value,
    Number(worksheets),
    merchant || null,
  );
  keepInstitutePage(id, name);
  saveRules(id, rulesIn(institute), report);
  addNewBranches(institute, report);
  reportLeftOutBranches(institute, report);
  addMissingGroups(id);
  const { id: headBranch } = store.one<{ id: number }>(
    'select id from branch where organisation = ? order by head desc, id limit 1',
    id,
  )!;
  return { id, headBranch, report };
}
/** Adds the branches that are new in the file. */
function addNewBranches(institute: Institute, report: Report) {
  const { number, branches } = institute;
  const id = number.value;
  // A branch of an earlier file is found by its name there, even if it was renamed in the app. These branches come
  // first, because another branch may have got the old name in the app.
  const storedBranches = store.all<NamedRow>(
    `select b.id, coalesce(i.name, b.name) name from branch b left join institute_branch i on i.branch = b.id
     where b.organisation = ? order by case when i.branch is null then 1 else 0 end, b.id`,
    id,
  );
  for (const branch of branches) {
    const stored = storedBranches.find(({ name }) => name === branch.name);
    const branchId = stored?.id ?? addBranch(institute, branch, storedBranches, report);
    // What the branch has left counts as bought by the file, so that `saveSms` adds only what the file names beyond it.
    store.run(
      `insert into institute_branch(branch, name, sms_bought) select id, ?, sms_left from branch where id = ?
       on conflict do nothing`,
      branch.name,
      branchId,
    );
  }
}
/**
 * Reports the branches that were in an earlier file and are missing in this one, and a head branch that is not the first
 * one any more: it keeps the classes of all branches, so no other can take its place.
 */
function reportLeftOutBranches({ number, branches }: Institute, report: Report) {
  const branchesOfFiles = store.all<{ name: string; head: number }>(
    'select i.name, b.head from institute_branch i join branch b on b.id = i.branch where b.organisation = ? order by b.id',
    number.value,
  );
  for (const { name, head } of branchesOfFiles) {
    const place = branches.findIndex(branch => branch.name === name);
    if (place < 0)
      report.push(`The branch ${name} is not in the file any more. It stays as it is, with its administrators.`);
    if (place > 0 && head) report.push(`${name} stays the head branch, wherever it stands in the file.`);
  }
}

/**
 * A part of the file as JSON. Line numbers are left out, so that an empty line above the part doesn't make it
 * different.
 */
const toJson = (part: unknown) => JSON.stringify(part, (name, value) => (name === 'line' ? undefined : value));
/** Stores the rules, which are settings for the app's screens, and reports which of them have changed. */
function saveRules(id: number, rules: Rules, report: Report) {
  const { stored } = store.one<{ stored: string }>('select rules stored from organisation where id = ?', id)!;
  const rulesBefore = readRules(stored);
  const changed = (Object.keys(rules) as (keyof Rules)[]).filter(
    name => toJson(rules[name]) !== toJson(rulesBefore[name]),
  );
  if (!changed.length) return;
  store.run('update organisation set rules = ? where id = ?', toJson(rules), id);
  report.push(`As the file says from now on: ${changed.join(', ')}.`);
}

/** The classes, subjects and people that the file names and that nobody has added in the app yet, as "class 7". */
function findMissingRecords(
  { 'class prices': prices, 'term exams': exams, 'graded subjects': graded, activities, polls, branches }: Institute,
  classes: ReturnType<typeof classesToSet>,
  headBranch: number,
) {
  const subjects = store.all<NamedRow>(
    'select s.id, s.name from subject s join class c on c.id = s.class where c.branch = ?',
    headBranch,
  );
  const findMissing = (stored: readonly NamedRow[], names: readonly string[]) =>
    [...new Set(names)].filter(name => name && !stored.some(row => row.name === name));
  const classNames = [
    ...prices.flatMap(({ classes }) => classes),
    ...exams.flatMap(({ value }) => value.classes),
    ...polls.map(poll => poll.class),
    // Activities also find a class by its name in the file when it was renamed in the app. Prices, exams and polls need
    // the new name.
    ...activities
      .flatMap(({ value }) => value.classes)
      .filter(name => !classes.some(({ nameInFile }) => nameInFile === name)),
  ];
  const subjectNames = [
    ...graded.value,
    ...exams.flatMap(({ value }) => value['other maximum'].map(({ name }) => name)),
  ];
  const missing = [
    ...findMissing(classes, classNames).map(name => `class ${name}`),
    ...findMissing(subjects, subjectNames).map(name => `subject ${name}`),
  ];
  for (const { value } of branches) {
    for (const person of specialLists.flatMap(list => value[list])) {
      if (!personOf(identityIn(person))) missing.push(person.name);
    }
  }
  return [...new Set(missing)];
}
/** Reports which parts of the file have to wait until somebody adds classes, subjects or people in the app. */
function reportMissingRecords(institute: Institute, { headBranch, report }: InstituteInWork) {
  const { 'class prices': prices, 'term exams': exams } = institute;
  const classes = classesToSet(headBranch);
  const partsForClasses = [
    ...exams.map(({ name }) => `the exam ${name}`),
    ...(prices.length ? ['the class prices'] : []),
  ];
  if (!classes.length && partsForClasses.length)
    report.push(`There are no classes yet. They get ${partsForClasses.join(', ')} as soon as the app has them.`);
  const missing = findMissingRecords(institute, classes, headBranch);
  if (missing.length)
    report.push(`Not there yet: ${missing.join(', ')}. What the file says of them follows once they are.`);
}

/** The functions that save the parts of a file, in the order in which they run. */
const parts = {
  folders: saveDriveFolders,
  branches: saveBranches,
  specialRights: saveSpecialRights,
  feeNames: saveFeeNames,
  prices: savePrices,
  grades: saveGrades,
  gradedSubjects: saveGradedSubjects,
  exams: saveExams,
  polls: savePolls,
};
export type Part = keyof typeof parts;
const allParts = Object.keys(parts) as Part[];
/** Parts that name classes, subjects or people. They are applied again whenever the app adds one of these. */
const partsWithAppRecords: readonly Part[] = ['specialRights', 'prices', 'gradedSubjects', 'exams', 'polls'];
/** The fields of the file that belong to each part. */
const fieldsByPart = ({ polls, grades, branches, ...file }: Institute): Record<Part, unknown> => ({
  folders: branches.map(({ name, value }) => [name, value['drive folders']]),
  // This part always counts as unchanged, because `saveBranches` itself compares each branch with the last file.
  branches: '',
  specialRights: branches.map(({ name, value }) => [name, ...specialLists.map(list => value[list])]),
  feeNames: file['fee names'],
  prices: file['class prices'],
  grades,
  gradedSubjects: file['graded subjects'],
  exams: file['term exams'],
  polls,
});
/** The text of an institute's file as it was last applied. */
const lastTextOf = (organisation: number) =>
  store.one<{ text: string }>('select text from institute_file where organisation = ?', organisation)?.text;
/** The institute's file as it was last applied. `text` is the text of the new file. */
function readLastFile(institute: Institute, text: string) {
  const lastText = lastTextOf(institute.number.value);
  if (lastText === text) return institute;
  try {
    return readInstitute(lastText ?? '', { isNew: false });
  } catch {
    // There was no file before, or this version can't read it any more.
    return undefined;
  }
}
/** The parts that are the same as when the file was last applied. */
function findUnchangedParts(institute: Institute, lastFile: Institute | undefined): readonly Part[] {
  if (!lastFile) return [];
  const fieldsBefore = fieldsByPart(lastFile);
  const fields = fieldsByPart(institute);
  return allParts.filter(part => toJson(fieldsBefore[part]) === toJson(fields[part]));
}
/** SQL for the id of an institute's running academic session. `organisation` is a column or parameter, as ":id". */
const runningSessionSql = (organisation: string) =>
  `(select r.id from running_session r join branch b on b.id = r.branch
    where b.organisation = ${organisation} and b.head = 1)`;
/**
 * Applies the text of a file, or only some parts of it, and returns a report of the changes. A file with a mistake
 * changes nothing. `isNew` is false for a file that was applied before.
 */
export function applyInstitute(text: string, only: readonly Part[] = allParts, { isNew = true } = {}) {
  const institute = readInstitute(text, { isNew });
  return store.transaction(() => {
    const report: Report = [];
    const lastFile = readLastFile(institute, text);
    const unchangedParts = findUnchangedParts(institute, lastFile);
    const inWork = { ...saveInstitute(institute, report), lastFile };
    // Unchanged parts are applied too, because classes or people that they name may have been added in the app since.
    for (const part of only) parts[part](institute, { ...inWork, isUnchanged: unchangedParts.includes(part) });
    reportMissingRecords(institute, inWork);
    // `reapplyFilesAfterSessionChange` compares the stored session with the running one.
    store.run(
      `insert into institute_file(organisation, text, session) values (:id, :text, ${runningSessionSql(':id')})
       on conflict(organisation) do update set text = excluded.text, session = excluded.session`,
      { id: institute.number.value, text },
    );
    // Classes of this year and the next have the same names, so they report the same sentences.
    return [...new Set(report)];
  }, institute.number.value);
}

/** Applies the file at this path, with the logo from the same folder. */
export function applyFile(path: string, text: string, only?: readonly Part[]) {
  const { number, logo } = readInstitute(text);
  // `picture` is empty when the file names no logo, and undefined when the picture can't be used.
  const picture = logo.value && readLogo(join(dirname(path), logo.value));
  if (picture === undefined) {
    throw new FileFaults([
      `Line ${logo.line}: "${logo.value}" is not a picture beside this file, in PNG, JPEG or WebP and with up to 200 KB.`,
    ]);
  }
  return store.transaction(() => {
    const report = applyInstitute(text, only);
    if (keepLogo(number.value, picture)) report.push(picture ? 'Its logo is new.' : 'It has no logo any more.');
    return report;
  }, number.value);
}

/** To be called when the app has added or changed classes, subjects, people or sessions, which the file may name. */
export function reapplyFile(organisation: number) {
  const text = lastTextOf(organisation);
  try {
    if (text) applyInstitute(text, partsWithAppRecords, { isNew: false });
  } catch (error) {
    // This version can't read a file that an earlier one accepted. The person who next applies the file reads why.
    if (!(error instanceof FileFaults)) throw error;
    log('refused', { where: 'institute file', organisation });
  }
}
/**
 * Applies the files of institutes whose academic session has changed while no server was running. After each institute
 * the server first answers the calls that have come in meanwhile.
 */
export async function reapplyFilesAfterSessionChange() {
  const institutes = store.all<{ id: number }>(
    `select f.organisation id from institute_file f where coalesce(f.session, 0) <> coalesce(${runningSessionSql('f.organisation')}, 0)`,
  );
  for (const { id } of institutes) {
    await waitForTurn('institutes');
    reapplyFile(id);
  }
}

/** Whether the institute's students can open worksheets from the list of accounts. */
export const hasWorksheets = (organisation: string) =>
  !!store.one('select 1 from organisation where id = ? and worksheets = 1', organisation);
