/**
 * Brings an institute in line with its file. What the app's screens make is left alone; prices, exams, grades and polls are
 * as the file says, in each class that the running or a coming academic session has.
 */
import { dirname, join } from 'node:path';
import { orgTypes } from '../../contract/records.ts';
import { type Institute, type Rules, readInstitute, rulesIn } from '../institute-file.ts';
import { log } from '../log.ts';
import { store } from '../store/store.ts';
import { FileFaults } from '../written-file.ts';
import { insertBranch, isBranchNameTaken } from './branches.ts';
import { waitForTurn } from './budget.ts';
import { keepInstitutePage } from './community.ts';
import {
  namesIn,
  readLines,
  saveAdministrators,
  saveDriveFolders,
  saveSpecialRights,
  specialLists,
} from './institute-branches.ts';
import { classesToSet, saveExams, savePolls, savePrices } from './institute-classes.ts';
import type { InstituteInWork, NamedRow, Report } from './institute-rows.ts';
import { keepLogo, readLogo } from './logo.ts';
import { personOf } from './persons.ts';
import { addMissingGroups } from './places.ts';
import { readRules } from './rules.ts';

/** Whether none of an institute's administrators is in the file: then it was copied from there, and kept the number. */
function isOfOtherInstitute(id: number, branches: Institute['branches']) {
  const before = store
    .all<{ administrators: string }>(
      'select i.administrators from institute_branch i join branch b on b.id = i.branch where b.organisation = ?',
      id,
    )
    .flatMap(({ administrators }) => readLines(administrators));
  const listed = branches.flatMap(({ value }) => value.administrators.map(({ value: phone }) => phone));
  return before.length > 0 && !before.some(({ phone }) => listed.includes(phone));
}

/** Makes the institute with its branches, or changes them. The name of a branch is changed in the app. */
function saveInstitute(institute: Institute, report: Report): InstituteInWork {
  const { number, name, kind, worksheets = true, merchant, branches } = institute;
  const id = number.value;
  const before = store.one<{ name: string; type: string; worksheets: number; merchant: string | null }>(
    'select name, type, worksheets, merchant from organisation where id = ?',
    id,
  );
  if (before && before.type !== kind.value) {
    throw new FileFaults([
      `Line ${kind.line}: ${before.name} is a ${before.type === orgTypes.school ? 'school' : 'coaching institute'}, and stays one. Another institute has another number.`,
    ]);
  }
  if (before && before.name !== name && isOfOtherInstitute(id, branches)) {
    throw new FileFaults([
      `Line ${number.line}: ${id} is the number of ${before.name}, which has other administrators. Another institute has another number; to rename this one, leave an administrator as before.`,
    ]);
  }
  if (!before) report.push(`Made the institute ${name}.`);
  else if (before.name !== name) report.push(`${before.name} is called ${name} now.`);
  if (before && before.worksheets !== Number(worksheets))
    report.push(`It has ${worksheets ? '' : 'no '}worksheets${worksheets ? '' : ' any more'}.`);
  if (before && (before.merchant ?? '') !== merchant)
    report.push(merchant ? `People pay online to ${merchant}.` : 'Nobody pays online any more.');
  store.run(
    `insert into organisation(id, name, type, worksheets, merchant) values (?, ?, ?, ?, ?)
     on conflict(id) do update set name = excluded.name, worksheets = excluded.worksheets, merchant = excluded.merchant`,
    id,
    name,
    kind.value,
    Number(worksheets),
    merchant || null,
  );
  keepInstitutePage(id, name);
  saveRules(id, rulesIn(institute), report);
  const known = store.all<NamedRow>(
    `select b.id, coalesce(i.name, b.name) name from branch b left join institute_branch i on i.branch = b.id
     where b.organisation = ? order by b.id`,
    id,
  );
  for (const { name, line } of branches) {
    let branch = known.find(one => one.name === name)?.id;
    if (!branch) {
      const left = known.filter(one => !branches.some(({ name }) => name === one.name));
      const isListed = left.find(one => store.one('select 1 from institute_branch where branch = ?', one.id));
      if (isListed) {
        throw new FileFaults([
          `Line ${line}: The branch "${isListed.name}" is missing and "${name}" is new. Branches get another name in the app; here the old one stays.`,
        ]);
      }
      if (isBranchNameTaken(id, name))
        throw new FileFaults([`Line ${line}: In the app another branch is called "${name}".`]);
      const head = Number(!store.one('select 1 from branch where organisation = ?', id));
      branch = insertBranch(id, name, head);
      report.push(`Made the branch ${name}.`);
    }
    // A branch that the app has added comes without any SMS.
    store.run(
      `insert into institute_branch(branch, name, sms_bought) select id, ?, sms_left from branch where id = ?
       on conflict do nothing`,
      name,
      branch,
    );
  }
  const listed = store.all<{ name: string }>(
    'select i.name from institute_branch i join branch b on b.id = i.branch where b.organisation = ? order by b.id',
    id,
  );
  for (const { name } of listed.filter(one => !branches.some(({ name }) => name === one.name)))
    report.push(`The branch ${name} is not in the file any more. It stays as it is, with its administrators.`);
  addMissingGroups(id);
  const { id: head } = store.one<{ id: number }>(
    'select id from branch where organisation = ? order by head desc, id limit 1',
    id,
  )!;
  return { id, headBranch: head, report };
}

