/** The demo's news of the last weeks, and its calendars, attendance and drive. */
import { withLetter } from '../../contract/days.ts';
import { type OrgType, orgTypes, roles } from '../../contract/records.ts';
import type { Audience } from '../../contract/topics.ts';
import type { Caller } from '../domain/accounts.ts';
import { sessionRegister, takeAttendance } from '../domain/attendance.ts';
import { addEntry, type Entry } from '../domain/calendar.ts';
import type { AcademicSession, Named } from '../domain/classes.ts';
import { plusDays, today } from '../domain/clock.ts';
import { accessLetters } from '../domain/drive.ts';
import { remindOfFees } from '../domain/dues.ts';
import { addFeedItem } from '../domain/feed.ts';
import { lessonRegister } from '../domain/lesson-attendance.ts';
import { tellOfLockedPin } from '../domain/news.ts';
import type { Member } from '../domain/people.ts';
import { weekdayOf } from '../domain/timetable.ts';
import { store } from '../store/store.ts';
import type { DemoBranches } from './classes.ts';
import { addDocument } from './files.ts';
import { doInThePast, momentAgo, schoolDayFrom } from './past.ts';
import { accountOf } from './people.ts';

/** The date that is this number of school days from today, as "12 March". */
const dateInWords = (days: number) =>
  new Date(schoolDayFrom(days)).toLocaleDateString('en-GB', { day: 'numeric', month: 'long', timeZone: 'UTC' });

/**
 * Adds a feed item for each line. "22 09:40 all | Notice | The test begins on {9}. | Rules.pdf" is a notice from 22
 * school days ago at 9:40, for those who are called `all` in `audiences`. "{9}" stands for the date nine school days
 * after the notice, and "\\n" for a new line. The file at the end is optional, and has the same text as the notice.
 */
function addNews(type: OrgType, author: number, audiences: Record<string, Audience>, lines: string) {
  for (const line of lines.trim().split('\n')) {
    const [head = '', kind = '', template = '', file] = line.trim().split(' | ');
    const [, days, clock = '', audience = ''] = /^(\d+) (\S+) (\w+)$/.exec(head)!;
    const text = template
      .replace(/\{(-?\d+)\}/g, (_, ahead) => dateInWords(Number(ahead) - Number(days)))
      .replaceAll('\\n', '\n');
    addFeedItem({
      type,
      kind,
      text,
      files: file ? [addDocument(author, 'NOTICE', file, text.split('\n'))] : [],
      audience: [audiences[audience]!],
      time: momentAgo(Number(days), clock),
    });
  }
}

export function fillFeed({ main, summit }: DemoBranches) {
  const section7B = store.one<{ id: number; class: number }>(
    `select s.id, s.class from running_session r join class c on c.academic_session = r.id
     join section s on s.class = c.id and s.branch = r.branch where r.branch = ? and c.name = '7' and s.name = 'B'`,
    main,
  )!;
  // The batch that learns physics.
  const morningBatch = store.one<{ id: number }>(
    `select s.id from section s join class c on c.id = s.class
     where s.branch = ? and c.name = 'Science 11' and s.name = 'Morning'`,
    summit,
  )!;
  const teacher = accountOf('Ravi', main, roles.staff);
  addNews(
    orgTypes.school,
    teacher,
    {
      all: { branch: main, who: 'everybody' },
      staff: { branch: main, who: 'staff' },
      class: { section: section7B.id },
    },
    schoolNews,
  );
  addNews(
    orgTypes.coaching,
    accountOf('Ravi', summit, roles.staff),
    {
      all: { branch: summit, who: 'everybody' },
      staff: { branch: summit, who: 'staff' },
      students: { branch: summit, who: 'students' },
      batch: { section: morningBatch.id },
    },
    coachingNews,
  );
  fillCalendar(orgTypes.school, main, schoolCalendar);
  fillCalendar(orgTypes.coaching, summit, coachingCalendar);
  fillAttendance(main);
  fillLessons(summit);
  const meera = accountOf('Meera', main, roles.student);
  const lena = accountOf('Lena', summit, roles.student);
  const bySms = false;
  doInThePast(3, '17:00', () => remindOfFees({ branch: main } as Caller, [{ id: meera } as Member], bySms));
  doInThePast(2, '17:00', () => remindOfFees({ branch: summit } as Caller, [{ id: lena } as Member], bySms));
  const ninasPhone = '9000000008';
  doInThePast(15, '08:20', () => tellOfLockedPin(ninasPhone));
  fillDrive(main, section7B.class, teacher);
}

