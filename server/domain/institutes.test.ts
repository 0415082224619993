import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { before, test } from 'node:test';
import { unwritten } from '../../client/remote/client.ts';
import { activityCodes, commonCodes } from '../../contract/codes.ts';
import { roles } from '../../contract/records.ts';
import { attendanceService } from '../../contract/services/attendance.ts';
import { coachingCourseService } from '../../contract/services/batches.ts';
import { branchService } from '../../contract/services/branches.ts';
import { chatService } from '../../contract/services/chat.ts';
import { classService } from '../../contract/services/classes.ts';
import { communityService, noneOnPhone } from '../../contract/services/community.ts';
import { courseService } from '../../contract/services/courses.ts';
import { examService } from '../../contract/services/exams.ts';
import { noneChosen, schoolHome } from '../../contract/services/home.ts';
import { readShownParts, resultService } from '../../contract/services/marks.ts';
import { messageService } from '../../contract/services/messages.ts';
import { peopleService } from '../../contract/services/people.ts';
import { routeService } from '../../contract/services/routes.ts';
import { noCopy, sessionService } from '../../contract/services/sessions.ts';
import { websiteService } from '../../contract/services/website.ts';
import { store } from '../store/store.ts';
import { type ActingPerson, actAs, demoPhones, openDemo, refused } from '../testing.ts';
import { FileFaults } from '../written-file.ts';
import { accountsOf } from './accounts.ts';
import { today } from './clock.ts';
import { isMistyped } from './institute-rows.ts';
import { applyFile, applyInstitute, reapplyFile } from './institutes.ts';

before(openDemo);
/** The file of the demo's school, which has everything that a file can contain. */
const greenfield = readFileSync(new URL('../demo/institutes/greenfield.yaml', import.meta.url), 'utf8');
/** The file of a small new school. */
const school = `
number: 7
name: Hill School
kind: school
branches:
  Main:
    administrators:
      Rita Paul: 8000000001
class prices:
  - classes: [1]
    new students:
      Admission Fee: 2500.50
term exams:
  First Term:
    marks: 80
    other maximum:
      Art: 20
    teachers enter marks: yes
`;

test('an unchanged file changes nothing, and a changed one only what is different in it', () => {
  assert.deepEqual(applyInstitute(greenfield), []);
  // The name was copied from a document, with its own kind of blank, and the number from a chat, with invisible marks.
  const pasted = greenfield.replace('Asha Rao: 9000000001', 'Asha\u00a0Rao: \u202a9000000001\u202c');
  assert.notEqual(pasted, greenfield);
  assert.deepEqual(applyInstitute(pasted), []);
  const changed = greenfield
    .replace('Annual Fee: 3000', 'Annual Fee: 3500')
    .replace('sms bought: 1000 ', 'sms bought: 1500 ')
    // The remark of the grade A1.
    .replace('Outstanding', 'Excellent work');
  const smsLeft = () => store.one<{ left: number }>('select sms_left "left" from branch where id = 1')!.left;
  const smsBefore = smsLeft();
  const report = applyInstitute(changed);
  assert.equal(smsLeft(), smsBefore + 500);
  // Each class with the price has a sentence of its own, such as "Changed for 7 the price Annual Fee."
  assert.deepEqual(
    new Set(report.map(line => line.replace(/for \d+ /, ''))),
    new Set([
      'Main has 500 more SMS.',
      'Changed the price Annual Fee.',
      'Students pay these prices when they join a class. All others owe what they did before: "Add Transaction" changes it.',
      'Changed the grade A1.',
    ]),
  );
  assert.deepEqual(applyInstitute(changed), []);
  // An exam that the file doesn't name any more stays if students have marks in it.
  assert.ok(
    applyInstitute(changed.replace('Unit Test:', 'Class Test:')).some(line => /Unit Test is in use/.test(line)),
  );
  applyInstitute(changed);
  // The next file has fewer SMS and leaves out a branch, which stays.
  const lakeside = '  Lakeside:\n    administrators:\n      Leela Menon: 9000000012\n';
  const fewer = changed.replace('bought: 1500', 'bought: 100').replace(lakeside, '');
  assert.deepEqual(applyInstitute(fewer), [
    'The branch Lakeside is not in the file any more. It stays as it is, with its administrators.',
    'Main has 1400 fewer SMS.',
  ]);
  const lakesideFirst = greenfield.replace(lakeside, '').replace('  Main:\n', `${lakeside}  Main:\n`);
  assert.ok(applyInstitute(lakesideFirst).includes('Main stays the head branch, wherever it stands in the file.'));
  // An administrator is replaced, and then comes back.
  const withLata = greenfield.replace('Leela Menon: 9000000012', 'Lata Menon: 9000000012');
  assert.match(applyInstitute(withLata).join(' '), /Leela Menon is no administrator/);
  assert.match(applyInstitute(greenfield).join(' '), /Leela Menon is an administrator of Lakeside again/);
});