/** Without the lines in which something stands: an empty line above it changes nothing. */
const asText = (said: unknown) => JSON.stringify(said, (name, value) => (name === 'line' ? undefined : value));
function saveRules(id: number, rules: Rules, report: Report) {
  const { before } = store.one<{ before: string }>('select rules before from organisation where id = ?', id)!;
  const known = readRules(before);
  const changed = (Object.keys(rules) as (keyof Rules)[]).filter(name => asText(rules[name]) !== asText(known[name]));
  if (!changed.length) return;
  store.run('update organisation set rules = ? where id = ?', asText(rules), id);
  report.push(`As the file says from now on: ${changed.join(', ')}.`);
}

/** Tells what waits for classes, subjects and people, which the app's screens make. */
function reportAwaited(
  { 'class prices': prices, 'term exams': exams, 'graded subjects': graded, polls, branches }: Institute,
  { headBranch: head, report }: InstituteInWork,
) {
  const classes = classesToSet(head);
  const waiting = [...exams.map(({ name }) => `the exam ${name}`), ...(prices.length ? ['the class prices'] : [])];
  if (!classes.length && waiting.length)
    report.push(`There are no classes yet. They get ${waiting.join(', ')} as soon as the app has them.`);
  const subjects = store.all<NamedRow>(
    'select s.id, s.name from subject s join class c on c.id = s.class where c.branch = ?',
    head,
  );
  const missing = (known: readonly NamedRow[], names: readonly string[]) =>
    [...new Set(names)].filter(name => name && !known.some(one => one.name === name));
  const awaited = [
    ...missing(classes, [
      ...prices.flatMap(({ classes }) => classes),
      ...exams.flatMap(({ value }) => value.classes),
      ...polls.map(one => one.class),
    ]).map(name => `class ${name}`),
    ...missing(subjects, [
      ...graded.value,
      ...exams.flatMap(({ value }) => value['other maximum'].map(({ name }) => name)),
    ]).map(name => `subject ${name}`),
  ];
  for (const { value } of branches) {
    for (const person of specialLists.flatMap(list => value[list])) {
      if (!personOf(namesIn(person))) awaited.push(person.name);
    }
  }
  if (awaited.length) {
    report.push(
      `Not there yet: ${[...new Set(awaited)].join(', ')}. What the file says of them follows once they are.`,
    );
  }
}

