import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { toStoredList } from '../../contract/attachments.ts';
import { commonCodes, learningCodes } from '../../contract/codes.ts';
import { noStem, numbered, toOptions } from '../../contract/paper.ts';
import { orgTypes } from '../../contract/records.ts';
import { allSections, examService, readSections, sittingService } from '../../contract/services/exams.ts';
import { momentOf, setClock, today } from '../domain/clock.ts';
import { signedKey } from '../domain/secrets.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo, refused, resetClock } from '../testing.ts';

before(openDemo);
/** The lists of exams name a month by its first day. */
const thisMonth = () => `${today().slice(0, 7)}-01`;

const ravi = () => actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school).service(examService);
const asha = () => actAs(demoPhones.asha).service(examService);

/** The fields of a new exam, which is today from 10:00 to 13:30. At noon, when the tests run, it is not over. */
const examFields = () => ({
  title: 'Poems',
  startDay: today(),
  startTime: '10:00',
  endDay: today(),
  endTime: '13:30',
  shuffle: false,
  instructions: '',
  kind: 'exam',
});
/** A question whose second option is right. */
const objective = { type: 'options', correct: 1, options: toOptions(['<b>', 'b & c']), files: '', marks: '2.5' };
/** A question that is answered in words, so no option is right. */
const subjective = { type: 'words', correct: -1, options: '[]', files: '', marks: '5', parent: noStem };

/**
 * Adds an exam that can be published, with a question of 0 marks and a part for one class. Returns the exam's key.
 */
async function addPublishable(author: ReturnType<typeof asha>, className: string, fields = {}) {
  const { key: exam } = await author.addExam({ ...examFields(), ...fields });
  const { key: section } = await author.addSection({ exam, name: 'Section A', remark: '', total: '' });
  await author.addQuestion({ exam, section, text: 'Read this.', ...subjective, marks: '0' });
  const schoolClass = (await author.classes({ exam })).classes.find(({ name }) => name === className)!;
  const [subject] = (await author.subjects({ schoolClass: schoolClass.key })).subjects;
  await author.addPart({ exam, schoolClass: schoolClass.key, subject: subject!.key });
  return exam;
}

test('a teacher writes an exam with sections, a stem and options; the order of the paper is kept', async () => {
  const { key: exam } = await ravi().addExam(examFields());
  const { key: section } = await ravi().addSection({ exam, name: 'Section A', remark: '', total: '' });
  const add = (text: string, fields = {}) => ravi().addQuestion({ exam, section, text, ...subjective, ...fields });
  await add('Plain');
  const { key: parent } = await add('Stem', { marks: '0' });
  await add('First below', { ...objective, parent });
  const { key: last } = await add('After', { marks: '10' });
  await add('Late below', { ...objective, parent });

  const paper = async () => (await ravi().questions({ exam })).questions;
  const labelsAndTexts = numbered(await paper()).map(({ question, label }) => `${label} ${question.text}`);
  assert.deepEqual(labelsAndTexts, ['Q1 Plain', 'Q2 Stem', 'Q2A First below', 'Q2B Late below', 'Q3 After']);
  assert.equal((await paper())[2]?.options, objective.options);

  const sixFiles = Array.from({ length: 6 }, (_, index) => ({ id: `f${index}`, name: 'a.jpg', size: 1, duration: '' }));
  const wrongFields = {
    'more than 20 marks': { marks: '20.5' },
    'a stem below a stem': { marks: '0', parent },
    'below a question that is no stem': { parent: last },
    'no text': { text: ' ' },
    'a correct option that does not exist': { ...objective, correct: 2 },
    'no options': { ...objective, options: '[]' },
    'unreadable options': { ...objective, options: 'x' },
    'more than 5 files': { files: toStoredList(sixFiles) },
  };
  for (const [fault, fields] of Object.entries(wrongFields))
    await assert.rejects(add('Wrong', fields), refused(commonCodes.notValid), fault);
  // Neither a stem with questions below it nor a section with questions can be deleted.
  await assert.rejects(ravi().deleteQuestion({ question: parent }), refused(learningCodes.inUse));
  await assert.rejects(ravi().deleteSection({ section }), refused(learningCodes.inUse));
  // This exam would end when it starts.
  await assert.rejects(ravi().addExam({ ...examFields(), endTime: '10:00' }), refused(commonCodes.notValid));

  // A question with 0 marks is a stem, so it loses its options.
  const { key: question } = await add('Shared', { ...objective, parent: noStem });
  await ravi().changeQuestion({ section, question, ...objective, marks: '0', text: 'Shared' });
  assert.equal((await paper()).at(-1)?.options, '[]');
  await ravi().deleteQuestion({ question });

  await ravi().copyExam({ exam });
  // The copy has the same title as the exam.
  const examAndCopy = (await ravi().exams({ published: false, month: thisMonth() })).exams.filter(
    ({ title }) => title === 'Poems',
  );
  assert.equal(examAndCopy.length, 2);
  const copiedQuestions = (await ravi().questions({ exam: examAndCopy[1]!.key })).questions;
  assert.deepEqual(
    numbered(copiedQuestions).map(({ label }) => label),
    ['Q1', 'Q2', 'Q2A', 'Q2B', 'Q3'],
  );
});