test('a typing mistake is told from the name of another exam', () => {
  for (const [one, other, expected] of [
    ['Haf Yearly', 'Half Yearly', true],
    ['unit test 1', 'Unit-Test 1', true],
    ['Frist Term', 'First Term', true],
    ['Unit Test 1', 'Unit Test 2', false],
    ['Test VIII', 'Test XIII', false],
    ['First Term', 'Final Term', false],
    ['Term A', 'Term B', false],
    ['Jan Test', 'Jun Test', false],
  ] as const)
    assert.equal(isMistyped(one, other), expected, `${one}, ${other}`);
});

test('a changed file keeps the marks, grades and answers that people have entered', () => {
  const closed = greenfield.replace('    teachers enter marks: yes\n', '');
  // The 5 is the name of a class.
  assert.match(applyInstitute(closed)[0]!, /^Teachers enter no more marks of 5 for First Term/);
  assert.deepEqual(applyInstitute(closed), []);
  // The file lets students see the results of "First Term", perhaps since last year, and only now opens it for marks.
  assert.match(applyInstitute(greenfield).join(' '), /Students see the marks of First Term as soon as teachers enter/);
  const maxima = () => store.all('select id, theory from term_exam order by id');
  const before = maxima();
  const lower = applyInstitute(greenfield.replace('marks: 100', 'marks: 50'));
  assert.match(lower[0]!, /has a mark of \d+ in Unit Test: its maximum marks stay/);
  assert.deepEqual(maxima(), before);
  // Somebody corrects a typing mistake after teachers have entered marks.
  const mistyped = greenfield.replace('  Unit Test:', '  Uint Test:').replace('Behaviour,', 'Behavour,');
  const correction = /Corrected the rating area Behavi?our: .*Corrected for 7 the exam U\w+ Test: /;
  assert.match(applyInstitute(mistyped).join(' '), correction);
  assert.match(applyInstitute(greenfield).join(' '), correction);
  assert.deepEqual(maxima(), before);

  // The office renames a subject with marks out of 30, but the file still has the old name. When the file's exams change,
  // as in `closed`, the subject seems to have lost its maximum. Its marks stay out of 30.
  const maximaOfMarks = () =>
    store.all(
      `select exam, subject, maximum from term_maximum m
       where exists (select 1 from mark where exam = m.exam and subject = m.subject) order by exam, subject`,
    );
  const ownMaxima = maximaOfMarks();
  assert.ok(ownMaxima.length);
  store.run("update subject set name = 'Laboratory' where name = 'Science Practical'");
  assert.ok(applyInstitute(closed).some(line => /^Laboratory of 7 has marks in Unit Test and keeps/.test(line)));
  assert.deepEqual(maximaOfMarks(), ownMaxima);
  store.run("update subject set name = 'Science Practical' where name = 'Laboratory'");
  // Painting is a subject marked in grades that the file doesn't name, as if the office had renamed Drawing. It stays so
  // although nobody has marks in it.
  const { class: classId } = store.one<{ class: number }>("select class from subject where name = 'Drawing'")!;
  const painting = store.add('subject', { branch: 1, class: classId, name: 'Painting', graded: 1 });
  applyInstitute(greenfield);
  assert.equal(store.one<{ graded: number }>('select graded from subject where id = ?', painting)!.graded, 1);
  store.run('delete from subject where id = ?', painting);

  // Students keep their grades when the points of the grades change. In a graded subject, a mark is stored as the
  // points of its grade.
  const gradesOfStudents = () =>
    store.all<{ account: number; name: string }>(
      `select m.account, g.name from mark m join subject s on s.id = m.subject and s.graded = 1
         join class c on c.id = s.class join grade g on g.branch = c.branch and g.point = m.marks order by m.exam, m.account`,
    );
  const grades = gradesOfStudents();
  /** The file with these lines in place of the two best grades, which are A1 with 10 points and A2 with 9. */
  const withBestGrades = (...lines: string[]) =>
    greenfield.replace(/ {2}A1: .*\n {2}A2: .*\n/, lines.map(line => `  ${line}\n`).join(''));
  applyInstitute(withBestGrades('A1: { from: 91, to: 100, point: 9 }', 'A2: { from: 81, to: 90.99, point: 10 }'));
  assert.ok(grades.length);
  assert.deepEqual(gradesOfStudents(), grades);
  applyInstitute(greenfield);
  // The two best grades become one. Whoever had either of them has the new one.
  applyInstitute(withBestGrades('A: { from: 81, to: 100, point: 10 }'));
  assert.deepEqual(
    gradesOfStudents(),
    grades.map(({ account, name }) => ({ account, name: /^A[12]$/.test(name) ? 'A' : name })),
  );
  applyInstitute(greenfield);

  // Every question of the poll has an answer.
  const questions = store.all<{ id: number; text: string }>(
    'select id, text from poll_question where poll = 1 order by id',
  );
  for (const { id } of questions)
    store.run('insert into poll_answer(question, account, option) values (?, 1, 0) on conflict do nothing', id);
  const answeredQuestions = () =>
    store
      .all<{ text: string }>(
        `select q.text from poll_answer a join poll_question q on q.id = a.question
         where a.account = 1 and q.poll = 1 order by q.id`,
      )
      .map(({ text }) => text);
  const texts = questions.map(({ text }) => text);
  // When a new question is put before them, all questions keep their answers.
  const firstQuestion = `      ${texts[0]}`;
  assert.ok(greenfield.includes(firstQuestion));
  applyInstitute(greenfield.replace(firstQuestion, `      Who are you?: [A pupil, A parent]\n${firstQuestion}`));
  assert.deepEqual(answeredQuestions(), texts);
  // "By car" is an option of the first question. When its options change, only this question loses its answers.
  applyInstitute(greenfield.replace('By car]', 'By train]'));
  assert.deepEqual(answeredQuestions(), texts.slice(1));
  applyInstitute(greenfield);
});

