/**
 * The database, as steps that each run once on every server, in this order. The first has all tables, each in the file of
 * its subject. What comes later is a step at the end, and a step that has landed is never changed. Times are milliseconds,
 * days are texts "YYYY-MM-DD", money is whole paise.
 *
 * Every column that refers to a table has an index: whoever deletes a record looks for it there too. What refers to
 * nothing stands in no index, or one would read half a table to find it.
 */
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
import { enquiries } from './enquiries.ts';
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

/** Each table stands below those that it refers to. */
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
 * Nobody could open a branch that was added in the app: it gets the administrators of the head branch. Its SMS are still
 * to be bought.
 */
const openBranches = `
update branch set sms_left = 0 where not exists (select 1 from institute_branch i where i.branch = branch.id)
  and not exists (select 1 from account o where o.branch = branch.id);
insert into account(person, branch, role, since)
  select a.person, b.id, 'A', a.since from branch b
    join branch h on h.organisation = b.organisation and h.head = 1 join account a on a.branch = h.id
  where a.role = 'A' and a.active = 1 and not exists (select 1 from institute_branch i where i.branch = b.id)
    and not exists (select 1 from account o where o.branch = b.id);
`;

/**
 * The parts of an answer in an exam are given on their own: "time" is that of its text or option. "unseen" are photos that
 * came from a phone after the next one had opened the paper.
 */
const answerTimes = `
alter table exam_answer add column files_time integer;
alter table exam_answer add column review_time integer;
alter table exam_answer add column unseen text not null default '';
update exam_answer set files_time = time, review_time = time;
`;

/** What the bank takes on top of a payment. */
const surcharges = `
alter table payment add column surcharge integer not null default 0;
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
};
