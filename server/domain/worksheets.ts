/** Worksheets are games and colourings. A primary class has them as homework, and its students hand in their work. */
import type { Refusal } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { classGroupOf, type Group, placeIdOf } from './chat.ts';
import { notifyGroup, refreshGroups, studentAudience } from './chat-audience.ts';
import { studentsOf } from './chat-members.ts';
import type { Named } from './classes.ts';
import { now, plusDays } from './clock.ts';
import { addFeedItem } from './feed.ts';
import { fullNameSql } from './names.ts';
import { tellApart } from './namesakes.ts';
import { refuse } from './refusals.ts';

export interface Worksheet {
  id: number;
  class: number;
  section: number | null;
  day: string;
  branch: number;
  /** The name of the worksheet in the app's worksheet module. */
  code: string;
  subject: string;
  topic: string;
  /** How many stars the students have to collect; 0 for a colouring. */
  stars: number;
  creator: number;
  /** 1 once the worksheet was taken back. */
  deleted: number;
}
/** A worksheet with the group of its class. Undefined if the caller doesn't belong to that group. */
export function worksheetOf(caller: Caller, id: string) {
  const worksheet = store.one<Worksheet>('select * from worksheet where id = ? and branch = ?', id, caller.branch);
  const group = worksheet && classGroupOf(caller, placeIdOf(worksheet));
  return group && { ...worksheet, group };
}

/** A student sees a worksheet until the teacher takes it back or the student has handed it in. */
const studentSeesSql = `w.deleted = 0
  and not exists (select 1 from worksheet_submission where worksheet = w.id and account = :account)`;
const maySeeSql = ({ student }: Caller) => (student ? studentSeesSql : 'true');
const isOfGroupSql = 'w.branch = :branch and w.class = :class and w.section is :section';
const sqlValues = (caller: Caller, { branch, class: classId, section }: Group) => ({
  branch,
  class: classId,
  section,
  account: caller.account,
});
/**
 * The days of a month that have worksheets. Students also get the last week of the month before, so that they can still
 * hand in what they left undone, and the first week of the next month, so that they can look ahead.
 */
export function daysWithWorksheets(caller: Caller, group: Group, month: string) {
  const firstDay = `${month}-01`;
  // After a month of 31 days this is the 7th of the next month, and after shorter months some days later.
  const lastDayForStudents = plusDays(firstDay, 31 + 6);
  // Days are compared as texts, so this is the end of shorter months too.
  const lastDay = `${month}-31`;
  return store.all<{ day: string }>(
    `select distinct w.day from worksheet w
     where ${isOfGroupSql} and ${maySeeSql(caller)} and w.day between :from and :until order by w.day`,
    {
      ...sqlValues(caller, group),
      from: caller.student ? plusDays(firstDay, -7) : firstDay,
      until: caller.student ? lastDayForStudents : lastDay,
    },
  );
}
/** The worksheets of a day. `done` says how many of `students` have handed a worksheet in. */
export const worksheetsOn = (caller: Caller, group: Group, students: readonly Named[], day: string) =>
  store.all<Worksheet & { done: number; creatorName: string }>(
    `select w.*, (select count(*) from worksheet_submission where worksheet = w.id
         and account in (select cast(value as integer) from json_each(:students))) done,
       (select ${fullNameSql} from account a join person p on p.id = a.person
        where a.id = w.creator) creatorName
     from worksheet w where ${isOfGroupSql} and w.day = :day and ${maySeeSql(caller)} order by w.subject, w.topic, w.id`,
    { ...sqlValues(caller, group), day, students: JSON.stringify(students.map(({ id }) => id)) },
  );

/** Tells `notifyGroup` that a worksheet is for the whole class, not for one person in it. */
const noAddressee = null;

/** Whether the class already has the same worksheet on that day. */
const isGiven = (sheet: Pick<Worksheet, 'branch' | 'class' | 'section' | 'day' | 'code'>) =>
  !!store.one(
    `select 1 from worksheet where branch = ? and class = ? and section is ? and day = ? and code = ? and deleted = 0`,
    sheet.branch,
    sheet.class,
    sheet.section,
    sheet.day,
    sheet.code,
  );
const alreadyGiven: Refusal = refuse('The class already has this worksheet on that day');

export function giveWorksheet(
  caller: Caller,
  group: Group,
  sheet: Pick<Worksheet, 'day' | 'code' | 'subject' | 'topic' | 'stars'>,
): Refusal | {} {
  const { day, code, subject, topic, stars } = sheet;
  const recipient = { branch: caller.branch, class: group.class!, section: group.section };
  if (isGiven({ ...recipient, day, code })) return alreadyGiven;
  store.add('worksheet', { ...recipient, day, code, subject, topic, stars, creator: caller.account });
  notifyGroup(group, caller, noAddressee);
  return {};
}
/** Takes a worksheet back, or gives it again. The work that students have handed in stays. */
export function setDeleted(caller: Caller, sheet: Worksheet & { group: Group }, deleted: boolean): Refusal | {} {
  // Only for a deleted worksheet: if the call arrives twice, `isGiven` would find the one that was just restored.
  if (!deleted && sheet.deleted && isGiven(sheet)) return alreadyGiven;
  store.change('worksheet', sheet.id, { deleted: Number(deleted) });
  notifyGroup(sheet.group, caller, noAddressee);
  return {};
}
/** The last day of the academic session of a group's class. */
export const sessionEndOf = ({ class: classId }: Group) =>
  store.one<{ ends: string }>(
    'select year.ends from class c join academic_session year on year.id = c.academic_session where c.id = ?',
    classId,
  )?.ends;

export interface Submission {
  id: number;
  account: number;
  /** How many rounds the student has played; 0 for a colouring. */
  rounds: number;
  /** A colouring as a data URL. */
  picture: string | null;
  /** The `code` of the worksheet. */
  code: string;
}
const submissionsSql = `select s.id, s.account, s.rounds, s.picture, w.code, w.id worksheet
  from worksheet_submission s join worksheet w on w.id = s.worksheet`;
export function submissionOf(caller: Caller, id: string) {
  const submission = store.one<Submission & { worksheet: number }>(`${submissionsSql} where s.id = ?`, id);
  return submission && worksheetOf(caller, String(submission.worksheet)) ? submission : undefined;
}
/** The students of a worksheet's class, each with the work that the student has handed in, if there is any. */
export function studentsWithWork({ id, group }: { id: number; group: Group }) {
  const submissions = store.all<Submission>(`${submissionsSql} where w.id = ?`, id);
  return tellApart(studentsOf(group)).map(({ id: student, name }) => ({
    name,
    submission: submissions.find(({ account }) => account === student),
  }));
}

/** Hands a worksheet in, only once: a second phone that still shows it must not replace the picture. */
export function submit(
  { account, type }: Caller,
  { id }: { id: number },
  work: { rounds: number; stars: number; picture: string | null },
): Refusal | {} {
  const { rounds, stars, picture } = work;
  const isAdded = store.addIfMissing('worksheet_submission', {
    worksheet: id,
    account,
    rounds,
    stars,
    picture,
    time: now(),
  });
  if (!isAdded) return refuse('This worksheet was handed in already');
  // The family's other phones still list the worksheet.
  refreshGroups({ type }, account);
  return {};
}

export const remindClass = ({ type, name, branch }: Caller, group: Group) =>
  addFeedItem({
    type,
    kind: 'Worksheet',
    text: `${name} asks you to do your worksheets. You find them in Chat, below your groups.`,
    audience: studentAudience(group),
    mailedBy: branch,
  });