test('renamed classes and subjects keep what the file gave them, also when it changes what it gives to others', async () => {
  /** A file in which two classes have prices and an exam of their own. */
  const file = `
number: 9
name: Dale School
kind: school
branches: { Main: { administrators: { Rita Paul: 8000000091 } } }
class prices:
  - every year: { Annual Fee: 3000 }
  - classes: [1, 2]
    every year: { Swimming: 200 }
graded subjects: [Art]
grades: { A: { from: 0, to: 100, point: 1 } }
term exams:
  Unit Test: { marks: 100, other maximum: { Music: 30 } }
  First Term: { marks: 100, classes: [1, 2], teachers enter marks: yes }
`;
  applyInstitute(file);
  const office = actAs('8000000091');
  const year = today().slice(0, 4);
  const span = { name: year, starts: `${year}-01-01`, ends: `${year}-12-31` };
  await office.service(sessionService).addSession({ ...span, copiedId: noCopy });
  const classes = office.service(classService);
  const { id } = await classes.addClass({ name: '1', level: 1 });
  const { id: second } = await classes.addClass({ name: '2', level: 2 });
  for (const name of ['Art', 'Music']) await classes.addSubject({ name, schoolClass: id });
  const given = (schoolClass: number) => ({
    prices: store.all('select name, amount from class_fee where class = ? order by name', schoolClass),
    exams: store.all('select name, active from term_exam where class = ? order by name', schoolClass),
    maxima: store.all(
      'select maximum from term_maximum m join term_exam exam on exam.id = m.exam where exam.class = ?',
      schoolClass,
    ),
    graded: store.all('select id from subject where class = ? and graded = 1', schoolClass),
  });
  const before = given(id);
  assert.deepEqual(
    [before.prices, before.exams, before.maxima, before.graded].map(rows => rows.length),
    [2, 2, 1, 1],
  );
  const subjects = store.all<{ id: number; name: string }>('select id, name from subject where class = ?', id);
  for (const { id: subject, name } of subjects) await classes.renameSubject({ name: `${name} I`, subject });
  await classes.renameClass({ name: 'I', schoolClass: id });
  assert.deepEqual(given(id), before);
  const changed = file
    .replace('Swimming: 200', 'Swimming: 250')
    .replace('[Art]', '[Art, Dance]')
    .replace('Music: 30', 'Music: 30, Dance: 20')
    .replace('First Term: { marks: 100', 'First Term: { marks: 80');
  applyInstitute(changed);
  assert.deepEqual(given(id), before);
  // Next year's classes are copies of these. Their subjects are marked in grades too.
  const nextYear = String(Number(year) + 1);
  const { id: session } = store.one<{ id: number }>('select academic_session id from class where id = ?', id)!;
  await office
    .service(sessionService)
    .addSession({ name: nextYear, starts: `${nextYear}-01-01`, ends: `${nextYear}-12-31`, copiedId: String(session) });
  const nextClass = store.one<{ id: number }>("select max(id) id from class where name = 'I'")!.id;
  assert.notEqual(nextClass, id);
  assert.equal(given(nextClass).graded.length, 1);
  // Now the file names class I and no longer class 2. So class I gets the changed price, and class 2 has only what the
  // file gives to all classes.
  applyInstitute(changed.replaceAll('classes: [1, 2]', 'classes: [I]'));
  assert.deepEqual(given(id).prices, [
    { name: 'Annual Fee', amount: 300_000 },
    { name: 'Swimming', amount: 25_000 },
  ]);
  assert.deepEqual(given(second).prices, [{ name: 'Annual Fee', amount: 300_000 }]);
  // `active` would be 1 for an exam whose marks teachers enter.
  assert.deepEqual(given(second).exams, [{ name: 'Unit Test', active: 0 }]);
});

