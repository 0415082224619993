import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { before, test } from 'node:test';
import { unwritten } from '../../client/remote/client.ts';
import { attendanceService } from '../../contract/services/attendance.ts';
import { branchService } from '../../contract/services/branches.ts';
import { chatService } from '../../contract/services/chat.ts';
import { classService } from '../../contract/services/classes.ts';
import { communityService } from '../../contract/services/community.ts';
import { courseService } from '../../contract/services/courses.ts';
import { examService } from '../../contract/services/exams.ts';
import { schoolHome } from '../../contract/services/home.ts';
import { resultService } from '../../contract/services/marks.ts';
import { messageService } from '../../contract/services/messages.ts';
import { peopleService } from '../../contract/services/people.ts';
import { routeService } from '../../contract/services/routes.ts';
import { sessionService } from '../../contract/services/sessions.ts';
import { websiteService } from '../../contract/services/website.ts';
import { store } from '../store/store.ts';
import { type ActingPerson, actAs, openDemo } from '../testing.ts';
import { FileFaults } from '../written-file.ts';
import { accountsOf } from './accounts.ts';
import { today } from './clock.ts';
import { applyFile, applyInstitute, reapplyFile } from './institutes.ts';

before(openDemo);
const greenfield = readFileSync(new URL('../demo/institutes/greenfield.yaml', import.meta.url), 'utf8');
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