test('staff and students find a long practice in each month in which it takes place', async () => {
  // It begins today, on 15 June.
  const exam = await addPublishable(ravi(), '7', { kind: 'practice', title: 'Long', endDay: '2026-07-10' });
  await ravi().publishExam({ exam, published: true });
  setClock(momentOf('2026-07-11', '12:00'));
  const nina = actAs(demoPhones.nina).service(sittingService);
  const isListed = async (month: string) => {
    const lists = [await ravi().exams({ published: true, month }), await nina.givenExams({ over: true, month })];
    return lists.map(({ exams }) => exams.some(({ title }) => title === 'Long'));
  };
  for (const month of ['2026-06-01', '2026-07-01']) assert.deepEqual(await isListed(month), [true, true], month);
  for (const month of ['2026-05-01', '2026-08-01']) assert.deepEqual(await isListed(month), [false, false], month);
  resetClock();
});

test('an exam is for all students of a class, or for chosen ones', async () => {
  const { key: exam } = await ravi().addExam(examFields());
  const { classes } = await ravi().classes({ exam });
  const seven = classes.find(({ name }) => name === '7')!;
  const english = (await ravi().subjects({ schoolClass: seven.key })).subjects.find(({ name }) => name === 'English')!;
  await ravi().addPart({ exam, schoolClass: seven.key, subject: english.key });
  const part = async () => (await ravi().classes({ exam })).parts[0]!;
  const partIds = { exam, subject: english.id, schoolClass: seven.id };
  const students = (await ravi().students({ ...partIds, sections: '' })).students;
  assert.equal((await part()).students, students.length);
  const sectionIds = readSections(seven.sections).map(({ id }) => id);
  assert.ok(students.every(({ chosen, section }) => chosen && sectionIds.includes(section)));

  const nina = students.find(({ name }) => name === 'Nina Paul')!;
  // At least one student has to be chosen.
  await assert.rejects(ravi().changePart({ ...partIds, sections: [], students: [] }), refused(commonCodes.notValid));
  // Somebody who has left the class since the page was opened is left out.
  const gone = signedKey('member', actAs(demoPhones.tara).account.id);
  await ravi().changePart({ ...partIds, sections: [nina.section], students: [nina.key, gone] });
  assert.deepEqual([(await part()).students, (await part()).sectionIds], [1, nina.section]);
  const row = (await ravi().exams({ published: false, month: thisMonth() })).exams.find(({ key }) => key === exam)!;
  assert.deepEqual([row.places, row.subjects, row.students], ['7 - B', 'English', 1]);
});

test('a section can have a comma in its name; questions of 0 marks do not count as answered or checked', async () => {
  const omar = actAs(demoPhones.omar);
  store.run("update section set name = 'Mon, Wed' where name = 'Morning'");
  const exam = await addPublishable(omar.service(examService), 'Science 11', { kind: 'practice' });
  const classes = async () => omar.service(examService).classes({ exam });
  await omar.service(examService).publishExam({ exam, published: true });
  const { exams: rows } = await omar.service(examService).exams({ published: true, month: thisMonth() });
  const row = rows.find(({ key }) => key === exam)!;
  // The comma in the section's name must not make two sections of it.
  assert.equal(row.sections.split(',').length, 1);
  // Commas separate the names, so a comma within a name is sent as "%2C".
  assert.equal((await classes()).parts[0]?.sectionNames, 'Mon%2C Wed');

  const lena = actAs(demoPhones.lena).service(sittingService);
  // The exam runs from 10:00 to 13:30.
  setClock(momentOf(today(), '10:30'));
  await lena.openPaper({ exam, mode: 'sit', device: 'phone' });
  const { students: sitters } = await omar.service(sittingService).sheets({ exam, section: allSections });
  const { checked, attempted } = sitters.find(({ name }) => name === 'Lena Voss')!;
  // The only question of the exam has 0 marks.
  assert.deepEqual([checked, attempted], ['0/0', '0/0']);
  resetClock();
  store.run("update section set name = 'Morning' where name = 'Mon, Wed'");
});

