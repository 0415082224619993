/**
 * Fills a large database for measurements: twenty schools with 2,000 students each and the data of two years.
 * Greenfield School is one of them, and the demo's other institutes are there too. This takes a minute, so a copy of
 * the database is kept beside the builds until the schema or this file changes.
 */
import { createHash } from 'node:crypto';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { letterOf } from '../contract/kinds.ts';
import { payMode } from '../contract/payment-modes.ts';
import { orgTypes, roles } from '../contract/records.ts';
import { tokenOf } from '../contract/rights.ts';
import { groupKind } from '../contract/services/chat.ts';
import { pageKind } from '../contract/services/community.ts';
import { fillDemo } from '../server/demo/demo.ts';
import { dayLength, daysAgo, now, today } from '../server/domain/clock.ts';
import { typeLetters } from '../server/domain/ledger.ts';
import { audienceLetters } from '../server/domain/notices.ts';
import { steps } from '../server/store/schema.ts';
import { deploymentLock, store } from '../server/store/store.ts';
import '../server/services/index.ts';

const schoolCount = 20;
/** What each school has. */
const studentCount = 2000;
const staffCount = 80;
const classCount = 12;
/** The staff may use the community and the chat. */
const staffAccess = [tokenOf('share'), tokenOf('chat')].join();
const sectionNames = ['A', 'B', 'C', 'D'];
/** The subjects with marks and ratings, as a list in SQL. */
const markedSubjectsSql = "('Art', 'Biology', 'Chemistry', 'Geography')";
/** The monthly fee of each student, in paise. */
const fee = 250_000;
const twoYears = 2 * 365 * dayLength;
/** SQL for the time of row "i" of `count` rows, which are spread over the last two years. */
const timeSql = (count: number) => `${now()} - (${count} - i) * ${twoYears / count}`;

/** Adds `count` rows by a statement "insert ... select ... from n", in which "i" is the number of the row, from 1. */
const insertRows = (count: number, statement: string, ...values: (string | number)[]) =>
  store.run(
    statement.replace(
      'select',
      `with recursive n(i) as (select 1 union all select i + 1 from n where i < ${count}) select`,
    ),
    ...values,
  );
/**
 * The id of the first row of a query, or that of a row which `add` adds. Greenfield School has some of the records
 * already.
 */
const findOrAdd = (add: () => number, query: string, ...values: (string | number)[]) =>
  store.one<{ id: number }>(query, ...values)?.id ?? add();
/** The id that the next row of a table gets. */
const nextId = (table: string) => store.one<{ id: number }>(`select coalesce(max(id), 0) + 1 id from ${table}`)!.id;

interface School {
  branch: number;
  organisation: number;
  /** The ids of last year's academic session and of the running one. */
  sessions: [number, number];
}
/** The ids of Greenfield School's last and its running session. The demo adds them one after the other. */
function greenfieldSessions(): School['sessions'] {
  const running = store.one<{ id: number }>('select id from running_session where branch = 1')!.id;
  return [running - 1, running];
}
/** Adds a school with the same two academic sessions as Greenfield School. */
function addSchool(number: number): School {
  const organisation = store.add('organisation', { name: `School ${number}`, type: orgTypes.school });
  const branch = store.add('branch', { organisation, name: 'Main', head: 1 });
  const copySession = (id: number) =>
    store.insert(
      `insert into academic_session(branch, name, starts, ends)
       select ?, name, starts, ends from academic_session where id = ?`,
      branch,
      id,
    );
  const [lastYear, thisYear] = greenfieldSessions();
  return { branch, organisation, sessions: [copySession(lastYear), copySession(thisYear)] };
}

