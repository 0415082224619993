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
import { fillDemo } from '../server/demo/demo.ts';
import { dayLength, daysAgo, now, today } from '../server/domain/clock.ts';
import { steps } from '../server/store/schema.ts';
import { deploymentLock, store } from '../server/store/store.ts';
import '../server/services/index.ts';

const schoolCount = 20;
/** What each school has. */
const students = 2000;
const staff = 80;
const classes = 12;
const sectionNames = ['A', 'B', 'C', 'D'];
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
/** Adds a school with the same two academic sessions as Greenfield School. */
function addSchool(number: number): School {
  const organisation = store.insert("insert into organisation(name, type) values (?, 'S')", `School ${number}`);
  const branch = store.insert("insert into branch(organisation, name, head) values (?, 'Main', 1)", organisation);
  const greenfieldSession = store.one<{ id: number }>('select id from running_session where branch = 1')!.id;
  const copySession = (id: number) =>
    store.insert(
      `insert into academic_session(branch, name, starts, ends)
       select ?, name, starts, ends from academic_session where id = ?`,
      branch,
      id,
    );
  return { branch, organisation, sessions: [copySession(greenfieldSession - 1), copySession(greenfieldSession)] };
}

/** Adds classes, sections, subjects, chat groups, exams, people, and two years of marks, fees, messages and posts. */
function fillSchool({ branch, organisation, sessions }: School, number: number) {
  // Rows get ids that follow one another. The accounts of the students come first, and those of the staff behind them.
  const firstPerson = nextId('person');
  const firstAccount = nextId('account');
  const count = students + staff;
  /** The mobile number before that of the first person. Each school has 10,000 numbers of its own. */
  const phoneBefore = 7_000_000_000 + number * 10_000;
  insertRows(count, `insert into phone(number) select cast(${phoneBefore} + i as text) from n`);
  insertRows(
    count,
    `insert into person(id, phone, first_name, last_name, joined)
     select ${firstPerson} - 1 + i, cast(${phoneBefore} + i as text), 'Name' || i % 97, 'Family' || i % 89, 1 from n`,
  );
  insertRows(
    count,
    `insert into account(id, person, branch, role, access, since)
     select ${firstAccount} - 1 + i, ${firstPerson} - 1 + i, ${branch}, case when i > ${students} then 'E' else 'S' end,
       case when i > ${students} then 'mShare,mChat' end, 1 from n`,
  );
  const pupilsSql = `(select id from account where id >= ${firstAccount} and id < ${firstAccount + students})`;
  const firstTeacher = firstAccount + students;
  /** The chat groups of this year's sections. */
  const groups: number[] = [];
  for (const session of sessions) {
    const isRunning = session === sessions[1];
    const sections: { classId: number; section: number }[] = [];
    for (let position = 1; position <= classes; position++) {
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
        if (!isRunning) continue;
        const group = findOrAdd(
          () => store.add('chat_group', { branch, kind: 'S', class: classId, section }),
          'select id from chat_group where section = ?',
          section,
        );
        groups.push(group);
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
    for (const [index, { classId, section }] of sections.entries()) {
      store.run(
        `insert into enrolment(account, academic_session, class, section)
         select id, ?, ?, ? from ${pupilsSql} where id % ${sections.length} = ?`,
        session,
        classId,
        section,
        index,
      );
    }
    store.run(
      `insert into mark(exam, subject, account, marks)
       select t.id, s.id, e.account, 40 + (e.account + t.id + s.id) % 60
       from enrolment e join term_exam t on t.class = e.class join subject s on s.class = e.class
       where e.academic_session = ? and e.account in ${pupilsSql} and s.name in ('Art', 'Biology', 'Chemistry', 'Geography')`,
      session,
    );
    store.run(
      `insert into session_area(academic_session, position, area) select ?, id - 1, id from rating_area where id <= 4
       on conflict do nothing`,
      session,
    );
    store.run(
      `insert into rating(cycle, subject, account, area, value)
       select ?, s.id, e.account, area, 1 + e.account % 5
       from enrolment e join subject s on s.class = e.class
         join session_area on session_area.academic_session = e.academic_session
       where e.academic_session = ? and e.account in ${pupilsSql} and s.name in ('Art', 'Biology', 'Chemistry', 'Geography')`,
      store.insert("insert into cycle(branch, academic_session, name) values (?, ?, 'Winter')", branch, session),
      session,
    );
    store.run(
      `insert into attendance(account, academic_session, days) select id, ?, ? from ${pupilsSql}`,
      session,
      'PPPPPPX'.repeat(52),
    );
  }

  // Nine of ten students have paid all months. The others owe the last two. In the ledger the type "C" is an
  // earning and "D" an expense. The mode "B" is cash and "C" a cheque.
  for (let monthsAgo = 24; monthsAgo > 0; monthsAgo--) {
    const day = daysAgo(monthsAgo * 30);
    const firstReceipt = nextId('receipt');
    const isPaid = `id % 10 > 0 or ${monthsAgo} > 2`;
    store.run(
      `insert into receipt(id, account, day, mode, amount)
       select ${firstReceipt} - ${firstAccount} + id, id, ?, 'B', 250000
       from ${pupilsSql} where ${isPaid}`,
      day,
    );
    store.run(
      `insert into charge(account, name, day, amount, receipt)
       select id, 'Fee', ?, 250000, case when ${isPaid} then ${firstReceipt} - ${firstAccount} + id end
         from ${pupilsSql}`,
      day,
    );
    store.run(
      `insert into ledger(branch, day, type, mode, amount, note, receipt)
       select ?, ?, 'C', 'B', 250000, 'Fee', ${firstReceipt} - ${firstAccount} + id from ${pupilsSql} where ${isPaid}`,
      branch,
      day,
    );
  }
  insertRows(
    4000,
    `insert into ledger(branch, day, type, mode, amount, note)
     select ${branch}, date('now', -(i % 730) || ' days'), 'D', 'C', 10000 + i, 'Books' from n`,
  );
  store.run(`insert into visit(account, day) select id, ? from ${pupilsSql} where id % 3 > 0`, today());

  const time = timeSql(4000);
  const groupSql = `${groups[0]} + i % ${groups.length}`;
  for (const group of groups) {
    insertRows(
      800,
      `insert into chat_message(chat_group, sender, role, text, files, time)
       select ${group}, ${firstTeacher} + i % ${staff}, 'E', 'Message ' || i || ' has a few words', '', ${timeSql(800)}
        from n`,
    );
  }
  // Each news item goes to one student ("SD" with the account), and every fourth to all people of the branch ("SB1A").
  const firstItem = nextId('feed_item');
  insertRows(
    4000,
    `insert into feed_item(id, time, title, text) select ${firstItem} - 1 + i, ${time}, 'Notice', 'News ' || i from n`,
  );
  insertRows(
    4000,
    `insert into feed_audience(topic, item)
     select case when i % 4 then 'SD' || (${firstAccount} + i % ${students}) else 'SB${branch}A' end, ${firstItem} - 1 + i
     from n`,
  );
  insertRows(
    1500,
    `insert into notice(branch, author, text, audience, time)
     select ${branch}, ${firstTeacher}, 'Notice ' || i, 'A', ${time} from n`,
  );
  insertRows(
    4000,
    // The ids of Greenfield School's groups have gaps, so some of these groups don't exist.
    `insert into homework(chat_group, sender, text, files, time)
     select ${groupSql}, ${firstTeacher}, 'Page ' || i, '', ${time} from n where ${groupSql} in (select id from chat_group)`,
  );
  const page = store.insert(
    "insert into community_page(organisation, branch, kind, name, main, created) values (?, ?, 'B', 'School', 0, 1)",
    organisation,
    branch,
  );
  const firstPost = nextId('post');
  insertRows(
    1000,
    `insert into post(id, page, organisation, branch, author, text, created)
     select ${firstPost} - 1 + i, ${page}, ${organisation}, ${branch}, ${firstTeacher}, 'Post ' || i, ${time} from n`,
  );
  insertRows(
    30_000,
    `insert into post_love(post, account) select ${firstPost} + i % 1000, ${firstAccount} + i / 1000 from n`,
  );
  insertRows(
    5000,
    `insert into post_comment(post, author, text, created)
     select ${firstPost} + i % 1000, ${firstAccount} + i % ${students}, 'Well done', ${time} from n`,
  );
  insertRows(
    1000,
    `insert into enquiry(branch, name, phone, open)
     select ${branch}, 'Parent ' || i, '8' || (100000000 + i), i % 5 = 0 from n`,
  );
  insertRows(
    500,
    `insert into sms(branch, time, text, used, balance) select ${branch}, ${time}, 'Text', 1, 900 from n`,
  );
  insertRows(
    300,
    `insert into suggestion(branch, account, title, text, time)
     select ${branch}, ${firstAccount} + i, 'Idea', 'Text', ${time} from n`,
  );
  const robotics = store.insert(
    "insert into learning_subject(branch, name, colour) values (?, 'Robotics', '1')",
    branch,
  );
  const chapter = store.insert("insert into chapter(learning_subject, name) values (?, 'Motors')", robotics);
  store.run(
    `insert into subject_class(learning_subject, class) select ?, id from class where academic_session = ?`,
    robotics,
    sessions[1],
  );
  insertRows(
    2000,
    `insert into question(chapter, author, text, created, closed)
     select ${chapter}, ${firstAccount} + i % ${students}, 'Why ' || i, ${time}, case when i % 3 then 1 end from n`,
  );
  insertRows(
    4000,
    `insert into file(id, account, organisation, module, name, type, size, preview, time)
    select 'f${number}x' || i, ${firstTeacher}, ${organisation}, 'NOTICE', 'a.pdf', 'application/pdf', 1000, 0, ${time}
      from n`,
  );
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
      // Greenfield School is the organisation 12, and its head branch has the id 1. The id of last year's session comes
      // right before that of the running one.
      const running = store.one<{ id: number }>('select id from running_session where branch = 1')!.id;
      fillSchool({ branch: 1, organisation: 12, sessions: [running - 1, running] }, 0);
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