test('a class without sections is called by its name alone', async () => {
  // Class 10 has no sections. Here it studies a subject, so that it can sit an exam.
  store.run("insert into subject_class(learning_subject, class) select 1, id from class where name = '10'");
  const { key: exam } = await asha().addExam(examFields());
  const ten = (await asha().classes({ exam })).classes.find(({ name }) => name === '10')!;
  const [subject] = (await asha().subjects({ schoolClass: ten.key })).subjects;
  await asha().addPart({ exam, schoolClass: ten.key, subject: subject!.key });
  const row = (await asha().exams({ published: false, month: thisMonth() })).exams.find(({ key }) => key === exam)!;
  assert.equal(row.places, '10');
  assert.equal((await asha().classes({ exam })).parts[0]?.sectionNames, '');
  store.run("delete from subject_class where class in (select id from class where name = '10')");
});

/** Adds an exam in physics for the course "Science 11", and returns the names by which calls find its parts. */
async function addPhysicsExam() {
  const omar = actAs(demoPhones.omar).service(examService);
  const { key: exam } = await omar.addExam(examFields());
  const course = (await omar.classes({ exam })).classes.find(({ name }) => name === 'Science 11')!;
  const physics = (await omar.subjects({ schoolClass: course.key })).subjects[0]!;
  await omar.addPart({ exam, schoolClass: course.key, subject: physics.key });
  return { exam, course, physics, partIds: { exam, subject: physics.id, schoolClass: course.id } };
}
/** Lena is in the batch "Morning" of "Science 11". This adds her to another batch. */
const addLenaTo = (course: string | number, batch: string | number) =>
  store.addWithoutId('enrolment', {
    account: Number(actAs(demoPhones.lena).account.id),
    class: Number(course),
    section: Number(batch),
  });
const isLena = ({ name }: { name: string }) => name === 'Lena Voss';

test('a student of two batches counts once, and is listed in both', async () => {
  const omar = actAs(demoPhones.omar);
  const { exam, course, partIds } = await addPhysicsExam();
  const evening = readSections(course.sections).find(({ name }) => name === 'Evening')!.id;
  addLenaTo(course.id, evening);
  const [part] = (await omar.service(examService).classes({ exam })).parts;
  const { students: rows } = await omar.service(examService).students({ ...partIds, sections: '' });
  assert.equal(part?.students, new Set(rows.map(({ id }) => id)).size);
  const batchesOfLena = rows.filter(isLena).map(({ section }) => section);
  assert.equal(batchesOfLena.length, 2);
  for (const section of batchesOfLena)
    assert.ok((await omar.service(sittingService).sheets({ exam, section })).students.some(isLena));
});

test('a student of two courses that sit the same exam is listed in both', async () => {
  const omar = actAs(demoPhones.omar);
  const { exam, physics } = await addPhysicsExam();
  const foundation = store.one<{ id: number }>("select id from class where name = 'Foundation'")!.id;
  const noon = store.one<{ id: number }>('select id from section where class = ?', foundation)!.id;
  store.addWithoutId('subject_class', { class: foundation, learning_subject: physics.id });
  addLenaTo(foundation, noon);
  const schoolClass = String(foundation);
  await omar.service(examService).addPart({ exam, schoolClass, subject: physics.key });
  const { students } = await omar.service(sittingService).sheets({ exam, section: String(noon) });
  assert.equal(students.find(isLena)?.place, 'Foundation - Noon');

  // `deletePart` takes the subject's id, and not the key that `addPart` takes.
  await omar.service(examService).deletePart({ exam, schoolClass, subject: physics.id });
  assert.equal((await omar.service(examService).classes({ exam })).parts.length, 1);
});

test('an exam names the batches for which it can be meant', async () => {
  const omar = actAs(demoPhones.omar).service(examService);
  const { exam, partIds } = await addPhysicsExam();
  const batches = async () => (await omar.classes({ exam })).parts[0]?.sectionNames;
  // The whole course sits the exam. Lena attends "Morning" and, since an earlier test, "Evening". All others attend only
  // "Morning", so the exam is meant for this batch.
  assert.equal(await batches(), 'Morning');
  // When Lena sits it alone, it can be meant for either of her batches.
  const lena = (await omar.students({ ...partIds, sections: '' })).students.find(isLena)!;
  await omar.changePart({ ...partIds, sections: [lena.section], students: [lena.key] });
  assert.equal(await batches(), 'Evening,Morning');
});

