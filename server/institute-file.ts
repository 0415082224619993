/**
 * The file that describes an institute: what no screen of the app makes. Whoever runs the server writes it, so each fault
 * is told with its line. `demo/institutes` has examples.
 */
import { LineCounter, type Node, parseDocument } from 'yaml';
import { isDay } from '../contract/dates.ts';
import { worksheetsOnlyInstitute } from '../contract/deployment.ts';
import { paise } from '../contract/money.ts';
import { isPhone } from '../contract/phones.ts';
import { areaCount } from '../contract/services/meetings.ts';
import {
  type Entry,
  File,
  FileFaults,
  list,
  missing,
  name,
  named,
  names,
  optional,
  placed,
  type Read,
  record,
  text,
  type Values,
  value,
} from './written-file.ts';

const whole = value('whole number', text => (/^\d{1,9}$/.test(text) ? Number(text) : undefined));
const percent = value('percentage', text =>
  /^\d{1,3}(\.\d+)?$/.test(text) && Number(text) <= 100 ? Number(text) : undefined,
);
const inRupees = 'amount in rupees, as 5000 or 1200.50';
const amount = value(inRupees, paise);
/** An amount above zero. */
const price = value(inRupees, text => paise(text) || undefined);
const days = value('number of days, as "30 days"', text => {
  const found = /^(\d{1,3})( days?)?$/.exec(text);
  return found ? Number(found[1]) : undefined;
});
const day = value('day, as 2027-03-31', text => (isDay(text) ? text : undefined));
export const resultParts = ['marks', 'highest', 'grade points', 'grades', 'remarks'] as const;
const resultPart = value(`part of results, which have ${resultParts.join(', ')}`, text =>
  resultParts.find(part => part === text),
);
const phone = value('mobile number of ten digits', text => (isPhone(text) ? text : undefined));
const yesNo = value('"yes" or "no"', text => ({ yes: true, no: false, true: true, false: false })[text.toLowerCase()]);

/** Names of classes, or all of them. */
const classes = optional(names, []);

/** Settings that the app's screens read as they stand in the file. */
const rules = {
  /** Whether the institute has one: else nobody fills it in, and nobody sees it. */
  website: optional(yesNo, true),
  'late marks': optional(yesNo, true),
  'teachers call students': optional(yesNo, true),
  'students ask questions': optional(yesNo, true),
  /** The banks that the counter offers for cheques and drafts, beside "other". */
  banks: names,
  /** What students see of their results: without "marks" it is grades alone. */
  'results show': optional(list(resultPart), [...resultParts]),
  /** What students can pay for online, one by one, beside the fee. */
  activities: named(record({ about: optional(text, ''), amount: price, classes, until: optional(day, '') })),
};
export type Rules = Values<typeof rules>;
export const usualRules = record(rules)(undefined, new File(new LineCounter()));
export const rulesIn = ({ 'late marks': late, ...institute }: Institute) => {
  const said: Partial<Rules> = { ...institute, 'late marks': late.value };
  return Object.fromEntries(Object.keys(rules).map(name => [name, said[name as keyof Rules]])) as Rules;
};

type Folders = Entry<Folders>[];
/** Folders, each with those that lie in it. */
const folders =
  (levels: number): Read<Folders> =>
  (node, file) => {
    if (levels) return named(folders(levels - 1))(node, file);
    if (!missing(node)) file.refuse(node, 'Folders lie at most in two others.');
    return [];
  };