test('folders and polls stay as the office has them when the file gets others', () => {
  const folders = () =>
    store.all<{ name: string }>('select name from drive_folder where branch = 1 and parent is null order by id');
  // The office renames a folder, and the class that the poll is for.
  store.run("update drive_folder set name = 'Teachers' where name = 'Staff room'");
  store.run("update class set name = 'V' where name = '5' and branch = 1");
  const openPolls = () => store.all('select id from poll where open = 1 order by id');
  const before = { folders: folders(), polls: openPolls() };
  assert.ok(before.polls.length);
  const report = applyInstitute(
    greenfield
      .replace('      Staff room:\n', '      Staff room:\n      Plans:\n')
      .replace('polls:\n', 'polls:\n  - { text: Lunch, open: no, questions: { Why?: [A, B] } }\n'),
  );
  assert.deepEqual(folders(), [...before.folders, { name: 'Plans' }]);
  assert.deepEqual(openPolls(), before.polls);
  assert.ok(report.includes('The folder Staff room of Main was renamed in the app or made private there.'));
  // A poll that the file leaves out is closed, although its class has another name now.
  applyInstitute(greenfield.replace(/polls:[\s\S]*/, ''));
  assert.deepEqual(openPolls(), []);
  store.run("update drive_folder set name = 'Staff room' where name = 'Teachers'");
  store.run("update class set name = '5' where name = 'V' and branch = 1");
  applyInstitute(greenfield);
});

