/**
 * Fills the demo institutes. Tests and documents mention the people of the demo by name. So when you add a subject, you
 * can add people, but not change those who are there.
 */
import { payMode } from '../../contract/payment-modes.ts';
import { roles } from '../../contract/records.ts';
import { today } from '../domain/clock.ts';
import { book } from '../domain/ledger.ts';
import { nameOfAccount } from '../domain/names.ts';
import { hashCode } from '../domain/secrets.ts';
import { suggest } from '../domain/suggestions.ts';
import { deploymentLock, store } from '../store/store.ts';
import { fillAssignments } from './assignments.ts';
import { fillChat } from './chat.ts';
import { applyFiles, fillInstitutes } from './classes.ts';
import { fillCommunity } from './community.ts';
import { fillCourses } from './courses.ts';
import { addEnquiries } from './enquiries.ts';
import { fillExams } from './exams.ts';
import { fillFeed } from './feed.ts';
import { addFees } from './fees.ts';
import { addMarkedSubjects, fillMarks } from './marks.ts';
import { addSms } from './messages.ts';
import { fillNotices } from './notices.ts';
import { doInThePast, orderFeed } from './past.ts';
import {
  accountOf,
  addCoachingStudents,
  addPupils,
  dayFrom,
  describeStudents,
  enrol,
  fillPeople,
  proveMail,
} from './people.ts';
import { fillPromotions } from './promotions.ts';
import { fillQuestions } from './questions.ts';
import { fillRatings } from './ratings.ts';
import { fillRoutes } from './routes.ts';
import { fillTests } from './tests.ts';
import { fillTimetable } from './timetable.ts';
import { fillVideos } from './videos.ts';
import { fillWebsite } from './website.ts';
import { fillWorksheets } from './worksheets.ts';

/** Everybody but Maya Joshi has already answered the question for a mail address, so that the app asks only her. */
function answerMailQuestions() {
  const phoneOfMaya = '9000000061';
  store.run(
    `insert into mail_question(account, phone, time)
     select a.id, p.phone, 0 from account a join person p on p.id = a.person where p.phone <> ?`,
    phoneOfMaya,
  );
}

const isFilled = () => Boolean(store.one('select 1 from organisation'));
/** Fills an empty database with the demo. Any other database stays as it is. */
export async function fillDemo() {
  if (isFilled()) return;
  const pin = await hashCode('1234', { queue: 'demo' });
  store.transaction(() => {
    // Another server may have filled the same database in the meantime.
    if (isFilled()) return;
    const institutes = fillInstitutes();
    fillPeople(institutes, pin);
    fillSchool(institutes.main);
    fillCoaching(institutes.summit);
    fillChat(institutes);
    fillCommunity(institutes);
    answerMailQuestions();
    fillFeed(institutes);
    fillNotices(institutes);
    fillCourses(institutes);
    fillQuestions(institutes);
    fillAssignments(institutes);
    addMarkedSubjects(institutes.main);
    // The institutes' files name people, classes and subjects, so these have to exist before.
    applyFiles();
    fillMarks();
    fillRatings(institutes.main);
    fillPromotions(institutes.main);
    fillVideos(institutes.main);
    fillRoutes(institutes.main);
    fillWorksheets(institutes.main);
    fillExams(institutes);
    fillTests(institutes);
    fillWebsite(institutes);
    orderFeed();
  }, deploymentLock);
}

/** The monthly fees in rupees. */
const schoolFee = 2500;
const coachingFee = 1800;

/** Books an expense in the ledger, paid in cash unless `mode` says otherwise. */
const addExpense = (branch: number, day: string, rupees: number, note: string, mode: string = payMode.cash) =>
  book({ branch }, { type: 'expense', day, mode, amount: rupees * 100, note });

/** Adds what the office of a school has after some months: fees, expenses, enquiries, suggestions and SMS. */
function fillSchool(main: number) {
  for (const [index, pupil] of addPupils(main).entries()) {
    // Every fourth pupil still owes the third month.
    const paidMonths = index % 4 === 0 ? 2 : 3;
    addFees(pupil, schoolFee, { paidMonths });
    // Two of three pupils have opened the app in the last days.
    if (index % 3) store.addWithoutId('visit', { account: pupil, day: dayFrom(-(index % 9)) });
  }
  describeStudents(main);
  const meera = accountOf('Meera', main, roles.student);
  const nina = accountOf('Nina', main, roles.student);
  const dev = accountOf('Dev', main, roles.student);
  proveMail(meera, '9000000003', 'meera.das@example.org');
  addFees(meera, schoolFee, { paidMonths: 2 });
  addFees(dev, schoolFee, { paidMonths: 0 });
  addExpense(main, today(), 1840, 'Laboratory supplies');
  addExpense(main, dayFrom(-6), 12_600, 'Electricity', payMode.transfer);
  addEnquiries(main, ['Leela Thomas', 'Farhan Qureshi', 'Gita Pawar', 'Jacob Mathew', 'Hema Sethi']);
  const addSuggestion = (account: number, daysAgo: number, title: string, text: string) =>
    doInThePast(daysAgo, '13:30', () => suggest({ branch: main, account, name: nameOfAccount(account) }, title, text));
  addSuggestion(nina, 12, 'Library', 'Could the library stay open until four? The bus of route 3 leaves at ten past.');
  addSuggestion(meera, 5, 'Cycle stand', 'The cycle stand is full every morning.');
  addSuggestion(nina, 2, 'Chess', 'Six of us would like a chess club on Fridays.');
  addSms(main, { text: 'School reopens on Monday at 8:00 AM.', daysAgo: 20, recipients: 30, smsLeft: 970 });
  addSms(main, {
    text: 'Parents are invited to the annual day on Saturday.',
    daysAgo: 4,
    recipients: 30,
    smsLeft: 940,
  });
}

/** Adds the courses, batches and lessons of the coaching institute, and what its office has after some months. */
function fillCoaching(summit: number) {
  const batches = fillTimetable(summit);
  const lena = accountOf('Lena', summit, roles.student);
  enrol(lena, batches.morning);
  addFees(lena, coachingFee, { paidMonths: 2 });
  for (const [index, student] of addCoachingStudents(summit, batches).entries()) {
    // Every third student still owes the third month.
    const paidMonths = index % 3 === 0 ? 2 : 3;
    addFees(student, coachingFee, { paidMonths });
  }
  addExpense(summit, today(), 650, 'Photocopies');
  addEnquiries(summit, ['Omkar Rane', 'Sara Dsouza', 'Kunal Vora']);
  addSms(summit, {
    text: 'The test series begins on the first of next month.',
    daysAgo: 7,
    recipients: 8,
    smsLeft: 492,
  });
}