/**
 * Adds a calendar entry for each line. "-13 -11 event Unit tests" is an event that began 13 school days ago and ended 11
 * school days ago. Days without a minus are still to come.
 */
function fillCalendar(type: OrgType, branch: number, lines: string) {
  const { organisation, account } = store.one<{ organisation: number; account: number }>(
    `select b.organisation, a.id account from branch b join account a on a.branch = b.id
       and a.role = '${roles.administrator}' where b.id = ?`,
    branch,
  )!;
  const office = { type, organisation, branch, account } as Caller;
  for (const line of lines.trim().split('\n')) {
    const [, first, last, kind = '', name = ''] = /^\s*(-?\d+) (-?\d+) (\w+) (.*)$/.exec(line)!;
    const [starts, ends] = [first, last].map(days => schoolDayFrom(Number(days))) as [string, string];
    // An entry was added ten school days before its first day. For days that are still far ahead, that moment has not
    // come yet or has only just passed, so their entries were added 36 school days ago.
    const enteredDaysAgo = Number(first) > 5 ? 36 : 10 - Number(first);
    doInThePast(enteredDaysAgo, '12:00', () =>
      addEntry(office, { name, type: kind as Entry['type'], starts, ends, reach: 'branch', audience: 'everybody' }),
    );
  }
}

/** The attendance until yesterday of somebody who was there every day but Sundays, a letter for each day. */
function lettersWithoutAbsence({ starts }: AcademicSession, present: 'p' | 'P') {
  const notTaken = 'X';
  let letters = '';
  for (let date = starts; date < today(); date = plusDays(date, 1)) {
    const isSunday = weekdayOf(date) === 0;
    letters = withLetter(letters, isSunday ? notTaken : present, date, starts);
  }
  return letters;
}
/** Fills the attendance of some people, who were there on all days of the session but their `missed` days. */
function fillAttendance(branch: number) {
  const session = store.one<AcademicSession>('select * from running_session where branch = ?', branch)!;
  // Each person's letters for missed days, by the number of school days before today: "A" for absent, and "f" for
  // somebody who was there for only the first half of the day.
  const missed: Record<string, Record<number, string>> = {
    'Meera Das': { 4: 'A', 12: 'A', 13: 'A', 47: 'A' },
    'Nina Paul': { 9: 'A' },
    'Kiran Das': {},
    'Ravi Sen': { 6: 'f', 20: 'A' },
    'Isha Nair': { 15: 'A' },
  };
  for (const [name, missedDays] of Object.entries(missed)) {
    const role = ['Ravi Sen', 'Isha Nair'].includes(name) ? roles.staff : roles.student;
    const id = accountOf(name.split(' ')[0]!, branch, role);
    // Staff have another letter for a whole day than students.
    sessionRegister(session).write(id, lettersWithoutAbsence(session, role === roles.staff ? 'p' : 'P'));
    // The missed days are saved as a teacher would do it, so that the person also gets the news. In the first weeks of
    // a session, some of these days are before its start.
    for (const [daysAgo, letter] of Object.entries(missedDays)) {
      if (schoolDayFrom(-Number(daysAgo)) >= session.starts) {
        doInThePast(Number(daysAgo), '11:30', () =>
          takeAttendance(sessionRegister(session), [{ id, name }], new Map([[String(id), letter]])),
        );
      }
    }
  }
}

