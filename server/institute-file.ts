/**
 * Reads the file that describes an institute. It has everything about the institute that no screen of the app can set.
 * The person who runs the server writes it by hand, so each mistake is reported with its line. `demo/institutes` has
 * examples.
 */
import { LineCounter, type Node, parseDocument } from 'yaml';
import { isDay } from '../contract/dates.ts';
import { worksheetsOnlyInstitute } from '../contract/deployment.ts';
import { paise } from '../contract/money.ts';
import { isPhone, phoneNumber } from '../contract/phones.ts';
import { type OrgType, orgTypes } from '../contract/records.ts';
import { areaCount } from '../contract/services/meetings.ts';
import {
  type Entry,
  FileFaults,
  isMissing,
  list,
  name,
  namedEntries,
  nameList,
  optional,
  ParsedFile,
  type ReadNode,
  record,
  text,
  type ValuesOf,
  value,
  withLine,
} from './written-file.ts';

const wholeNumber = value('a whole number', text => (/^\d{1,9}$/.test(text) ? Number(text) : undefined));
const percent = value('a percentage', text =>
  /^\d{1,3}(\.\d+)?$/.test(text) && Number(text) <= 100 ? Number(text) : undefined,
);
const inRupees = 'an amount in rupees, such as 5000 or 1200.50';
const amount = value(inRupees, paise);
/** An amount above zero. */
const price = value(inRupees, text => paise(text) || undefined);
const numberOfDays = value('a number of days, such as "30 days"', text => {
  const match = /^(\d{1,3})( days?)?$/.exec(text);
  return match ? Number(match[1]) : undefined;
});
const day = value('a day, such as 2027-03-31', text => (isDay(text) ? text : undefined));
const resultParts = ['marks', 'highest', 'grade points', 'grades', 'remarks'] as const;
const resultPart = value(`one of ${resultParts.join(', ')}`, text => resultParts.find(part => part === text));
const phone = value('a mobile number of ten digits', text => {
  const number = phoneNumber(text);
  return isPhone(number) ? number : undefined;
});
const yesNo = value('"yes" or "no"', text => ({ yes: true, no: false, true: true, false: false })[text.toLowerCase()]);

/** Names of classes. An empty list stands for all classes. */
const classes = optional(nameList, []);

/** Settings for the app's screens, which are stored as a record and not in tables of their own. */
const rules = {
  /** Whether the institute has a website that the server shows. */
  website: optional(yesNo, true),
  /** Whether the attendance of classes says who came late. */
  'late marks': optional(yesNo, true),
  'teachers call students': optional(yesNo, true),
  'students ask questions': optional(yesNo, true),
  /** The banks that the fee counter offers for cheques and drafts. It always offers "other" as well. */
  banks: nameList,
  /** Which parts of their results students see. Without "marks" they see only grades. */
  'results show': optional(list(resultPart), [...resultParts]),
  /** Trips and other activities, which students can pay for online apart from the fee. */
  activities: namedEntries(record({ about: optional(text, ''), amount: price, classes, until: optional(day, '') })),
};
export type Rules = ValuesOf<typeof rules>;
/** The rules of an institute whose file has none of them. Reading them from a missing node gives each its default. */
export const usualRules = record(rules)(undefined, new ParsedFile(new LineCounter()));

type Folders = Entry<Folders>[];
/** Stands where no more folders may follow. */
const noFolders: ReadNode<Folders> = (node, file) => {
  if (!isMissing(node)) file.refuse(node, 'A folder can be inside two others at most.');
  return [];
};
/** Reads the names of folders, each with the folders inside it: "2026", in it "Class 7", and in this "Maths". */
const folders = namedEntries(namedEntries(namedEntries(noFolders)));

