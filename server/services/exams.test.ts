import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { numbered, toOptions } from '../../contract/paper.ts';
import { examService, sittingService } from '../../contract/services/exams.ts';
import { setClock, today } from '../domain/clock.ts';
import { store } from '../store/store.ts';
import { actAs, openDemo } from '../testing.ts';

before(openDemo);
const refused = (code: number) => ({ name: 'Refused', code });
const month = () => `${today().slice(0, 7)}-01`;

const ravi = () => actAs('9000000002', ({ otype }) => otype === 'S').service(examService);
const asha = () => actAs('9000000001').service(examService);

const form = () => ({
  ...{ title: 'Poems', startDay: today(), startTime: '10:00', endDay: today(), endTime: '11:30' },
  ...{ shuffle: 'N', instructions: '', kind: 'E' },
});
const objective = { type: 'O', correct: 1, options: toOptions(['<b>', 'b & c']), files: '', marks: '2.5' };
const subjective = { type: 'S', correct: -1, options: '[]', files: '', marks: '5', parent: '-1' };

test('a teacher writes an exam with sections, a stem and options; the order of the paper is kept', async () => {
  const { xl: exam } = await ravi().addAsstNew(form());
  const { xl: section } = await ravi().addQuesSec({ exam, name: 'Part A', remark: '', total: '' });
  const add = (text: string, more = {}) => ravi().addAsstQues({ exam, section, text, ...subjective, ...more });
  await add('Plain');
  const { xl: parent } = await add('Stem', { marks: '0' });
  await add('First below', { ...objective, parent });
  const { xl: last } = await add('After', { marks: '10' });
  await add('Late below', { ...objective, parent });

  const paper = async () => (await ravi().getAsstQues({ exam })).subLst;
  const labels = numbered(await paper()).map(({ question, label }) => `${label} ${question.text}`);
  assert.deepEqual(labels, ['Q1 Plain', 'Q2 Stem', 'Q2A First below', 'Q2B Late below', 'Q3 After']);
  assert.equal((await paper())[2]?.options, objective.options);

  for (const wrong of [
    { marks: '20.5' },
    { marks: '0', parent },
    { parent: last },
    { text: ' ' },
    { ...objective, correct: 2 },
    { ...objective, options: '[]' },
    { ...objective, options: 'x' },
    { files: Array.from({ length: 6 }, (_, at) => `f${at}@a.jpg@1@,`).join('') },
  ])
    await assert.rejects(add('Wrong', wrong), refused(1002), JSON.stringify(wrong));
  await assert.rejects(ravi().deAsstQues({ question: parent }), refused(1004));
  await assert.rejects(ravi().deAsstQuesSec({ section }), refused(1004));
  await assert.rejects(ravi().addAsstNew({ ...form(), endTime: '10:00' }), refused(1002));

  // A question with options becomes a text that others share.
  const { xl: question } = await add('Shared', { ...objective, parent: '-1' });
  await ravi().updAsstQues({ section, question, ...objective, marks: '0', text: 'Shared' });
  assert.equal((await paper()).at(-1)?.options, '[]');
  await ravi().deAsstQues({ question });

  await ravi().copyAsmt({ exam });
  const copies = (await ravi().getAsst({ state: 'D', month: month() })).schRes.filter(({ title }) => title === 'Poems');
  assert.equal(copies.length, 2);
  const copy = (await ravi().getAsstQues({ exam: copies[1]!.key })).subLst;
  assert.deepEqual(
    numbered(copy).map(({ label }) => label),
    ['Q1', 'Q2', 'Q2A', 'Q2B', 'Q3'],
  );
});

test('classes sit an exam whole, or chosen students of them', async () => {
  const { xl: exam } = await ravi().addAsstNew(form());
  const { schRes: classes } = await ravi().getClsByUser({ exam });
  const seven = classes.find(({ name }) => name === '7')!;
  const english = (await ravi().getSubByCls({ class: seven.key })).schRes.find(({ name }) => name === 'English')!;
  await ravi().addAsstPart({ exam, class: seven.key, subject: english.key });
  const pair = async () => (await ravi().getClsByUser({ exam })).subLst[0]!;
  const at = { exam: (await pair()).key, subject: english.id, class: seven.id };
  const students = (await ravi().getAsstStu({ ...at, sections: '' })).schRes;
  assert.equal((await pair()).students, String(students.length));
  assert.ok(students.every(({ chosen, section }) => chosen === 'Y' && seven.sections.includes(`${section}@@`)));

  const nina = students.find(({ name }) => name === 'Nina Paul')!;
  await assert.rejects(ravi().updAsstPart({ ...at, sections: [], students: [] }), refused(1002));
  await ravi().updAsstPart({ ...at, sections: [nina.section], students: [nina.key] });
  assert.deepEqual([(await pair()).students, (await pair()).sections], ['1', nina.section]);
  const row = (await ravi().getAsst({ state: 'D', month: month() })).schRes.find(({ key }) => key === exam)!;
  assert.deepEqual([row.places, row.subjects, row.students], ['7 - B', 'English', '1']);
});