/** Takes the attendance of Lena's batch in two subjects for the last weeks. Only Lena missed some lessons. */
function fillLessons(branch: number) {
  const lena = accountOf('Lena', branch, roles.student);
  const { course, section } = store.one<{ course: number; section: number }>(
    'select class course, section from enrolment where account = ?',
    lena,
  )!;
  const students = store.all<Named>(
    `select e.account id, p.first_name name from enrolment e join account a on a.id = e.account
       join person p on p.id = a.person
     where e.section = ? and e.ended = 0`,
    section,
  );
  // The lessons that Lena missed in each subject: 0 stands for the latest lesson, 1 for the one before it.
  const missed: Record<string, readonly number[]> = { Chemistry: [4], Mathematics: [1, 8] };
  // The last four weeks have 24 school days: 1 is the one before today.
  const lastDays = Array.from({ length: 24 }, (_, index) => index + 1);
  for (const [name, missedLessons] of Object.entries(missed)) {
    const subject = store.one<Named>('select id, name from subject where class = ? and name = ?', course, name)!;
    const weekdays = store.all<{ weekday: number }>('select weekday from slot where subject = ?', subject.id);
    const lessonDays = lastDays.filter(daysAgo =>
      weekdays.some(({ weekday }) => weekday === weekdayOf(schoolDayFrom(-daysAgo))),
    );
    for (const [lesson, daysAgo] of lessonDays.entries()) {
      doInThePast(daysAgo, '18:30', () => {
        const letterOf = ({ id }: Named) => (id === lena && missedLessons.includes(lesson) ? 'A' : 'P');
        takeAttendance(
          lessonRegister(section, subject),
          students,
          new Map(students.map(student => [String(student.id), letterOf(student)])),
        );
      });
    }
  }
}

/**
 * Adds files to the drive's folders, which the institute's file has made. `classId` is the class that sees the practice
 * papers.
 */
function fillDrive(branch: number, classId: number, author: number) {
  /** Sets who can see a folder, and returns the folder's id. */
  const setAccess = (name: string, access: keyof typeof accessLetters) =>
    store.one<{ id: number }>(
      'update drive_folder set access = ? where branch = ? and name = ? returning id',
      accessLetters[access],
      branch,
      name,
    )!.id;
  const addFile = (folder: number, name: string, ...lines: string[]) => {
    const { id, size } = addDocument(author, 'DRVE', name, lines);
    store.addWithoutId('drive_file', { folder, file: id, name, size });
  };
  const forms = setAccess('Forms and timetables', 'everybody');
  addFile(forms, 'Leave form.pdf', 'Leave', 'Name and class:', 'From, to:', 'Reason:', 'Signature of a parent:');
  const busRoutes = setAccess('Bus routes', 'everybody');
  addFile(busRoutes, 'Route 3.pdf', 'Route 3', '7.10 Lake Road', '7.20 Old Mill', '7.35 School');
  const papers = setAccess('Practice papers, class 7', 'classes');
  store.addWithoutId('drive_class', { folder: papers, class: classId });
  // This folder lies inside the practice papers, so of the students only class 7 sees it.
  const mathematics = setAccess('Mathematics', 'everybody');
  addFile(mathematics, 'Fractions, part 1.pdf', 'Fractions', '1. Simplify 6/8.', '2. Add 1/2 and 1/3.', '3. Draw 3/4.');
  addFile(mathematics, 'Fractions, part 2.pdf', 'Fractions', '1. Multiply 2/3 by 3/5.', '2. Divide 1/2 by 1/4.');
  setAccess('Staff room', 'staff');
}

