/**
 * The SQL that creates the database and brings older databases up to date, in `steps`. Each step runs once on every
 * database. The first one creates the tables, which are described in the files of their subjects. To change a table, add
 * a step at the end: a step that was released is never changed. Times are milliseconds, days are texts "YYYY-MM-DD",
 * money is whole paise.
 *
 * Every column with a foreign key has an index, because deleting a record searches all of these columns for it. If most
 * rows have null in the column, the index leaves them out ("where parent is not null"). Otherwise the database might
 * use this index to search for null, and read most of the table.
 */
import { finalConsonants } from '../../contract/names.ts';
import { alerts } from './alerts.ts';
import { assignments } from './assignments.ts';
import { attendance, attendanceOfBatches } from './attendance.ts';
import { batches } from './batches.ts';
import { branches } from './branches.ts';
import { calendar } from './calendar.ts';
import { chat } from './chat.ts';
import { classes } from './classes.ts';
import { community } from './community.ts';
import { courses } from './courses.ts';
import { databaseErrors } from './database-errors.ts';
import { documents } from './documents.ts';
import { drive } from './drive.ts';
import { classesOfEnquiries, enquiries } from './enquiries.ts';
import { exams } from './exams.ts';
import { feed } from './feed.ts';
import { fees } from './fees.ts';
import { files } from './files.ts';
import { institutes } from './institutes.ts';
import { leave } from './leave.ts';
import { ledger } from './ledger.ts';
import { logins } from './logins.ts';
import { mailings } from './mailings.ts';
import { marks } from './marks.ts';
import { meetings } from './meetings.ts';
import { messages } from './messages.ts';
import { notices } from './notices.ts';
import { outbox } from './outbox.ts';
import { people } from './people.ts';
import { places, placesToday } from './places.ts';
import { polls } from './polls.ts';
import { portal } from './portal.ts';
import { promotions } from './promotions.ts';
import { questionnaire } from './questionnaire.ts';
import { questions } from './questions.ts';
import { ratings } from './ratings.ts';
import { recovery } from './recovery.ts';
import { replies, repliesOfRecords } from './replies.ts';
import { routes } from './routes.ts';
import { seats } from './seats.ts';
import { settings } from './settings.ts';
import { signin } from './signin.ts';
import { suggestions } from './suggestions.ts';
import { originsOfTests, tests } from './tests.ts';
import { timetable } from './timetable.ts';
import { videos } from './videos.ts';
import { website } from './website.ts';
import { worksheets } from './worksheets.ts';

/** The order matters: a table comes after the tables that its foreign keys name. */
const tables = [
  settings,
  institutes,
  branches,
  people,
  recovery,
  files,
  documents,
  signin,
  alerts,
  logins,
  classes,
  places,
  batches,
  timetable,
  fees,
  ledger,
  attendance,
  calendar,
  drive,
  feed,
  notices,
  enquiries,
  leave,
  meetings,
  ratings,
  marks,
  messages,
  outbox,
  polls,
  questionnaire,
  routes,
  suggestions,
  community,
  promotions,
  videos,
  website,
  chat,
  courses,
  questions,
  assignments,
  worksheets,
  exams,
  tests,
  seats,
  replies,
  portal,
  databaseErrors,
];

/**
 * Branches that were added in the app had no account, so nobody could open them. They get the administrators of the
 * head branch, and no SMS until the institute has bought some. The table `institute_branch` has the branches that were
 * not added in the app but come from the institute's file.
 */
const openBranches = `
update branch set sms_left = 0 where not exists (select 1 from institute_branch i where i.branch = branch.id)
  and not exists (select 1 from account a where a.branch = branch.id);
insert into account(person, branch, role, since)
  select a.person, b.id, 'A', a.since from branch b
    join branch head on head.organisation = b.organisation and head.head = 1 join account a on a.branch = head.id
  where a.role = 'A' and a.active = 1 and not exists (select 1 from institute_branch i where i.branch = b.id)
    and not exists (select 1 from account own where own.branch = b.id);
`;

/**
 * A student gives the text, the photos and the review mark of an answer one by one, so each has its own time. The
 * column "time" has the time of the text or the chosen option. "unseen" lists photos that a phone sent after the
 * student had gone on at another phone.
 */
const answerTimes = `
alter table exam_answer add column files_time integer;
alter table exam_answer add column review_time integer;
alter table exam_answer add column unseen text not null default '';
update exam_answer set files_time = time, review_time = time;
`;

/** The bank's charge, which people pay on top of the amount. */
const surcharges = `
alter table payment add column surcharge integer not null default 0;
`;

/**
 * The institute's file offers activities to classes by their names, such as a trip to class "7". A class that was
 * renamed in the app still gets them, by the name in this column.
 */
const namesInFile = `
alter table class add column name_in_file text;
`;

/** Results that were published only in the next academic session can be withdrawn in it. */
const lateResults = `
alter table term_exam add column published_late integer not null default 0;
`;

/**
 * "given" is 1 once a student has got the question on a phone, and may be answering it. The author can freely change and
 * delete a question until then.
 */
const givenQuestions = `
alter table exam_question add column given integer not null default 0;
update exam_question set given = 1 where exam in (select exam from exam_sheet);
`;

/**
 * Who sees a session beside the running one: "shown_to_staff" and "shown_to_students" are 1 or 0 once the office has
 * chosen that, and 2 before. Then a session is shown as soon as it is over. Otherwise families would lose sight of last
 * year's results on the first day of the new year.
 */
const shownOnceOver = `
update academic_session set shown_to_staff = 2 where shown_to_staff = 0 and ends >= cast(current_date as text);
update academic_session set shown_to_students = 2 where shown_to_students = 0 and ends >= cast(current_date as text);
`;

/** The Arabic letters of Urdu, and the letters and vowel signs of the Indian scripts. */
const letters = [0x600, 0x900, 0xa00, 0xb00, 0xc00, 0xd00].flatMap(block =>
  Array.from({ length: 0x100 }, (_, index) => String.fromCharCode(block + index)),
);
/** Letters that some keyboards write in other characters than `normalName` in `contract/names.ts`. */
const otherSpellings = [
  // The "ड़" of "चोपड़ा" becomes two characters, and most other letters become one.
  ...letters.map(letter => [letter, letter.normalize()]),
  ...letters.map(letter => [letter.normalize('NFD'), letter.normalize()]).sort(([a], [b]) => b!.length - a!.length),
  ...Object.entries(finalConsonants).map(([letter, final]) => [`${letter}\u0d4d\u200d`, final]),
].filter(([spelling, normal]) => spelling !== normal);
const withNormalLetters = (column: string) =>
  otherSpellings.reduce((sql, [spelling, normal]) => `replace(${sql}, '${spelling}', '${normal}')`, column);
/** Names are stored as `normalName` writes them, so that a search finds them from every keyboard. */
const normalNames = `
update person set first_name = ${withNormalLetters('first_name')}, last_name = ${withNormalLetters('last_name')};
`;

export const steps: Record<string, string> = {
  tables: tables.join(''),
  openBranches,
  placesToday,
  answerTimes,
  mailings,
  surcharges,
  attendanceOfBatches,
  originsOfTests,
  repliesOfRecords,
  namesInFile,
  lateResults,
  givenQuestions,
  classesOfEnquiries,
  shownOnceOver,
  normalNames,
};