const institute = record({
  /** The institute keeps this number for good: by it a changed file finds what it has made. */
  number: placed(value('whole number from 1 on', text => (/^[1-9]\d{0,8}$/.test(text) ? Number(text) : undefined))),
  name,
  kind: placed(
    value('kind: "school" or "coaching"', text => ({ school: 'S', coaching: 'C' })[text] as 'S' | 'C' | undefined),
  ),
  worksheets: optional(yesNo, undefined),
  ...rules,
  'late marks': placed(rules['late marks']),
  /** The name of a picture that lies beside this file. */
  logo: placed(optional(name, '')),
  /** The institute's name at the bank; without it nobody pays online. */
  merchant: optional(name, ''),
  branches: named(
    record({
      administrators: named(phone),
      /** Colleagues who look after the buses, and who fill in the website beside the administrators. */
      'bus managers': named(phone),
      'website editors': named(phone),
      /** Beside those who run all courses. */
      'exam publishers': named(phone),
      'drive folders': folders(3),
      'sms bought': optional(whole, 1000),
      /** Students who owe so much for so long have the Activity page alone, and sit no exams. */
      'hold back': optional(record({ owes: price, for: days }), undefined),
    }),
  ),
  'fee names': names,
  'class prices': list(record({ classes, 'new students': named(amount), 'every year': named(amount) })),
  /** Marked in grades instead of numbers. */
  'graded subjects': placed(names),
  grades: named(record({ from: percent, to: percent, point: whole, remark: optional(text, '') })),
  'term exams': named(
    record({
      classes,
      marks: whole,
      practical: optional(whole, 0),
      'other maximum': named(whole),
      'teachers enter marks': optional(yesNo, false),
      'students see results': optional(yesNo, false),
    }),
  ),
  /** What pupils can be rated by for meetings with their parents. */
  'rating areas': placed(names),
  polls: list(
    record({
      text: placed(text),
      branch: placed(optional(name, '')),
      class: optional(name, ''),
      open: optional(yesNo, true),
      questions: named(names),
    }),
  ),
});
export type Institute = ReturnType<typeof institute>;

/**
 * What stands in the file; throws its faults, each with its line. One that was applied before is not checked again: a
 * later version may ask for more.
 */
export function readInstitute(content: string, isNew = true): Institute {
  const lines = new LineCounter();
  const document = parseDocument(content, { lineCounter: lines, prettyErrors: false });
  const file = new File(lines);
  for (const { pos, message } of document.errors) file.faults.push({ line: lines.linePos(pos[0]).line, text: message });
  const read = file.faults.length ? undefined : institute(document.contents as Node, file);
  if (read && isNew && !file.faults.length) check(read, (line, text) => file.faults.push({ line, text }));
  if (file.faults.length)
    throw new FileFaults(file.faults.sort((a, b) => a.line - b.line).map(({ line, text }) => `Line ${line}: ${text}`));
  return read!;
}

type Refuse = (line: number, text: string) => void;
/** Whether two lists of classes have one in common; an empty list is all classes. */
const overlap = (some: readonly string[], others: readonly string[]) =>
  !some.length || !others.length || some.some(className => others.includes(className));

/** Every mark has one grade, and no more. */
function checkGrades(grades: Institute['grades'], refuse: Refuse) {
  /** Percentages have two places: a grade begins so much above the end of the one before. */
  const step = 0.01;
  /** What a computer's sums of such numbers may differ by. */
  const near = 0.001;
  let before: Institute['grades'][number] | undefined;
  for (const grade of [...grades].sort((a, b) => a.value.from - b.value.from)) {
    const { line, name, value } = grade;
    const begins = before ? before.value.to + step : 0;
    if (value.from > value.to) refuse(line, `The grade ${name} ends before it begins.`);
    else if (before && value.from < begins - near)
      refuse(line, `The grades ${before.name} and ${name} have marks in common.`);
    else if (value.from > begins + near) {
      const end = Number((value.from - step).toFixed(2));
      const gap = before
        ? `Between ${before.value.to} and ${value.from} percent there is no grade: ${before.name} ends at ${end}.`
        : `Below ${value.from} percent there is no grade: the lowest one begins at 0.`;
      refuse(line, gap);
    }
    before = grade;
  }
  if (before && before.value.to < 100) refuse(before.line, 'The highest grade ends at 100.');
}
/** No class has the same price twice. */
function checkPrices(prices: Institute['class prices'], refuse: Refuse) {
  const all = prices.flatMap(one =>
    [...one['new students'], ...one['every year']].map(({ line, name }) => ({ line, name, classes: one.classes })),
  );
  for (const [at, { line, name, classes }] of all.entries()) {
    const other = all.slice(0, at).find(one => one.name === name && overlap(one.classes, classes));
    if (other) refuse(line, `The price ${name} stands in line ${other.line} already, for the same class.`);
  }
}