const schoolNews = `
  34 09:00 all | Notice | Welcome back! Lessons start at 8.00 every day. The gate opens at 7.40. | Welcome.pdf
  33 16:20 class | Homework | Mathematics, exercise 3.1\\nQuestions 1 to 10, in the blue notebook.
  31 15:45 class | Homework | English: my street\\nWrite ten sentences about the street you live in.
  29 10:10 all | Notice | The library has 120 new books. Class 7 may take home two at a time.
  28 16:05 class | Homework | Science, page 34\\nDraw the water cycle and label its parts.
  25 16:15 class | Homework | History, chapter 2\\nRead it twice and write down three questions.
  22 09:40 all | Notice | The first unit test of class 7 begins on {9}. Every paper lasts one hour.
  21 16:00 class | Homework | Mathematics, exercise 3.4\\nOnly the odd numbers.
  19 12:15 all | Notice | The afternoon bus of route 5 stops at the end of the month.
  18 17:10 class | Homework | Hindi, poem on page 22\\nLearn the first two verses by heart.
  11 16:10 class | Homework | Mathematics, exercise 4.1\\nQuestions 1 to 6. Use a ruler for the number lines.
  10 09:00 all | Notice | Swimming lessons on Saturdays: put your name on the list at the office until {5}.
  7 10:45 all | Notice | Please label bottles and lunch boxes. Forty of them are waiting in the office.
  6 16:25 class | Homework | Science, groups of three\\nOne page and one drawing about your topic. Hand it in on {7}. | Project rules.pdf
  2 14:00 all | Notice | A red umbrella and a left shoe, size 34, are looking for their owners.
  1 16:15 class | Homework | Mathematics, exercise 5.1\\nQuestions 1 to 5. Bring a ruler tomorrow. | Exercise 5.1.pdf
  1 17:30 all | Notice | Sports day photos are on the Share page. The full list of winners is here: https://greenfield.example.org/sports
  1 18:00 staff | Notice | Marks of the unit test are due on {4}.`;

const coachingNews = `
  33 08:00 all | Notice | Welcome to Summit Classes. The office is open from 7 to 7.
  31 09:10 batch | Homework | Physics, sheet 1\\nMotion in a straight line, problems 1 to 8.
  30 10:00 students | Notice | Sheets that you missed lie in the box next to room 2.
  28 09:05 batch | Homework | Physics, sheet 2\\nProblems 1 to 6. Draw the graphs on squared paper.
  26 09:00 batch | Homework | Chemistry, sheet 1\\nBalance the twelve equations.
  24 11:20 all | Notice | Old test papers can be copied at the office, two pages for a rupee.
  22 08:50 batch | Notice | Weekly test on {2}: motion and forces, 45 minutes.
  21 09:15 batch | Homework | Physics, sheet 3\\nForces on a slope, without friction.
  18 09:00 batch | Homework | Mathematics, sheet 1\\nQuadratic equations, the left column.
  17 12:00 all | Notice | The street in front of the building is closed on {1}. Please use the back door.
  15 09:10 batch | Homework | Physics, sheet 4\\nThe same slopes, now with friction.
  12 09:00 batch | Homework | Chemistry, sheet 2\\nAcids and bases, problems 1 to 10.
  11 10:30 all | Notice | The second physics book is here: 350 at the office.
  9 08:45 batch | Notice | Monthly test on {6}: all three subjects, two hours. Bring your card.
  8 09:05 batch | Homework | Mathematics, sheet 2\\nQuadratic equations, the right column.
  5 09:00 batch | Homework | Physics, sheet 5\\nEnergy: start with problem 3, it is the easiest.
  3 14:20 all | Notice | A calculator with a sticker of a cat was left in room 1.
  2 08:45 batch | Homework | Physics, inclined planes\\nThree problems until Friday. | Inclined planes.pdf
  1 09:00 all | Notice | The hall is closed on Friday. The morning batch meets in room 2.
  1 18:00 staff | Notice | The new timetable starts on Monday. Please check your slots.`;

const schoolCalendar = `
  -41 -41 holiday Founders' Day
  -22 -22 event Garden day
  -13 -11 event Unit tests, class 7
  -3 -3 event Sports day
  2 2 event Parents' meeting
  9 10 holiday Mid-term holidays
  16 16 workingDay Make-up lessons
  33 33 event Annual Day`;
const coachingCalendar = `
  -24 -24 event Open day
  12 13 holiday Holidays`;