interface People {
  /** The id of the first student's account. The accounts have ids that follow one another, first all students. */
  firstAccount: number;
  /** The id of the first account of the staff. */
  firstTeacher: number;
  /** SQL for the rows of all students, with their `id`. */
  studentsSql: string;
}
/** Adds the students and staff of a school. `schoolNumber` is from 0 to 19. */
function addPeople(branch: number, schoolNumber: number): People {
  const firstPerson = nextId('person');
  const firstAccount = nextId('account');
  const count = studentCount + staffCount;
  /** The mobile number before that of the first person. Each school has 10,000 numbers of its own. */
  const phoneBefore = 7_000_000_000 + schoolNumber * 10_000;
  insertRows(count, `insert into phone(number) select cast(${phoneBefore} + i as text) from n`);
  insertRows(
    count,
    `insert into person(id, phone, first_name, last_name, joined)
     select ${firstPerson} - 1 + i, cast(${phoneBefore} + i as text), 'Name' || i % 97, 'Family' || i % 89, 1 from n`,
  );
  insertRows(
    count,
    `insert into account(id, person, branch, role, access, since)
     select ${firstAccount} - 1 + i, ${firstPerson} - 1 + i, ${branch},
       case when i > ${studentCount} then '${roles.staff}' else '${roles.student}' end,
       case when i > ${studentCount} then '${staffAccess}' end, 1 from n`,
  );
  const firstTeacher = firstAccount + studentCount;
  const studentsSql = `(select id from account where id >= ${firstAccount} and id < ${firstTeacher})`;
  return { firstAccount, firstTeacher, studentsSql };
}

interface Section {
  classId: number;
  section: number;
}
/** Adds the classes of an academic session, with their subjects and exams. Returns the sections of all classes. */
function addClasses(branch: number, session: number) {
  const sections: Section[] = [];
  for (let position = 1; position <= classCount; position++) {
    const className = String(position);
    const classId = findOrAdd(
      () => store.add('class', { branch, name: className, position, academic_session: session }),
      'select id from class where academic_session = ? and name = ?',
      session,
      className,
    );
    for (const name of sectionNames) {
      const section = findOrAdd(
        () => store.add('section', { class: classId, branch, name }),
        'select id from section where class = ? and branch = ? and name = ?',
        classId,
        branch,
        name,
      );
      sections.push({ classId, section });
    }
    const subjects = ['Art', 'Biology', 'Chemistry', 'Geography', 'Music', 'Physics'];
    for (const name of subjects)
      store.run('insert into subject(branch, name, class) values (?, ?, ?)', branch, name, classId);
    for (const name of ['Winter', 'Spring', 'Summer']) {
      store.run(
        'insert into term_exam(class, name, theory, practical, published) values (?, ?, 80, 20, 1)',
        classId,
        name,
      );
    }
  }
  return sections;
}
/** Returns the id of a section's chat group. */
const groupOf = (branch: number, { classId, section }: Section) =>
  findOrAdd(
    () => store.add('chat_group', { branch, kind: letterOf(groupKind, 'class'), class: classId, section }),
    'select id from chat_group where section = ?',
    section,
  );

/** Spreads the students over the sections of an academic session, and adds their marks, ratings and attendance. */
function addSchoolYear(branch: number, session: number, sections: readonly Section[], { studentsSql }: People) {
  for (const [index, { classId, section }] of sections.entries()) {
    store.run(
      `insert into enrolment(account, academic_session, class, section)
       select id, ?, ?, ? from ${studentsSql} where id % ${sections.length} = ?`,
      session,
      classId,
      section,
      index,
    );
  }
  store.run(
    `insert into mark(exam, subject, account, marks)
     select term_exam.id, subject.id, account, 40 + (account + term_exam.id + subject.id) % 60
     from enrolment join term_exam on term_exam.class = enrolment.class join subject on subject.class = enrolment.class
     where academic_session = ? and account in ${studentsSql} and subject.name in ${markedSubjectsSql}`,
    session,
  );
  // Students are rated in four areas, such as attention. A round of ratings is called a cycle.
  const cycle = store.add('cycle', { branch, academic_session: session, name: 'Winter' });
  store.run(
    `insert into session_area(academic_session, position, area) select ?, id - 1, id from rating_area where id <= 4
     on conflict do nothing`,
    session,
  );
  store.run(
    `insert into rating(cycle, subject, account, area, value)
     select ?, subject.id, account, area, 1 + account % 5
     from enrolment join subject on subject.class = enrolment.class
       join session_area on session_area.academic_session = enrolment.academic_session
     where enrolment.academic_session = ? and account in ${studentsSql} and subject.name in ${markedSubjectsSql}`,
    cycle,
    session,
  );
  // In each week of the year, students are present on six days ("P"), and on one no attendance is taken ("X").
  store.run(
    `insert into attendance(account, academic_session, days) select id, ?, ? from ${studentsSql}`,
    session,
    'PPPPPPX'.repeat(52),
  );
}