test('sections with a comma in their names stay whole; a paper without questions has nothing to count', async () => {
  const omar = actAs('9000000009');
  store.run("update section set name = 'Mon, Wed' where name = 'Morning'");
  const { xl: exam } = await omar.service(examService).addAsstNew({ ...form(), kind: 'P' });
  const classes = async () => omar.service(examService).getClsByUser({ exam });
  const of = (await classes()).schRes.find(({ name }) => name === 'Science 11')!;
  const [subject] = (await omar.service(examService).getSubByCls({ class: of.key })).schRes;
  await omar.service(examService).addAsstPart({ exam, class: of.key, subject: subject!.key });
  await omar.service(examService).updAsstStat({ exam, state: 'P' });
  const { schRes: rows } = await omar.service(examService).getAsst({ state: 'P', month: month() });
  const row = rows.find(({ key }) => key === exam)!;
  assert.equal(row.sections.split(',').length, 1);
  assert.equal((await classes()).subLst[0]?.places, 'Mon%2C Wed');

  const lena = actAs('9000000010').service(sittingService);
  setClock(Date.parse(`${today()}T10:30:00+05:30`));
  await lena.getAsstQuesS({ exam, mode: 'S', device: 'phone' });
  const { schRes: sat } = await omar.service(sittingService).getAsstCheck({ exam, section: '-1' });
  const { checked, attempted } = sat.find(({ name }) => name === 'Lena Voss')!;
  assert.deepEqual([checked, attempted], ['0/0', '0/0']);
  setClock(Date.now());
  store.run("update section set name = 'Morning' where name = 'Mon, Wed'");
});

test('a student of two batches sits an exam once', async () => {
  const omar = actAs('9000000009').service(examService);
  const { xl: exam } = await omar.addAsstNew(form());
  const of = (await omar.getClsByUser({ exam })).schRes.find(({ name }) => name === 'Science 11')!;
  const [physics] = (await omar.getSubByCls({ class: of.key })).schRes;
  await omar.addAsstPart({ exam, class: of.key, subject: physics!.key });
  const [evening] = of.sections.split(',').flatMap(entry => (entry.endsWith('@@Evening') ? entry.split('@@') : []));
  store.run(
    `insert into enrolment(account, class, section) select e.account, e.class, ? from enrolment e
     join account a on a.id = e.account join person p on p.id = a.person where p.phone = '9000000010'`,
    evening,
  );
  const [part] = (await omar.getClsByUser({ exam })).subLst;
  const { schRes: rows } = await omar.getAsstStu({ exam, sections: '', subject: physics!.id, class: of.id });
  assert.equal(part?.students, String(new Set(rows.map(({ id }) => id)).size));
  assert.equal(rows.filter(({ name }) => name === 'Lena Voss').length, 2);
});

test('who wrote an exam changes it while it is a draft; who manages the courses publishes it', async () => {
  const { xl: exam } = await ravi().addAsstNew(form());
  await assert.rejects(asha().updAsstNew({ exam, ...form() }), refused(1001));
  await assert.rejects(ravi().updAsstStat({ exam, state: 'P' }), refused(1001));
  await asha().updAsstStat({ exam, state: 'P' });
  await assert.rejects(ravi().updAsstNew({ exam, ...form() }), refused(1001));
  await assert.rejects(ravi().updAsstRes({ exam, flag: 'Y' }), refused(1001));
  await asha().updAsstStat({ exam, state: 'D' });
  await assert.rejects(ravi().delAsst({ exam }), refused(1001));
  await ravi().updAsstNew({ exam, ...form(), kind: 'P' });
  await ravi().updAsstStat({ exam, state: 'P' });
});