const institute = record({
  /** The institute's id. It never changes, because a changed file finds its institute by this number. */
  number: withLine(value('a whole number above 0', text => (/^[1-9]\d{0,8}$/.test(text) ? Number(text) : undefined))),
  name,
  kind: withLine(value('"school" or "coaching"', text => (orgTypes as Partial<Record<string, OrgType>>)[text])),
  /**
   * Whether the institute has worksheets. Without this line it has them. Only an institute with the number
   * `worksheetsOnlyInstitute` needs the line. Its students see nothing but worksheets, so whoever takes this number has to
   * confirm with "worksheets: yes" that this is meant.
   */
  worksheets: optional(yesNo, undefined),
  ...rules,
  // This replaces the rule of the same name, because `checkCoaching` needs the line.
  'late marks': withLine(rules['late marks']),
  /** The file name of a picture in the same folder as this file. */
  logo: withLine(optional(name, '')),
  /** The institute's name at the bank. Without one, nobody can pay online. */
  merchant: optional(name, ''),
  branches: namedEntries(
    record({
      administrators: namedEntries(phone),
      'bus managers': namedEntries(phone),
      /** Colleagues who can edit the website. Administrators always can. */
      'website editors': namedEntries(phone),
      /** Colleagues who can publish exams. Those who manage all courses always can. */
      'exam publishers': namedEntries(phone),
      'drive folders': folders,
      /** How many SMS the branch has bought since it began. After buying 500 more, the number is raised by 500. */
      'sms bought': optional(wholeNumber, 1000),
      /** Students who have owed this amount for so many days can open only the Activity page, and can't sit exams. */
      'hold back': optional(record({ owes: price, for: numberOfDays }), undefined),
    }),
  ),
  'fee names': nameList,
  'class prices': list(record({ classes, 'new students': namedEntries(amount), 'every year': namedEntries(amount) })),
  /** Subjects in which teachers give grades instead of marks. */
  'graded subjects': withLine(nameList),
  grades: namedEntries(record({ from: percent, to: percent, point: wholeNumber, remark: optional(text, '') })),
  'term exams': namedEntries(
    record({
      classes,
      /** The maximum marks in theory. */
      marks: wholeNumber,
      /** The maximum marks of the practical part. */
      practical: optional(wholeNumber, 0),
      /** The subjects that have another maximum than theory and practical part together, as "Science Practical: 30". */
      'other maximum': namedEntries(wholeNumber),
      'teachers enter marks': optional(yesNo, false),
      'students see results': optional(yesNo, false),
    }),
  ),
  /** The areas, as "Homework", in which teachers can rate students before they meet the parents. */
  'rating areas': withLine(nameList),
  polls: list(
    record({
      text: withLine(text),
      branch: withLine(optional(name, '')),
      class: optional(name, ''),
      open: optional(yesNo, true),
      questions: namedEntries(nameList),
    }),
  ),
});
export type Institute = ReturnType<typeof institute>;

/**
 * Picks the rules from all that an institute's file says. "late marks" was read together with its line, but the rules
 * have only its value.
 */
export const rulesIn = ({ 'late marks': late, ...institute }: Institute) => {
  const values: Partial<Rules> = { ...institute, 'late marks': late.value };
  return Object.fromEntries(Object.keys(rules).map(name => [name, values[name as keyof Rules]])) as Rules;
};

/** The reader's own messages are for programmers. These say what somebody has to write instead, by the mistake's code. */
const textsOfFaults: Partial<Record<string, string>> = {
  MULTILINE_IMPLICIT_KEY: 'Each name needs a colon and a space behind it, as in "name: Hill School".',
  BLOCK_AS_IMPLICIT_KEY:
    'A text that contains a colon needs quotes, and each line has to begin exactly below the others of its kind.',
  DUPLICATE_KEY: 'This name is listed twice.',
};

/**
 * Reads an institute's file, or throws a `FileFaults`. `isNew` is false for a file that was applied before. Such a file
 * skips `check`, because an earlier version of the app may have accepted it with fewer checks.
 */
export function readInstitute(content: string, { isNew = true } = {}): Institute {
  const lines = new LineCounter();
  const document = parseDocument(content, { lineCounter: lines, prettyErrors: false });
  const file = new ParsedFile(lines);
  for (const { pos, code, message } of document.errors)
    file.faults.push({ line: lines.linePos(pos[0]).line, text: textsOfFaults[code] ?? message });
  const result = file.faults.length ? undefined : institute(document.contents as Node, file);
  // `check` needs a file without mistakes, because a value with a mistake was read as undefined.
  if (result && isNew && !file.faults.length) check(result, (line, text) => file.faults.push({ line, text }));
  if (file.faults.length)
    throw new FileFaults(file.faults.sort((a, b) => a.line - b.line).map(({ line, text }) => `Line ${line}: ${text}`));
  return result!;
}

/** Reports a mistake in a line. */
type Refuse = (line: number, text: string) => void;
/** Whether two lists of classes have a class in common. An empty list stands for all classes. */
const overlap = (some: readonly string[], others: readonly string[]) =>
  !some.length || !others.length || some.some(className => others.includes(className));

/** Checks that there is exactly one grade for each percentage from 0 to 100. */
function checkGrades(grades: Institute['grades'], refuse: Refuse) {
  /** Percentages have two decimals, so after a grade that ends at 50 the next one begins at 50.01. */
  const step = 0.01;
  /** Sums of decimal numbers are not exact: smaller differences than this don't count. */
  const tolerance = 0.001;
  let before: Institute['grades'][number] | undefined;
  for (const grade of [...grades].sort((a, b) => a.value.from - b.value.from)) {
    const { line, name, value } = grade;
    const expectedStart = before ? before.value.to + step : 0;
    if (value.from > value.to) refuse(line, `The grade ${name} ends before it begins.`);
    else if (before && value.from < expectedStart - tolerance)
      refuse(line, `The grades ${before.name} and ${name} have marks in common.`);
    else if (value.from > expectedStart + tolerance) {
      const end = Number((value.from - step).toFixed(2));
      const gap = before
        ? `Between ${before.value.to} and ${value.from} percent there is no grade: ${before.name} ends at ${end}.`
        : `Below ${value.from} percent there is no grade: the lowest one begins at 0.`;
      refuse(line, gap);
    }
    before = grade;
  }
  if (before && before.value.to < 100) refuse(before.line, 'The highest grade has to end at 100.');
}
/** Checks that no class has two prices with the same name. */
function checkPrices(prices: Institute['class prices'], refuse: Refuse) {
  const allPrices = prices.flatMap(one =>
    [...one['new students'], ...one['every year']].map(({ line, name }) => ({ line, name, classes: one.classes })),
  );
  for (const [index, { line, name, classes }] of allPrices.entries()) {
    const other = allPrices.slice(0, index).find(one => one.name === name && overlap(one.classes, classes));
    if (other) refuse(line, `The price ${name} is already in line ${other.line}, for the same class.`);
  }
}