/** The parts of a file, in the order in which they are applied. */
const parts = {
  folders: saveDriveFolders,
  administrators: saveAdministrators,
  specialRights: saveSpecialRights,
  prices: savePrices,
  exams: saveExams,
  polls: savePolls,
};
type Part = keyof typeof parts;
const allParts = Object.keys(parts) as Part[];
/** The parts that name classes, subjects or people of the app. */
const followingParts: readonly Part[] = ['specialRights', 'prices', 'exams', 'polls'];
/** What the file says for a part, wherever it stands there. */
const sayings = ({ polls, grades, branches, ...file }: Institute) => {
  const said = {
    folders: branches.map(({ name, value }) => [name, value['drive folders']]),
    administrators: '',
    specialRights: branches,
    prices: [file['fee names'], file['class prices']],
    exams: [file['graded subjects'], grades, file['term exams']],
    polls,
  };
  return (part: Part) => asText(said[part]);
};
const textBefore = (organisation: number) =>
  store.one<{ text: string }>('select text from institute_file where organisation = ?', organisation)?.text;
/** Tells of each part whether the file says the same as the one before. */
function comparedWithLast(institute: Institute, text: string): (part: Part) => boolean {
  const before = textBefore(institute.number.value);
  if (before === text) return () => true;
  try {
    const old = sayings(readInstitute(before ?? '', false));
    const own = sayings(institute);
    return part => old(part) === own(part);
  } catch {
    // There was no file yet, or it is of an earlier version.
    return () => false;
  }
}
/** The academic session of an institute that runs. */
const runningSessionSql = (organisation: string) =>
  `(select y.id from running_session y join branch b on b.id = y.branch where b.organisation = ${organisation} and b.head = 1)`;
/** Applies a file, and answers what was done. A file with a fault changes nothing. */
export function applyInstitute(text: string, only = allParts as readonly Part[], isNew = true) {
  const institute = readInstitute(text, isNew);
  return store.transaction(() => {
    const report: Report = [];
    const isSame = comparedWithLast(institute, text);
    const place = saveInstitute(institute, report);
    for (const part of only) parts[part](institute, { ...place, isUnchanged: isSame(part) });
    reportAwaited(institute, place);
    store.run(
      `insert into institute_file(organisation, text, session) values (@id, @text, ${runningSessionSql('@id')})
       on conflict(organisation) do update set text = excluded.text, session = excluded.session`,
      { id: institute.number.value, text },
    );
    // Classes of the next year have the same names.
    return [...new Set(report)];
  }, institute.number.value);
}

/** Applies the file at a path, with the logo that lies beside it. */
export function applyFile(path: string, text: string, only?: readonly Part[]) {
  const { number, logo } = readInstitute(text);
  const picture = logo.value && readLogo(join(dirname(path), logo.value));
  if (picture === undefined) {
    throw new FileFaults([
      `Line ${logo.line}: "${logo.value}" is no picture beside this file, PNG, JPEG or WebP with up to 200 KB.`,
    ]);
  }
  return store.transaction(() => {
    const report = applyInstitute(text, only);
    if (keepLogo(number.value, picture)) report.push(picture ? 'Its logo is new.' : 'It has no logo any more.');
    return report;
  }, number.value);
}

/** Classes, subjects and sessions come by the app: what the file says of them follows at once. */
export function reapplyFile(organisation: number) {
  const text = textBefore(organisation);
  try {
    if (text) applyInstitute(text, followingParts, false);
  } catch (error) {
    // This version may ask for more than the one that took the file: whoever applies it again is told.
    if (!(error instanceof FileFaults)) throw error;
    log('refused', { where: 'institute file', organisation });
  }
}
/** A year may have begun while no server ran. Whoever calls meanwhile gets a turn after each institute. */
export async function reapplyFilesAfterSessionChange() {
  const turned = store.all<{ id: number }>(
    `select f.organisation id from institute_file f where coalesce(f.session, 0) <> coalesce(${runningSessionSql('f.organisation')}, 0)`,
  );
  for (const { id } of turned) {
    await waitForTurn('institutes');
    reapplyFile(id);
  }
}

export const hasWorksheets = (id: string) =>
  !!store.one('select 1 from organisation where id = ? and worksheets = 1', id);
