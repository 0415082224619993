/**
 * The database, as steps that each run once on every server, in this order. A subject keeps its tables in a file of its
 * own and adds its step at the end; a step that has landed is never changed. Times are milliseconds, days are texts
 * "YYYY-MM-DD", money is whole paise.
 */
import { assignments } from './assignments.ts';
import { attendance } from './attendance.ts';
import { batches, batchMoney } from './batches.ts';
import { branchDetails } from './branches.ts';
import { chat, erasures, homework } from './chat.ts';
import { classes, runningSession, sessionWithStudents } from './classes.ts';
import { community, institutePages } from './community.ts';
import { courses, formerAuthors } from './courses.ts';
import { enquiries, enquiryRemarks } from './enquiries.ts';
import { examSitters, exams, examTraces } from './exams.ts';
import { feed } from './feed.ts';
import { fees, receipts } from './fees.ts';
import { files, fileUses, newFiles, uploadNames } from './files.ts';
import { ground } from './ground.ts';
import { indexes, references } from './indexes.ts';
import { institutes } from './institutes.ts';
import { leave } from './leave.ts';
import { deletions, ledger, ledgerEntries, noLedgerEntries } from './ledger.ts';
import { logins } from './logins.ts';
import { marks } from './marks.ts';
import { meetings } from './meetings.ts';
import { messages, smsBalance, smsReturned } from './messages.ts';
import { notices } from './notices.ts';
import { outboxTries } from './outbox.ts';
import { documents, people } from './people.ts';
import { places, placesAtOnce, yearStays } from './places.ts';
import { polls } from './polls.ts';
import { portal, portalSessions } from './portal.ts';
import { promotions } from './promotions.ts';
import { questionnaire } from './questionnaire.ts';
import { questions } from './questions.ts';
import { ratings } from './ratings.ts';
import { replies } from './replies.ts';
import { routes } from './routes.ts';
import { seats } from './seats.ts';
import { attempts, confirmations } from './signin.ts';
import { suggestions } from './suggestions.ts';
import { chapterTests, tests, testTraces } from './tests.ts';
import { timetable } from './timetable.ts';
import { videos } from './videos.ts';
import { website } from './website.ts';
import { worksheets } from './worksheets.ts';

export const steps = {
  ground,
  chat,
  feed,
  community,
  files,
  notices,
  fees,
  ledger,
  enquiries,
  messages,
  timetable,
  logins,
  homework,
  classes,
  smsBalance,
  people,
  receipts,
  meetings,
  suggestions,
  courses,
  documents,
  replies,
  questions,
  attempts,
  assignments,
  exams,
  deletions,
  enquiryRemarks,
  marks,
  ratings,
  polls,
  worksheets,
  attendance,
  leave,
  runningSession,
  batches,
  examTraces,
  questionnaire,
  routes,
  tests,
  testTraces,
  sessionWithStudents,
  examSitters,
  indexes,
  website,
  portal,
  branchDetails,
  promotions,
  videos,
  references,
  fileUses,
  outboxTries,
  institutes,
  seats,
  formerAuthors,
  batchMoney,
  confirmations,
  ledgerEntries,
  places,
  erasures,
  uploadNames,
  portalSessions,
  chapterTests,
  noLedgerEntries,
  yearStays,
  smsReturned,
  placesAtOnce,
  newFiles,
  institutePages,
};

/** Databases of the time when steps were only counted: how many of these each count stands for. */
export const counted = [0, 1, 2, 3, 4, 5, 12, 13];