test('the file of a new school adds its administrator, and prices and exams as soon as there are classes', async () => {
  assert.match(
    applyInstitute(school).join(' '),
    /Made the institute Hill School.*Rita Paul.*no classes yet.*First Term.*Not there yet: class 1, subject Art/,
  );
  // The prices are left out, because only schools have them.
  const asCoaching = school.replace('kind: school', 'kind: coaching').replace(/class prices:[\s\S]*(?=term)/, '');
  // Somebody has copied the file of the other kind, and notices it before there are any sessions or classes.
  assert.match(applyInstitute(asCoaching).join(' '), /It is a coaching institute now/);
  assert.match(applyInstitute(school).join(' '), /It is a school now/);
  const rita = actAs('8000000001');
  // What a phone reads that still has the coaching institute open.
  await assert.rejects(rita.service(coachingCourseService).courses({ list: 'names' }), /open the app again/);
  // In the community the institute and its branch have a page from the beginning. "S@Y" is a main page of a school.
  const pages = async () => (await rita.service(communityService).newPosts({ newest: noneOnPhone })).pages;
  assert.deepEqual(
    (await pages()).map(({ name, ownerType }) => [name, ownerType]),
    [
      ['Hill School', 'S@Y'],
      ['Main', 'S@Y'],
    ],
  );
  const classes = rita.service(classService);
  const year = today().slice(0, 4);
  const span = { name: year, starts: `${year}-01-01`, ends: `${year}-12-31` };
  await rita.service(sessionService).addSession({ ...span, copiedId: noCopy });
  assert.throws(() => applyInstitute(asCoaching), /Line 4: Hill School is a school/);
  const { id } = await classes.addClass({ name: '1', level: 1 });
  const price = store.one<{ amount: number }>('select amount from class_fee where class = ?', id);
  assert.equal(price!.amount, 250_050);
  await classes.addSubject({ name: 'Art', schoolClass: id });
  const maximumSql =
    'select m.maximum from term_maximum m join term_exam exam on exam.id = m.exam where exam.class = ?';
  assert.equal(store.one<{ maximum: number }>(maximumSql, id)!.maximum, 20);
  // When the office renames the subject, which the file doesn't name any more then, its marks are still out of 20.
  const { id: art } = store.one<{ id: number }>("select id from subject where name = 'Art' and class = ?", id)!;
  await classes.renameSubject({ name: 'Drawing', subject: art });
  assert.equal(store.one<{ maximum: number }>(maximumSql, id)?.maximum, 20);
  // When the office renames the class, the class keeps its price although the file doesn't name it any more. That is so
  // as long as the file's prices are the same, even if something else in the file changes.
  await classes.renameClass({ name: 'I', schoolClass: id });
  // The app does this itself after every change that may concern the file.
  reapplyFile(7);
  applyInstitute(`${school}worksheets: no\nfee names: [Books]\n`);
  assert.ok(store.one('select 1 from class_fee where class = ?', id));
  await classes.renameClass({ name: '1', schoolClass: id });
  await classes.deleteClass({ schoolClass: id });
  // When a wrong phone number is corrected in the file, the owner of the wrong one loses the account.
  applyInstitute(school.replace('8000000001', '8000000002'));
  assert.deepEqual([accountsOf('8000000001').length, accountsOf('8000000002').length], [0, 1]);
});

test('colleagues get the special rights that the file gives them, even if they are added to the app later', async () => {
  const person = 'Tom Ray: 8000000005';
  const rights = `    bus managers: {${person}}\n    website editors: {${person}}\n    exam publishers: {${person}}\n`;
  const withRights = school.replace('class prices:', `${rights}class prices:`);
  assert.match(applyInstitute(withRights).join(' '), /Not there yet: .*Tom Ray/);
  const office = actAs('8000000001').service(peopleService);
  const colleague = { first: 'Tim', last: 'Ray', phones: '8000000005', birth: '', gender: '', mail: '' };
  const { id } = await office.addColleague(colleague);
  // The office has typed the wrong first name and corrects it. Only then is he the person whom the file names.
  const corrected = {
    ...colleague,
    first: 'Tom',
    member: String(id),
    role: roles.staff,
    changed: 'name',
    mother: '',
    father: '',
    address: '',
  };
  await office.changeDetails(corrected);
  const tom = actAs('8000000005');
  const buses = tom.service(routeService);
  const website = tom.service(websiteService);
  // Neither call is refused.
  assert.deepEqual((await buses.routes()).routes, []);
  await website.ticks();
  const mayPublish = async () =>
    (await tom.service(examService).exams({ published: false, month: '2026-07-01' })).mayPublish;
  assert.equal(await mayPublish(), true);
  // The office calls him Tommy now. He keeps his rights when something else about the branch changes in the file, and when
  // another colleague gets the same right.
  const renamed = { ...corrected, first: 'Tommy' };
  await office.changeDetails(renamed);
  applyInstitute(withRights.replace('    bus managers', '    sms bought: 100\n    bus managers'));
  assert.equal(await mayPublish(), true);
  applyInstitute(withRights.replaceAll(person, `${person}, Ann Lee: 8000000006`));
  assert.equal(await mayPublish(), true);
  // He loses them when the file names only others.
  applyInstitute(withRights.replaceAll(person, 'Ann Lee: 8000000006'));
  assert.equal(await mayPublish(), false);
  await office.changeDetails({ ...renamed, first: 'Tom' });
  applyInstitute(`${withRights}website: no\n`);
  await assert.rejects(website.ticks(), { message: 'This feature is not enabled for you' });
  assert.match(applyInstitute(school).join(' '), /Tom Ray looks after the buses of Main no more/);
  await assert.rejects(buses.routes(), refused(commonCodes.notAllowed));
  assert.equal(await mayPublish(), false);
});