/** Fields of a branch that only schools can have, because coaching institutes have no screens for them. */
const schoolsOnly = ['bus managers', 'website editors', 'drive folders'] as const;
/** Checks that a coaching institute's file has nothing that only schools can have. */
function checkCoaching(
  { activities, branches, 'class prices': prices, 'rating areas': areas, 'late marks': late }: Institute,
  refuse: Refuse,
) {
  if (!late.value) refuse(late.line, 'Only a school can do without late marks.');
  const schoolsEntries = [
    { what: 'activities', entries: activities },
    // In a coaching institute each batch has its own prices, which the office enters in the app.
    { what: 'class prices', entries: prices.flatMap(one => [...one['new students'], ...one['every year']]) },
    { what: 'rating areas', entries: areas.value.length ? [areas] : [] },
    ...branches.flatMap(({ value }) => schoolsOnly.map(what => ({ what, entries: value[what] }))),
  ];
  for (const { what, entries } of schoolsEntries) {
    if (entries[0]) refuse(entries[0].line, `Only a school has ${what}.`);
  }
}

/** Checks that there is a branch with an administrator, and that no two branches have the same name. */
function checkBranches(branches: Institute['branches'], refuse: Refuse) {
  if (!branches.length) refuse(1, 'An institute needs at least one branch.');
  else if (!branches.some(({ value }) => value.administrators.length))
    refuse(branches[0]!.line, 'At least one branch needs an administrator, who signs in first.');
  for (const [index, { line, name }] of branches.entries()) {
    const other = branches.slice(0, index).find(one => one.name.toLowerCase() === name.toLowerCase());
    if (other) refuse(line, `The branch ${name} is already in line ${other.line}.`);
  }
}
/** Checks that in each class teachers enter marks for only one exam. */
function checkExams(exams: Institute['term exams'], refuse: Refuse) {
  const examsWithEntry = exams.filter(({ value }) => value['teachers enter marks']);
  for (const [index, { line, name, value }] of examsWithEntry.entries()) {
    const other = examsWithEntry.slice(0, index).find(earlier => overlap(value.classes, earlier.value.classes));
    if (other) refuse(line, `Teachers enter marks for one exam of a class at a time: ${other.name} or ${name}.`);
  }
}
/** Checks each poll, and that no two polls for the same people have the same text. */
function checkPolls({ polls, branches }: Institute, refuse: Refuse) {
  for (const [index, { text, branch, class: className, questions }] of polls.entries()) {
    if (branch.value && !branches.some(({ name }) => name === branch.value))
      refuse(branch.line, `There is no branch ${branch.value}.`);
    if (!questions.length) refuse(text.line, 'A poll needs at least one question.');
    // A changed file finds its polls by their texts, so two polls for the same people need different ones.
    const other = polls.slice(0, index).find(one => {
      // A poll that names no branch is for all branches.
      const sharesBranch = !branch.value || !one.branch.value || one.branch.value === branch.value;
      return sharesBranch && one.text.value === text.value && one.class === className;
    });
    if (other) refuse(text.line, `This poll is already in line ${other.text.line}, for the same people.`);
    for (const { line, value: answers } of questions) {
      if (answers.length < 2 || answers.length > 5) refuse(line, 'A question needs two to five answers.');
    }
  }
}

/** Checks whether the parts of a file fit together. */
function check(institute: Institute, refuse: Refuse) {
  const {
    number,
    worksheets,
    grades,
    activities,
    merchant,
    'graded subjects': graded,
    'rating areas': areas,
  } = institute;
  if (number.value === worksheetsOnlyInstitute && worksheets === undefined) {
    refuse(
      number.line,
      `Students of number ${worksheetsOnlyInstitute} have worksheets alone. If that is meant, say "worksheets: yes"; if not, take another number.`,
    );
  }
  checkBranches(institute.branches, refuse);
  if (activities[0] && !merchant) refuse(activities[0].line, 'Activities are paid for online, which needs a merchant.');
  if (areas.value.length && areas.value.length < areaCount)
    refuse(areas.line, `A school chooses ${areaCount} rating areas, and this file has fewer.`);
  if (institute.kind.value === orgTypes.coaching) checkCoaching(institute, refuse);
  if (graded.value[0] && !grades[0])
    refuse(graded.line, 'Graded subjects are marked in grades, and this file has none.');
  checkGrades(grades, refuse);
  checkPrices(institute['class prices'], refuse);
  checkExams(institute['term exams'], refuse);
  checkPolls(institute, refuse);
}