test('the demo is as its files say, and a changed file changes just that', () => {
  assert.deepEqual(applyInstitute(greenfield), []);
  const changed = greenfield
    .replace('Annual Fee: 3000', 'Annual Fee: 3500')
    .replace('sms bought: 1000 ', 'sms bought: 1500 ')
    .replace('Outstanding', 'Excellent work');
  const left = () => store.one<{ left: number }>('select sms_left "left" from branch where id = 1')!.left;
  const before = left();
  const report = applyInstitute(changed);
  assert.equal(left(), before + 500);
  assert.deepEqual(
    new Set(report.map(line => line.replace(/for \d+ /, ''))),
    new Set(['Main has 500 more SMS.', 'Changed the price Annual Fee.', 'Changed the grade A1.']),
  );
  assert.deepEqual(applyInstitute(changed), []);
  // An exam that has marks stays, whatever the file says.
  assert.ok(
    applyInstitute(changed.replace('Unit Test:', 'Class Test:')).some(line => /Unit Test is in use/.test(line)),
  );
  applyInstitute(changed);
  // Fewer SMS, a branch that is left out, and an administrator who goes and comes back.
  const fewer = changed.replace('bought: 1500', 'bought: 100').replace(/ {2}Lakeside:[^#]*\d{10}\n/, '');
  assert.deepEqual(applyInstitute(fewer), [
    'The branch Lakeside is not in the file any more. It stays as it is, with its administrators.',
    'Main has 1400 fewer SMS.',
  ]);
  const other = greenfield.replace('Leela Menon: 9000000012', 'Lata Menon: 9000000012');
  assert.match(applyInstitute(other).join(' '), /Leela Menon is no administrator/);
  assert.match(applyInstitute(greenfield).join(' '), /Leela Menon is an administrator of Lakeside again/);
});

test('what people have entered holds, and the report says so', () => {
  const closed = greenfield.replace('    teachers enter marks: yes\n', '');
  assert.match(applyInstitute(closed)[0]!, /^Teachers enter no more marks of 5 for First Term/);
  assert.deepEqual(applyInstitute(closed), []);
  applyInstitute(greenfield);
  const maxima = () => store.all('select id, theory from term_exam order by id');
  const before = maxima();
  const lower = applyInstitute(greenfield.replace('marks: 100', 'marks: 50'));
  assert.match(lower[0]!, /has a mark of \d+ in Unit Test: its maximum marks stay/);
  assert.deepEqual(maxima(), before);

  // Grades that count other points stay with those who were given them.
  const given = () =>
    store.all(
      `select m.account, g.name from mark m join subject s on s.id = m.subject and s.graded = 1
         join class c on c.id = s.class join grade g on g.branch = c.branch and g.point = m.marks order by m.exam, m.account`,
    );
  const grades = given();
  applyInstitute(greenfield.replace('point: 10', 'point: 9').replace('90.99, point: 9', '90.99, point: 10'));
  assert.ok(grades.length);
  assert.deepEqual(given(), grades);
  applyInstitute(greenfield);

  // A poll with one question that is corrected keeps the answers to the others.
  const questions = store.all<{ id: number }>('select id from poll_question where poll = 1 order by id');
  for (const { id } of questions)
    store.run('insert into poll_answer(question, account, option) values (?, 1, 0) on conflict do nothing', id);
  applyInstitute(greenfield.replace('By car]', 'By train]'));
  const answered = store.all<{ id: number }>('select question id from poll_answer where account = 1 order by question');
  assert.deepEqual(answered, questions.slice(1));
  applyInstitute(greenfield);
});

test('a new school has one administrator, and what its file says of classes comes with them', async () => {
  assert.match(
    applyInstitute(school).join(' '),
    /Made the institute Hill School.*Rita Paul.*no classes yet.*First Term.*Not there yet: class 1, subject Art/,
  );
  const rita = actAs('8000000001');
  // The community begins with the pages of the institute and of the branch.
  const pages = async () => (await rita.service(communityService).newPosts({ newest: '0' })).pages;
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
  await rita.service(sessionService).addSession({ ...span, copy: 'NA' });
  const { id } = await classes.addClass({ name: '1', level: 1 });
  const price = store.one<{ amount: number }>('select amount from class_fee where class = ?', id);
  assert.equal(price!.amount, 250_050);
  await classes.addSubject({ name: 'Art', schoolClass: id });
  const most = 'select m.maximum from term_maximum m join term_exam x on x.id = m.exam where x.class = ?';
  assert.equal(store.one<{ maximum: number }>(most, id)!.maximum, 20);
  // The office calls the class otherwise: it keeps its price.
  await classes.renameClass({ name: 'I', schoolClass: id });
  reapplyFile(7);
  applyInstitute(`${school}worksheets: no\n`);
  assert.ok(store.one('select 1 from class_fee where class = ?', id));
  await classes.renameClass({ name: '1', schoolClass: id });
  await classes.deleteClass({ schoolClass: id });
  // A mistyped number is mended in the file, and no stranger keeps the account.
  applyInstitute(school.replace('8000000001', '8000000002'));
  assert.deepEqual([accountsOf('8000000001').length, accountsOf('8000000002').length], [0, 1]);
});

test('whom the file trusts with buses, website or exams may look after them, also who comes later', async () => {
  const person = 'Tom Ray: 8000000005';
  const trusts = `    bus managers: {${person}}\n    website editors: {${person}}\n    exam publishers: {${person}}\n`;
  const trusting = school.replace('class prices:', `${trusts}class prices:`);
  assert.match(applyInstitute(trusting).join(' '), /Not there yet: .*Tom Ray/);
  const office = actAs('8000000001').service(peopleService);
  const colleague = { first: 'Tim', last: 'Ray', phones: '8000000005', birth: '', gender: '', mail: '' };
  const { id } = await office.addColleague(colleague);
  // A slip of the office, which it mends.
  const mended = { ...colleague, first: 'Tom', member: String(id), role: 'E', from: -1, to: -1, changed: 'name' };
  await office.changeDetails({ ...mended, mother: '', father: '', address: '' });
  const tom = actAs('8000000005');
  const buses = tom.service(routeService);
  const website = tom.service(websiteService);
  assert.deepEqual((await buses.routes()).routes, []);
  await website.ticks();
  const publishes = async () =>
    (await tom.service(examService).exams({ published: false, month: '2026-07-01' })).publishes;
  assert.equal(await publishes(), true);
  applyInstitute(`${trusting}website: no\n`);
  await assert.rejects(website.ticks(), { message: 'This feature is not enabled for you' });
  assert.match(applyInstitute(school).join(' '), /Tom Ray looks after the buses of Main no more/);
  await assert.rejects(buses.routes(), { code: 1001 });
  assert.equal(await publishes(), false);
});

test('what the file settles for screens holds at once', async () => {
  const strict = greenfield
    .replace('late marks: yes', 'late marks: no')
    .replace('call students: yes', 'call students: no')
    .replace('ask questions: yes', 'ask questions: no')
    .replace(/results show: .*/, 'results show: [grades, remarks]');
  assert.deepEqual(applyInstitute(strict), [
    'As the file says from now on: late marks, teachers call students, students ask questions, results show.',
  ]);
  const ravi = actAs('9000000002');
  const asha = actAs('9000000001');
  const { groups } = await ravi.service(chatService).groups();
  const { key, branch, type, kind } = groups.find(({ name }) => name === '7 B')!;
  const group = { group: key, branch, type, kind };
  const phones = async (who: ActingPerson) =>
    (await who.service(chatService).members(group)).members.filter(one => one.role === 'S' && one.phone).length;
  assert.equal(await phones(ravi), 0);
  assert.ok(await phones(asha));
  assert.equal((await ravi.service(attendanceService).classSheet(group)).marksLate, false);
  const learning = actAs('9000000003').service(courseService);
  assert.equal((await learning.studiedSubjects()).asks, false);
  const { grades } = await actAs('9000000003').service(resultService).results();
  assert.equal(grades[0]!.look, 'YYNYNYY');
  // Where nobody has written grades there are marks, and beside them no empty columns.
  store.run('update subject set graded = 0');
  applyInstitute(greenfield.replace(/graded subjects:[\s\S]*?(?=\n# Teachers)/, ''));
  const bare = await actAs('9000000003').service(resultService).results();
  assert.deepEqual(
    bare.grades.map(({ grade, look }) => [grade, look]),
    [['', 'NYNYNNN']],
  );

  // A trip is for its classes, until its day.
  const offered = async (className: string) => {
    const student = actAs('9000000003', account => account.className === className);
    return (await student.service(schoolHome).home({ day: '', session: 'null@@' })).payables.map(({ name }) => name);
  };
  assert.deepEqual([await offered('7'), await offered('10')], [['Planetarium Trip'], []]);
  applyInstitute(greenfield.replace('classes: [7] }', 'until: 2020-01-31 }'));
  assert.deepEqual(await offered('7'), []);
  applyInstitute(greenfield);
});

test('a file with faults changes nothing and says in which lines they are', () => {
  applyInstitute(school);
  const faults = (from: string, to: string) => {
    try {
      applyInstitute(school.replace('Hill School', 'Changed').replace(from, to));
    } catch (error) {
      assert.ok(error instanceof FileFaults);
      return error.message;
    }
    return '';
  };
  assert.match(faults('8000000001', '80000'), /^Line 8: "80000" is no mobile number/);
  assert.match(faults('kind: school', 'kind: shool'), /^Line 4: "shool" is no kind/);
  assert.match(faults('marks: 80', 'mraks: 80'), /Line 15: "mraks" is not known here/);
  assert.match(faults('2500.50', 'much'), /^Line 12: "much" is no amount/);
  assert.match(faults('  Main:', '  Main: ['), /^Line \d+: /);
  assert.match(faults('  Main:', '  Centre:'), /^Line 6: The branch "Main" is missing and "Centre" is new/);
  const turned = school.replace('kind: school', 'kind: coaching').replace(/class prices:[\s\S]*(?=term)/, '');
  assert.throws(() => applyInstitute(turned), /Line 4: Hill School is a school/);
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
  assert.match(faults('class prices:', '  main:\nclass prices:'), /^Line 9: The branch main stands in line 6/);
  assert.match(faults('term exams:', 'graded subjects: [Art]\nterm exams:'), /^Line 13: Graded subjects .* none/);
  assert.match(faults('number: 7', 'number: 500'), /^Line 2: Students of number 500 have worksheets alone/);
  // A file that was copied for another school, with the number of this one.
  assert.match(faults('Rita Paul: 8000000001', 'Lata Das: 8000000003'), /^Line 2: 7 is the number of Hill School/);
  assert.match(faults('[1]', '[1, 1]'), /^Line 10: "1" stands there twice/);
  const prices = '    every year:\n      Admission Fee: 1\nterm exams:';
  assert.match(faults('term exams:', prices), /^Line 14: The price Admission Fee stands in line 12/);
  const grades = (...bands: [number, number][]) =>
    faults(
      'term exams:',
      `grades:\n${bands.map(([from, to], at) => `  G${at}: {from: ${from}, to: ${to}, point: ${at}}\n`).join('')}term exams:`,
    );
  assert.match(grades([0, 50], [50, 100]), /^Line 15: The grades G0 and G1 have marks in common/);
  assert.match(grades([51, 100], [0, 50]), /^Line 14: Between 50 and 51 percent there is no grade: G1 ends at 50.99/);
  assert.match(grades([33, 100]), /^Line 14: Below 33/);
  assert.match(grades([0, 90]), /^Line 14: The highest grade ends at 100/);
  const poll = (text: string, branch: string) =>
    `  - text: ${text}\n    branch: ${branch}\n    questions:\n      Why?: [A, B]\n`;
  const polls = (...all: string[]) => faults('term exams:', `polls:\n${all.join('')}term exams:`);
  assert.match(polls(poll('One', 'Mian')), /^Line 15: There is no branch Mian/);
  assert.match(polls(poll('One', 'Main'), poll('One', '')), /^Line 18: This poll stands in line 14/);
  assert.match(polls('  - text: One\n'), /^Line 14: A poll has at least one question/);
  assert.throws(
    () => applyFile('/school.yaml', `${school}logo: hill.png`),
    /^Error: Line 19: "hill.png" is no picture/,
  );
  assert.match(faults('number: 7\n', ''), /"number" is missing/);
  assert.equal(store.one<{ name: string }>('select name from organisation where id = 7')!.name, 'Hill School');
});

test('no branch bears the number of its institute: calls tell the two apart by it', () => {
  const { next } = store.one<{ next: number }>('select max(id) + 1 next from branch')!;
  applyInstitute(school.replace('7', String(next)).replace('8000000001', '8000000077'));
  const branches = store.all<{ id: number; name: string }>('select id, name from branch where organisation = ?', next);
  assert.deepEqual(branches, [{ id: next + 1, name: 'Main' }]);
});

test('a branch that is added in the app has its administrators, and SMS as soon as the file says so', async () => {
  const summit = readFileSync(new URL('../demo/institutes/summit.yaml', import.meta.url), 'utf8');
  await actAs('9000000009').service(branchService).addBranch({ name: 'Hilltop' }, unwritten);
  const write = () =>
    actAs('9000000009', one => one.branchName === 'Hilltop')
      .service(messageService)
      .send({ audience: 'staff', text: 'Welcome', to: '0', class: '0' }, unwritten);
  await assert.rejects(write(), { code: 163 });
  const list = (name: string) =>
    summit.replace('branches:\n', `branches:\n  ${name}:\n    administrators:\n      Omar Khan: 9000000009\n`);
  assert.throws(() => applyInstitute(list('HILLTOP')), /^Error: Line 6: In the app another branch is called "HILLTOP"/);
  const listed = list('Hilltop');
  assert.deepEqual(applyInstitute(listed), ['Hilltop has 1000 more SMS.']);
  await write();
});

test('who takes the place of an administrator in the file also runs what the app has added', async () => {
  const lake = 'number: 4711\nname: Lake School\nkind: school\nbranches:\n  Main:\n    administrators:\n      ';
  const rita = 'Rita Paul: 8000000041';
  const lata = 'Lata Das: 8000000042';
  applyInstitute(lake + rita);
  await actAs('8000000041').service(branchService).addBranch({ name: 'Valley' }, unwritten);
  const branches = () => ['8000000041', '8000000042'].map(phone => accountsOf(phone).map(one => one.branchName));
  for (const [file, expected] of [
    [rita, [['Main', 'Valley'], []]],
    [lata, [[], ['Main', 'Valley']]],
    [rita, [['Main', 'Valley'], []]],
  ] as const) {
    applyInstitute(lake + file);
    assert.deepEqual(branches(), expected);
  }
});