/** What coaching institutes have no screens for. */
const schoolsOnly = ['bus managers', 'website editors', 'drive folders'] as const;
function checkCoaching(
  { activities, branches, 'class prices': prices, 'rating areas': areas, 'late marks': late }: Institute,
  refuse: Refuse,
) {
  if (!late.value) refuse(late.line, 'Only a school can do without late marks.');
  const said = [
    { what: 'activities', entries: activities },
    // In a coaching institute each batch has its own prices, which the app asks for.
    { what: 'class prices', entries: prices.flatMap(one => [...one['new students'], ...one['every year']]) },
    { what: 'rating areas', entries: areas.value.length ? [areas] : [] },
    ...branches.flatMap(({ value }) => schoolsOnly.map(what => ({ what, entries: value[what] }))),
  ];
  for (const { what, entries } of said) {
    if (entries[0]) refuse(entries[0].line, `Only a school has ${what}.`);
  }
}

/** What can't be said of one part of a file alone: the parts have to fit together. */
function check(institute: Institute, refuse: Refuse) {
  const {
    number,
    worksheets,
    branches,
    grades,
    polls,
    activities,
    merchant,
    'graded subjects': graded,
    'term exams': exams,
    'class prices': prices,
    'rating areas': areas,
  } = institute;
  if (number.value === worksheetsOnlyInstitute && worksheets === undefined) {
    refuse(
      number.line,
      `Students of number ${worksheetsOnlyInstitute} have worksheets alone. If that is meant, say "worksheets: yes"; if not, take another number.`,
    );
  }
  if (!branches.length) refuse(1, 'An institute has at least one branch.');
  else if (!branches.some(({ value }) => value.administrators.length))
    refuse(branches[0]!.line, 'At least one branch has an administrator, who signs in first.');
  for (const [at, { line, name }] of branches.entries()) {
    const other = branches.slice(0, at).find(one => one.name.toLowerCase() === name.toLowerCase());
    if (other) refuse(line, `The branch ${name} stands in line ${other.line} already.`);
  }
  if (activities[0] && !merchant) refuse(activities[0].line, 'Activities are paid for online, which needs a merchant.');
  if (areas.value.length && areas.value.length < areaCount)
    refuse(areas.line, `A school chooses ${areaCount} rating areas: here are fewer.`);
  if (institute.kind.value === 'C') checkCoaching(institute, refuse);
  if (graded.value[0] && !grades[0]) refuse(graded.line, 'Graded subjects are marked in grades: here are none.');
  checkGrades(grades, refuse);
  checkPrices(prices, refuse);
  const entering = exams.filter(({ value }) => value['teachers enter marks']);
  for (const [at, { line, name, value }] of entering.entries()) {
    const other = entering.slice(0, at).find(earlier => overlap(value.classes, earlier.value.classes));
    if (other) refuse(line, `Teachers enter marks for one exam of a class at a time: ${other.name} or ${name}.`);
  }
  for (const [at, { text, branch, class: className, questions }] of polls.entries()) {
    if (branch.value && !branches.some(({ name }) => name === branch.value))
      refuse(branch.line, `There is no branch ${branch.value}.`);
    if (!questions.length) refuse(text.line, 'A poll has at least one question.');
    // When a file is changed, a poll is found again by its text.
    const other = polls.slice(0, at).find(one => {
      const isNear = !branch.value || !one.branch.value || one.branch.value === branch.value;
      return isNear && one.text.value === text.value && one.class === className;
    });
    if (other) refuse(text.line, `This poll stands in line ${other.text.line} already, for the same people.`);
    for (const { line, value } of questions) {
      if (value.length < 2 || value.length > 5) refuse(line, 'A question has two to five answers.');
    }
  }
}