test('students whom their batches don’t let sign in any more do not sit a new exam of the course', async () => {
  const countSitters = async () => {
    const omar = actAs(demoPhones.omar).service(examService);
    const exam = await addPublishable(omar, 'Science 11');
    return (await omar.classes({ exam })).parts[0]!.students;
  };
  assert.notEqual(await countSitters(), 0);
  // All batches of the demo have ended long ago.
  setClock(momentOf('2030-06-15', '12:00'));
  assert.equal(await countSitters(), 0);
  // Lena goes on in another course, which opens the app for her. She doesn't sit the exams of the old one.
  store.run("update batch set until = null where section in (select id from section where name = 'Noon')");
  assert.ok(actAs(demoPhones.lena).account);
  assert.equal(await countSitters(), 0);
  resetClock();
});

test('the author changes an exam while it is a draft; a colleague who manages the courses publishes it', async () => {
  const exam = await addPublishable(ravi(), '7');
  // Asha manages the courses, but Ravi is the author.
  await assert.rejects(asha().changeExam({ exam, ...examFields() }), refused(commonCodes.notAllowed));
  await assert.rejects(ravi().publishExam({ exam, published: true }), refused(commonCodes.notAllowed));
  await asha().publishExam({ exam, published: true });
  await assert.rejects(ravi().changeExam({ exam, ...examFields() }), refused(commonCodes.notAllowed));
  await assert.rejects(ravi().publishResults({ exam, published: true }), refused(commonCodes.notAllowed));
  // Once an exam was published, it can't be deleted, even as a draft.
  await asha().publishExam({ exam, published: false });
  await assert.rejects(ravi().deleteExam({ exam }), refused(commonCodes.notAllowed));
  // Authors may publish a practice themselves.
  await ravi().changeExam({ exam, ...examFields(), kind: 'practice' });
  await ravi().publishExam({ exam, published: true });

  // After Ravi has left the school, Asha corrects the exam in his place.
  await asha().publishExam({ exam, published: false });
  const { account } = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school);
  store.change('account', account.id, { active: 0 });
  const drafts = (await asha().exams({ published: false, month: thisMonth() })).exams;
  assert.equal(drafts.find(({ key }) => key === exam)!.author, actAs(demoPhones.asha).account.member);
  await asha().changeExam({ exam, ...examFields() });
  store.change('account', account.id, { active: 1 });
  await assert.rejects(asha().changeExam({ exam, ...examFields() }), refused(commonCodes.notAllowed));
});

test('an exam without questions or students, or one that is over, is not published', async () => {
  const { key: exam } = await asha().addExam(examFields());
  const publish = () => asha().publishExam({ exam, published: true });
  // It has neither questions nor students.
  await assert.rejects(publish(), refused(commonCodes.withReason));
  const { key: section } = await asha().addSection({ exam, name: 'Section A', remark: '', total: '' });
  await asha().addQuestion({ exam, section, text: 'Plain', ...subjective });
  // It has a question, but still no students.
  await assert.rejects(publish(), refused(commonCodes.withReason));
  await assert.rejects(
    asha().announceExam({ publishes: true, text: 'Tomorrow', exam }),
    refused(commonCodes.withReason),
  );

  // For students who were ill, a teacher copies an exam that is over. The copy has the same day until it is changed.
  const original = await addPublishable(asha(), '7', { title: 'Missed' });
  await asha().hideMarks({ exam: original, hidden: true });
  await asha().publishExam({ exam: original, published: true });
  setClock(momentOf(today(), '14:00'));
  await asha().copyExam({ exam: original });
  const drafts = async () => (await asha().exams({ published: false, month: thisMonth() })).exams;
  const copy = (await drafts()).find(({ title }) => title === 'Missed')!;
  assert.equal(copy.marksHidden, true);
  const { classes } = await asha().classes({ exam: copy.key });
  const schoolClass = classes.find(({ name }) => name === '7')!.key;
  const [subject] = (await asha().subjects({ schoolClass })).subjects;
  await asha().addPart({ exam: copy.key, schoolClass, subject: subject!.key });
  const publishCopy = () => asha().publishExam({ exam: copy.key, published: true });
  await assert.rejects(publishCopy(), { message: 'It would be over already.' });
  await asha().changeExam({ exam: copy.key, ...examFields(), endTime: '15:00' });
  await publishCopy();
  // The original can be corrected and published again, although it is over.
  for (const published of [false, true]) await asha().publishExam({ exam: original, published });
  resetClock();
});