/** Adds two years of fees, receipts and expenses. */
function addMoney(branch: number, { firstAccount, studentsSql }: People) {
  // Nine of ten students have paid all months. The others owe the last two.
  for (let monthsAgo = 24; monthsAgo > 0; monthsAgo--) {
    const day = daysAgo(monthsAgo * 30);
    const firstReceipt = nextId('receipt');
    // SQL for the students who have paid this month, and for the id of such a student's receipt.
    const hasPaidSql = `id % 10 > 0 or ${monthsAgo} > 2`;
    const receiptSql = `${firstReceipt} - ${firstAccount} + id`;
    store.run(
      `insert into receipt(id, account, day, mode, amount)
       select ${receiptSql}, id, ?, '${payMode.cash}', ${fee} from ${studentsSql} where ${hasPaidSql}`,
      day,
    );
    store.run(
      `insert into charge(account, name, day, amount, receipt)
       select id, 'Fee', ?, ${fee}, case when ${hasPaidSql} then ${receiptSql} end from ${studentsSql}`,
      day,
    );
    store.run(
      `insert into ledger(branch, day, type, mode, amount, note, receipt)
       select ?, ?, '${typeLetters.earning}', '${payMode.cash}', ${fee}, 'Fee', ${receiptSql}
       from ${studentsSql} where ${hasPaidSql}`,
      branch,
      day,
    );
  }
  insertRows(
    4000,
    `insert into ledger(branch, day, type, mode, amount, note)
     select ${branch}, date('now', -(i % 730) || ' days'), '${typeLetters.expense}', '${payMode.cheque}', 10000 + i, 'Books'
     from n`,
  );
}

/** Adds the messages and homework of chat groups. */
function addChat(groups: readonly number[], { firstTeacher }: People) {
  for (const group of groups) {
    insertRows(
      800,
      `insert into chat_message(chat_group, sender, role, text, files, time)
       select ${group}, ${firstTeacher} + i % ${staffCount}, '${roles.staff}', 'Message ' || i || ' has a few words', '',
         ${timeSql(800)} from n`,
    );
  }
  // The groups get homework in turn, by their ids. Greenfield School's ids have gaps, and homework for such a gap is left
  // out.
  const groupSql = `${groups[0]} + i % ${groups.length}`;
  insertRows(
    4000,
    `insert into homework(chat_group, sender, text, files, time)
     select ${groupSql}, ${firstTeacher}, 'Page ' || i, '', ${timeSql(4000)} from n
     where ${groupSql} in (select id from chat_group)`,
  );
}

/** Adds news, notices, and the posts of a page with their comments. */
function addNews({ branch, organisation }: School, { firstAccount, firstTeacher }: People) {
  // Each news item goes to one student ("SD" with the account), and every fourth to all people of the branch ("SB1A").
  const firstItem = nextId('feed_item');
  insertRows(
    4000,
    `insert into feed_item(id, time, title, text)
     select ${firstItem} - 1 + i, ${timeSql(4000)}, 'Notice', 'News ' || i from n`,
  );
  insertRows(
    4000,
    `insert into feed_audience(topic, item)
     select case when i % 4 then 'SD' || (${firstAccount} + i % ${studentCount}) else 'SB${branch}A' end,
       ${firstItem} - 1 + i from n`,
  );
  insertRows(
    1500,
    `insert into notice(branch, author, text, audience, time)
     select ${branch}, ${firstTeacher}, 'Notice ' || i, '${audienceLetters.everybody}', ${timeSql(1500)} from n`,
  );
  const kind = letterOf(pageKind, 'branch');
  const page = store.add('community_page', { organisation, branch, kind, name: 'School', main: 0, created: 1 });
  const firstPost = nextId('post');
  insertRows(
    1000,
    `insert into post(id, page, organisation, branch, author, text, created)
     select ${firstPost} - 1 + i, ${page}, ${organisation}, ${branch}, ${firstTeacher}, 'Post ' || i,
       ${timeSql(1000)} from n`,
  );
  // Thirty students love every post.
  insertRows(
    30_000,
    `insert into post_love(post, account) select ${firstPost} + i % 1000, ${firstAccount} + i / 1000 from n`,
  );
  insertRows(
    5000,
    `insert into post_comment(post, author, text, created)
     select ${firstPost} + i % 1000, ${firstAccount} + i % ${studentCount}, 'Well done', ${timeSql(5000)} from n`,
  );
}