test('settings for screens in the file apply at once', async () => {
  const strict = greenfield
    .replace('late marks: yes', 'late marks: no')
    .replace('call students: yes', 'call students: no')
    .replace('ask questions: yes', 'ask questions: no')
    .replace(/results show: .*/, 'results show: [grades, remarks]');
  assert.deepEqual(applyInstitute(strict), [
    'As the file says from now on: late marks, teachers call students, students ask questions, results show.',
  ]);
  const ravi = actAs(demoPhones.ravi);
  const asha = actAs(demoPhones.asha);
  const { groups } = await ravi.service(chatService).groups();
  const { key, branch, type, kind } = groups.find(({ name }) => name === '7 B')!;
  const group = { group: key, branch, type, kind };
  /** How many students' phone numbers somebody sees in the group. */
  const countPhones = async (who: ActingPerson) =>
    (await who.service(chatService).members(group)).members.filter(one => one.role === roles.student && one.phone)
      .length;
  assert.equal(await countPhones(ravi), 0);
  assert.ok(await countPhones(asha));
  assert.equal((await ravi.service(attendanceService).classSheet(group)).marksLate, false);
  const learning = actAs(demoPhones.meera).service(courseService);
  assert.equal((await learning.studiedSubjects()).asks, false);
  const { grades } = await actAs(demoPhones.meera).service(resultService).results();
  const partsShownBy = (letters: string) => readShownParts(letters).filter(Boolean);
  assert.deepEqual(partsShownBy(grades[0]!.shownParts), ['grades', 'remarks']);
  // Without any grades the results show only marks, and leave out the columns that would be empty.
  store.run('update subject set graded = 0');
  // Takes the lists "graded subjects" and "grades" out of the file. The remark "# Teachers ..." comes after them.
  applyInstitute(greenfield.replace(/graded subjects:[\s\S]*?(?=\n# Teachers)/, ''));
  const withoutGrades = await actAs(demoPhones.meera).service(resultService).results();
  assert.deepEqual(
    withoutGrades.grades.map(({ grade, shownParts }) => ({ grade, shown: partsShownBy(shownParts) })),
    [{ grade: '', shown: ['marks'] }],
  );

  // A trip is offered only to the classes that the file names, and only until its last day.
  const activitiesFor = async (className: string) => {
    const student = actAs(demoPhones.meera, account => account.className === className);
    return (await student.service(schoolHome).home({ day: '', session: noneChosen })).payables.map(({ name }) => name);
  };
  assert.deepEqual([await activitiesFor('7'), await activitiesFor('10')], [['Planetarium Trip'], []]);
  // The office gives the class another name. Its students still see the trip, also once the file is applied again.
  const classes = asha.service(classService);
  const sevenths = store.all<{ id: number }>("select id from class where name = '7' and branch = 1");
  for (const { id } of sevenths) await classes.renameClass({ schoolClass: id, name: 'Seven' });
  assert.doesNotMatch(applyInstitute(greenfield).join(' '), /Not there yet/);
  assert.deepEqual([await activitiesFor('Seven'), await activitiesFor('10')], [['Planetarium Trip'], []]);
  for (const { id } of sevenths) await classes.renameClass({ schoolClass: id, name: '7' });
  // Whoever names a class that the app doesn't have is told so, because nobody sees the trip.
  assert.match(applyInstitute(greenfield.replace('classes: [7] }', 'classes: [VII] }')).join(' '), /class VII\. What/);
  applyInstitute(greenfield.replace('classes: [7] }', 'until: 2020-01-31 }'));
  assert.deepEqual(await activitiesFor('7'), []);
  applyInstitute(greenfield);
});

test('a file with mistakes changes nothing, and each mistake is reported with its line', () => {
  applyInstitute(school);
  /**
   * The mistakes in the school's file after `from` was replaced by `to`. The file also has a new name for the school,
   * which must not be saved.
   */
  const faults = (from: string, to: string) => {
    try {
      applyInstitute(school.replace('Hill School', 'New Name').replace(from, to));
    } catch (error) {
      assert.ok(error instanceof FileFaults);
      return error.message;
    }
    return '';
  };
  assert.match(faults('8000000001', '80000'), /^Line 8: "80000" is not a mobile number/);
  assert.match(faults('kind: school', 'kind: shool'), /^Line 4: "shool" is not "school" or "coaching"/);
  assert.match(faults('marks: 80', 'mraks: 80'), /Line 15: "mraks" is not known here/);
  assert.match(faults('2500.50', 'much'), /^Line 12: "much" is not an amount/);
  assert.match(faults('kind: school', 'kind:school'), /^Line 4: Each name needs a colon and a space/);
  assert.match(faults('name: New Name', 'name: Hill: New'), /^Line 3: A text that contains a colon needs quotes/);
  // The comma ends the amount, so the rest of it is read as another name.
  assert.equal(
    faults('    new students:', '    every year: { Books: 3,000 }\n    new students:'),
    'Line 11: "000" has no value.',
  );
  // A grade has several values, and all of them are missing here. That is one mistake.
  assert.equal(faults('kind: school', 'kind: school\ngrades: { A1 }'), 'Line 5: "A1" has no value.');
  assert.match(faults('  Main:', '  Main: ['), /^Line \d+: /);
  assert.match(faults('  Main:', '  Centre:'), /^Line 6: The branch "Main" is missing and "Centre" is new/);
  const coaching = `number: 8
name: Hill Classes
kind: coaching
merchant: hill
activities:
  Trip: { amount: 5 }
branches:
  Main:
    administrators: { Rita Paul: 8000000001 }
    bus managers: { Tom Ray: 8000000005 }
class prices:
  - every year: { Books: 5 }
late marks: no
`;
  assert.throws(
    () => applyInstitute(coaching),
    /Line 6: Only a school has activities.\nLine 10: Only a school has bus managers.\nLine 12: Only a school has class prices.\nLine 13: Only a school can do without late marks/,
  );
  assert.match(faults('class prices:', '  main:\nclass prices:'), /^Line 9: The branch main is already in line 6/);
  assert.match(faults('term exams:', 'graded subjects: [Art]\nterm exams:'), /^Line 13: Graded subjects .* none/);
  // Institute 500 is for people who use only the worksheets. A school that gets its number by mistake has to be told.
  assert.match(faults('number: 7', 'number: 500'), /^Line 2: Students of number 500 have worksheets alone/);
  // Somebody has copied the file for another school and forgotten to change the number.
  assert.match(faults('Rita Paul: 8000000001', 'Lata Das: 8000000003'), /^Line 2: 7 is the number of Hill School/);
  assert.match(faults('[1]', '[1, 1]'), /^Line 10: "1" is listed twice/);
  const prices = '    every year:\n      Admission Fee: 1\nterm exams:';
  assert.match(faults('term exams:', prices), /^Line 14: The price Admission Fee is already in line 12/);
  /** The mistakes in a file with grades that reach from one percentage to another, called G0, G1 and so on. */
  const grades = (...ranges: [from: number, to: number][]) => {
    const lines = ranges.map(([from, to], index) => `  G${index}: {from: ${from}, to: ${to}, point: ${index}}\n`);
    return faults('term exams:', `grades:\n${lines.join('')}term exams:`);
  };
  assert.match(grades([0, 50], [50, 100]), /^Line 15: The grades G0 and G1 have marks in common/);
  // The message ends with what would be right: G1 has to end at 50.99.
  assert.match(grades([51, 100], [0, 50]), /^Line 14: Between 50 and 51 percent there is no grade: G1 ends at 50.99/);
  assert.match(grades([33, 100]), /^Line 14: Below 33/);
  assert.match(grades([0, 90]), /^Line 14: The highest grade has to end at 100/);
  const poll = (text: string, branch: string) =>
    `  - text: ${text}\n    branch: ${branch}\n    questions:\n      Why?: [A, B]\n`;
  const polls = (...all: string[]) => faults('term exams:', `polls:\n${all.join('')}term exams:`);
  assert.match(polls(poll('One', 'Mian')), /^Line 15: There is no branch Mian/);
  // A poll that names no branch is for all branches, so Main would have the same poll twice.
  assert.match(polls(poll('One', 'Main'), poll('One', '')), /^Line 18: This poll is already in line 14/);
  assert.match(polls('  - text: One\n'), /^Line 14: A poll needs at least one question/);
  assert.throws(
    () => applyFile('/school.yaml', `${school}logo: hill.png`),
    /^Error: Line 19: "hill.png" is not a picture/,
  );
  assert.match(faults('number: 7\n', ''), /"number" is missing/);
  assert.equal(store.one<{ name: string }>('select name from organisation where id = 7')!.name, 'Hill School');
});

test('a new branch never gets the number of its institute, because calls tell the two apart by their numbers', () => {
  const { next } = store.one<{ next: number }>('select max(id) + 1 next from branch')!;
  applyInstitute(school.replace('number: 7', `number: ${next}`).replace('8000000001', '8000000077'));
  const branches = store.all<{ id: number; name: string }>('select id, name from branch where organisation = ?', next);
  assert.deepEqual(branches, [{ id: next + 1, name: 'Main' }]);
});

test('a branch that was added in the app can’t send SMS until the file names it', async () => {
  /** The file of the demo's coaching institute. */
  const summit = readFileSync(new URL('../demo/institutes/summit.yaml', import.meta.url), 'utf8');
  await actAs(demoPhones.omar).service(branchService).addBranch({ name: 'Hilltop' }, unwritten);
  /** For an SMS to the staff, `to` and `class` have no meaning. */
  const sendSms = () =>
    actAs(demoPhones.omar, one => one.branchName === 'Hilltop')
      .service(messageService)
      .send({ audience: 'staff', text: 'Welcome', to: '0', class: '0' }, unwritten);
  await assert.rejects(sendSms(), refused(activityCodes.noSmsLeft));
  const withBranch = (name: string) =>
    summit.replace('branches:\n', `branches:\n  ${name}:\n    administrators:\n      Omar Khan: 9000000009\n`);
  // The file has to write the name exactly as the app does. Two branches can't differ only in capital letters.
  assert.throws(
    () => applyInstitute(withBranch('HILLTOP')),
    /^Error: Line 6: In the app another branch is called "HILLTOP"/,
  );
  // A branch has bought 1000 SMS unless its file says another number.
  assert.deepEqual(applyInstitute(withBranch('Hilltop')), [
    'Summit Classes stays the head branch, wherever it stands in the file.',
    'Hilltop has 1000 more SMS.',
  ]);
  await sendSms();
});

test('the file means the same branch as before when the office has given its name to another one', async () => {
  const file = `
number: 4712
name: Bay School
kind: school
branches:
  Main: { administrators: { Rita Paul: 8000000051 } }
`;
  applyInstitute(file);
  const branches = actAs('8000000051').service(branchService);
  const { id: addedInApp } = await branches.addBranch({ name: 'Added in the app' }, unwritten);
  const withHarbour = `${file}  Harbour: { sms bought: 500 }\n`;
  applyInstitute(withHarbour);
  const { id: harbour } = store.one<{ id: number }>("select id from branch where name = 'Harbour'")!;
  await branches.renameBranch({ branch: String(harbour), name: 'Old Harbour' });
  await branches.renameBranch({ branch: String(addedInApp), name: 'Harbour' });
  // Otherwise the branch that was added in the app would get the 500 SMS.
  assert.deepEqual(applyInstitute(withHarbour), []);
});

test('an administrator who replaces another one in the file also runs the branches that were added in the app', async () => {
  /** A school's file up to the line that names its administrator. */
  const fileUntilAdministrator =
    'number: 4711\nname: Lake School\nkind: school\nbranches:\n  Main:\n    administrators:\n      ';
  const rita = 'Rita Paul: 8000000041';
  const lata = 'Lata Das: 8000000042';
  applyInstitute(fileUntilAdministrator + rita);
  await actAs('8000000041').service(branchService).addBranch({ name: 'Valley' }, unwritten);
  const branches = () => ['8000000041', '8000000042'].map(phone => accountsOf(phone).map(one => one.branchName));
  for (const [administrator, expected] of [
    [rita, [['Main', 'Valley'], []]],
    [lata, [[], ['Main', 'Valley']]],
    [rita, [['Main', 'Valley'], []]],
  ] as const) {
    applyInstitute(fileUntilAdministrator + administrator);
    assert.deepEqual(branches(), expected);
  }
  // Whoever corrects the name in the file keeps the administrator.
  for (const name of ['rita Paul', 'Rita Paul']) {
    applyInstitute(`${fileUntilAdministrator}${name}: 8000000041`);
    assert.deepEqual(branches(), [['Main', 'Valley'], []]);
    assert.equal(accountsOf('8000000041')[0]!.firstName, name.split(' ')[0]);
  }
  // The file doesn't say where the last name begins, so "Devi" may be a part of the first name.
  store.run("update person set first_name = 'Rita Devi', last_name = 'Paul' where phone = '8000000041'");
  applyInstitute(`${fileUntilAdministrator}Rita Devi Paul: 8000000041`);
  assert.deepEqual(branches(), [['Main', 'Valley'], []]);
  applyInstitute(fileUntilAdministrator + lata);
  assert.deepEqual(branches(), [[], ['Main', 'Valley']]);
});