/** Adds enquiries, text messages, suggestions, visits of today, the questions of a learning subject, and files. */
function addOfficeAndQuestions({ branch, organisation, sessions }: School, schoolNumber: number, people: People) {
  const { firstAccount, firstTeacher, studentsSql } = people;
  store.run(`insert into visit(account, day) select id, ? from ${studentsSql} where id % 3 > 0`, today());
  insertRows(
    1000,
    `insert into enquiry(branch, name, phone, open)
     select ${branch}, 'Parent ' || i, '8' || (100000000 + i), i % 5 = 0 from n`,
  );
  insertRows(
    500,
    `insert into sms(branch, time, text, used, balance) select ${branch}, ${timeSql(500)}, 'Text', 1, 900 from n`,
  );
  insertRows(
    300,
    `insert into suggestion(branch, account, title, text, time)
     select ${branch}, ${firstAccount} + i, 'Idea', 'Text', ${timeSql(300)} from n`,
  );
  const robotics = store.add('learning_subject', { branch, name: 'Robotics', colour: 'green' });
  const chapter = store.add('chapter', { learning_subject: robotics, name: 'Motors' });
  store.run(
    `insert into subject_class(learning_subject, class) select ?, id from class where academic_session = ?`,
    robotics,
    sessions[1],
  );
  insertRows(
    2000,
    `insert into question(chapter, author, text, created, closed)
     select ${chapter}, ${firstAccount} + i % ${studentCount}, 'Why ' || i, ${timeSql(2000)},
       case when i % 3 then 1 end from n`,
  );
  insertRows(
    4000,
    `insert into file(id, account, organisation, module, name, type, size, preview, time)
     select 'f${schoolNumber}x' || i, ${firstTeacher}, ${organisation}, 'NOTICE', 'a.pdf', 'application/pdf', 1000, 0,
       ${timeSql(4000)} from n`,
  );
}

/**
 * Fills a school with people, classes and the data of two years. `schoolNumber` is from 0 to 19, so that each school
 * has phone numbers and files of its own.
 */
function fillSchool(school: School, schoolNumber: number) {
  const { branch, sessions } = school;
  const people = addPeople(branch, schoolNumber);
  // After the loop, these are the sections of the last session, which is the running one. Only they have chat groups.
  let sections: Section[] = [];
  for (const session of sessions) {
    sections = addClasses(branch, session);
    addSchoolYear(branch, session, sections, people);
  }
  addMoney(branch, people);
  addChat(
    sections.map(section => groupOf(branch, section)),
    people,
  );
  addNews(school, people);
  addOfficeAndQuestions(school, schoolNumber, people);
}

/** Opens a copy of the filled database in a temporary folder. Returns the folder, which the caller has to delete. */
export async function openInstitutes() {
  const hash = createHash('sha256')
    .update(JSON.stringify(steps))
    .update(readFileSync(fileURLToPath(import.meta.url), 'utf8'))
    .digest('hex')
    .slice(0, 12);
  const keptFolder = 'builds/institutes';
  const keptFile = join(keptFolder, `${hash}.sqlite`);
  const folder = mkdtempSync(join(tmpdir(), 'orvellium-'));
  if (!existsSync(keptFile)) {
    console.log('Filling twenty institutes. This takes about a minute ...');
    store.open(folder);
    await fillDemo();
    store.transaction(() => {
      // Greenfield School is the organisation 12, and its head branch has the id 1.
      fillSchool({ branch: 1, organisation: 12, sessions: greenfieldSessions() }, 0);
    }, deploymentLock);
    for (let number = 1; number < schoolCount; number++)
      store.transaction(() => fillSchool(addSchool(number), number), deploymentLock);
    store.close();
    mkdirSync(keptFolder, { recursive: true });
    for (const old of readdirSync(keptFolder)) rmSync(join(keptFolder, old));
    copyFileSync(join(folder, 'orvellium.sqlite'), `${keptFile}.new`);
    renameSync(`${keptFile}.new`, keptFile);
  } else copyFileSync(keptFile, join(folder, 'orvellium.sqlite'));
  store.open(folder);
  return folder;
}
