import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { payMode } from '../../contract/payment-modes.ts';
import { orgTypes, roles } from '../../contract/records.ts';
import { chatService } from '../../contract/services/chat.ts';
import { enrolmentService } from '../../contract/services/enrolments.ts';
import { feedService } from '../../contract/services/feed.ts';
import {
  markService,
  memberResultService,
  noMark,
  readExamText,
  resultService,
} from '../../contract/services/marks.ts';
import { cycleKind, meetingService } from '../../contract/services/meetings.ts';
import { peopleService } from '../../contract/services/people.ts';
import { ratingService, readCycleText, reportService } from '../../contract/services/ratings.ts';
import { store } from '../store/store.ts';
import { type ActingPerson, actAs, demoPhones, joinSecondBatch, openDemo, refused } from '../testing.ts';

beforeEach(openDemo);
const ravi = () => actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school);
const meera = () => actAs(demoPhones.meera);

/**
 * The marks sheet of a class as a teacher opens it. `subject` and `student` find an id by its name. `group` is the
 * students' section, which the calls about marks expect, and `chatGroup` the group of the class in the chat.
 */
async function sheetOf(teacher: ActingPerson, className = '7 B') {
  const { groups } = await teacher.service(chatService).groups();
  const { key: chatGroup, type, branch } = groups.find(({ name }) => name === className)!;
  const sheet = await teacher.service(markService).markedSubjects({ group: chatGroup, type, branch });
  const subject = (name: string) => sheet.subjects.find(one => one.name === name)!.id;
  const student = (name: string) => sheet.students.find(one => one.name.startsWith(name))!.id;
  return {
    ...sheet,
    chatGroup,
    type,
    subject,
    student,
    group: sheet.students[0]!.place,
    exam: readExamText(sheet.exam)!.id,
  };
}

test('marks reach the student with grade and percentage, and two teachers keep what the other wrote', async () => {
  const { group, exam, subject, student } = await sheetOf(ravi());
  const marks = ravi().service(markService);
  const sheet = { group, exam, subject: subject('English') };
  // When marks or ratings are added, the server ignores `records`.
  const save = (name: string, mark: number, absent = false) =>
    marks.addMarks({ ...sheet, ids: [student(name)], records: [], marks: [mark], absent: [absent] });
  await save('Meera', 88);
  await save('Nina', 91);
  const asha = actAs(demoPhones.asha);
  const { marks: saved } = await asha.service(markService).marks(sheet);
  assert.deepEqual(saved.map(one => one.marks).sort(), ['88', '91']);
  const { record } = saved.find(({ id }) => id === student('Meera'))!;
  await asha.service(markService).changeMarks({ records: [record], marks: [90], absent: [false] });
  // Nina was absent after all, so Meera's 90 is the highest mark.
  await save('Nina', noMark, true);

  const { exams, highest } = await meera().service(resultService).results();
  assert.equal(exams[0]?.name, 'First Term');
  // "N" says that English is marked in numbers, not in grades.
  assert.match(exams[0]!.subjects, /^90:English:N:/);
  assert.equal(highest[0]?.highest, '90');
  const { memberKey, class: classId } = meera().account;
  const seenByTeacher = await ravi().service(memberResultService).results({ student: memberKey, place: null, classId });
  assert.equal(seenByTeacher.exams[0]?.subjects, exams[0]?.subjects);
});

test('a student of two courses sees with each result to which course it belongs', async () => {
  const lena = () => actAs(demoPhones.lena);
  const exams = async () => (await lena().service(resultService).results()).exams.map(({ name }) => name);
  assert.deepEqual(await exams(), []);
  const foundationBatch = store.one<{ id: number; class: number }>(
    `select section.id, section.class from section join class on class.id = section.class
     where class.name = 'Foundation'`,
  )!;
  // Lena gets a mark in one subject of each exam, in her own course and in the course that she joins below.
  const examSubjects = store.all<{ exam: number; subject: number }>(
    `select term_exam.id exam, min(subject.id) subject from term_exam join subject on subject.class = term_exam.class
     where term_exam.class in (?, ?) group by term_exam.id order by term_exam.id`,
    lena().account.class,
    foundationBatch.class,
  );
  for (const { exam, subject } of examSubjects)
    store.addWithoutId('mark', { exam, subject, account: Number(lena().account.id), marks: 40, absent: 0 });
  assert.deepEqual(await exams(), ['Mock Test']);
  store.addWithoutId('enrolment', {
    account: Number(lena().account.id),
    class: foundationBatch.class,
    section: foundationBatch.id,
  });
  assert.deepEqual(await exams(), ['Mock Test - Foundation', 'Mock Test - Science 11']);
});

test('impossible marks are refused, and so is a teacher of another class', async () => {
  const { group, exam, subject, student } = await sheetOf(ravi());
  const ofMeera = { ids: [student('Meera')], records: [], absent: [false] };
  const marks = ravi().service(markService);
  const save = (name: string, mark: number | string) =>
    marks.addMarks({ ...ofMeera, group, exam, subject: subject(name), marks: [mark] });
  await assert.rejects(save('English', 101), { ...refused(commonCodes.withReason), message: 'Maximum marks is 100' });
  await assert.rejects(save('Science Practical', 31), { message: 'Maximum marks is 30' });
  // Drawing is marked in grades, and no grade is worth 3 points.
  await assert.rejects(save('Drawing', 3), refused(commonCodes.withReason));
  // The sheet sends an empty text for a grade that the institute has renamed since it was typed.
  await assert.rejects(save('Drawing', ''), { message: 'There is no such grade' });
  await assert.rejects(save('English', 'all'), refused(commonCodes.withReason));
  await save('Drawing', 9);
  // A mark's id names the exam, the subject and the student. This one has a subject of another class.
  const saved = (await marks.marks({ group, exam, subject: subject('Drawing') })).marks[0]!;
  const [examId, , studentId] = saved.record.split('-');
  const { id: otherSubject } = store.one<{ id: number }>(
    `select s.id from subject s join class c on c.id = s.class where s.name = 'English' and c.name = '8'`,
  )!;
  const madeUpMark = `${examId}-${otherSubject}-${studentId}`;
  await assert.rejects(
    marks.changeMarks({ records: [madeUpMark], marks: [1], absent: [false] }),
    refused(commonCodes.notAllowed),
  );

  const sheetOf8A = await sheetOf(actAs(demoPhones.asha), '8 A');
  const englishOf8A = { group: sheetOf8A.group, exam: sheetOf8A.exam, subject: sheetOf8A.subject('English') };
  await assert.rejects(marks.marks(englishOf8A), refused(commonCodes.notAllowed));
  // The exam belongs to another class than the group and the subject.
  await assert.rejects(
    marks.marks({ group, exam: sheetOf8A.exam, subject: subject('English') }),
    refused(commonCodes.notAllowed),
  );
  await assert.rejects(meera().service(markService).marks(englishOf8A), refused(commonCodes.notAllowed));
});

test('only the active exam of a class takes marks, and only an open cycle takes ratings', async () => {
  const asha = actAs(demoPhones.asha);
  const { group, exam, subject, student } = await sheetOf(asha, '10');
  const ofKiran = { group, subject: subject('English'), ids: [student('Kiran')], records: [] };
  const earlierExam = store.one<{ id: number }>(
    'select id from term_exam where active = 0 and class = (select class from term_exam where id = ?)',
    exam,
  )!;
  await assert.rejects(
    asha.service(markService).addMarks({ ...ofKiran, exam: String(earlierExam.id), marks: [50], absent: [false] }),
    refused(commonCodes.withReason),
  );
  const closedCycle = store.one<{ id: number }>('select id from cycle where open = 0')!;
  const rating = { first: [1], second: [1], third: [1], fourth: [1], type: orgTypes.school };
  await assert.rejects(
    asha.service(ratingService).addRatings({ ...ofKiran, ...rating, cycle: String(closedCycle.id) }),
    refused(commonCodes.withReason),
  );
});

test("an administrator can't change the marks of another branch", async () => {
  // Both branches have a class 10 without sections, so only the student's branch tells whose marks these are.
  const asha = actAs(demoPhones.asha);
  const administratorOfLakeside = actAs(demoPhones.leela);
  const { group, exam, subject, student } = await sheetOf(asha, '10');
  const sheet = { group, exam, subject: subject('English') };
  const marks = asha.service(markService);
  await marks.addMarks({ ...sheet, ids: [student('Kiran')], records: [], marks: [50], absent: [false] });
  const [saved] = (await marks.marks(sheet)).marks;
  const change = { records: [saved!.record], marks: [1], absent: [false] };
  await assert.rejects(
    administratorOfLakeside.service(markService).changeMarks(change),
    refused(commonCodes.notAllowed),
  );
  await marks.changeMarks(change);
});

test('a student reads the ratings for a meeting once they are published', async () => {
  // An institute's file can give an area's name a comma. In lists, where commas separate names, it is a blank.
  store.run("update rating_area set name = 'Reading,writing' where name = 'Homework'");
  const { chatGroup, type, group, subject, student } = await sheetOf(ravi());
  const ratings = ravi().service(ratingService);
  const { cycle: cycleText, areas } = await ratings.ratedSubjects({ group: chatGroup, type });
  assert.equal(areas[0]?.names, 'Attention,Reading writing,Behaviour,Progress');
  const sheet = { group, cycle: readCycleText(cycleText)!.id, subject: subject('English') };
  // 0 stands for an area without a rating.
  const values = { first: [5], second: [4], third: [3], fourth: [0] };
  const ofMeera = { ...sheet, ids: [student('Meera')], records: [], type };
  // The best rating is 5.
  await assert.rejects(ratings.addRatings({ ...ofMeera, ...values, first: [6] }), refused(commonCodes.notValid));
  await ratings.addRatings({ ...ofMeera, ...values });
  // The server ignores `kind`, which is always "S".
  const [saved] = (await ratings.ratings({ ...sheet, kind: 'S' })).ratings;
  await ratings.changeRatings({ records: [saved!.record], ...values, fourth: [2], type });

  const reports = async () => (await meera().service(reportService).reports()).reports;
  const countBefore = (await reports()).length;
  // The server ignores `record` and `name` here.
  const switchReports = (value: 'published' | 'withdrawn') =>
    actAs(demoPhones.asha)
      .service(meetingService)
      .switchCycle({ cycle: sheet.cycle, kind: cycleKind, record: null, name: '', value, field: 'published' });
  await switchReports('published');
  const reportsAfter = await reports();
  assert.equal(reportsAfter.length, countBefore + 1);
  // The ratings in the four areas, and then the subject to which they belong.
  assert.equal(reportsAfter[0]?.subjects, '5@4@3@2@English');
  const reportsInFeed = async () =>
    (await meera().service(feedService).studentFeed({ after: 0 })).items
      .filter(({ title }) => title === `PTM Report@${sheet.cycle}`)
      .map(({ text }) => text);
  // In the feed, the names of the areas come first, and then the subject with its ratings.
  assert.deepEqual(await reportsInFeed(), ['Attention,Reading writing,Behaviour,Progress@@English,5,4,3,2']);
  // The cycle is still open, so a teacher can correct the published report.
  await ratings.changeRatings({ records: [saved!.record], ...values, type });
  assert.deepEqual(await reportsInFeed(), ['Attention,Reading writing,Behaviour,Progress@@English,5,4,3,-']);
  // A withdrawn report can't be read in the feed either.
  await switchReports('withdrawn');
  assert.equal((await reports()).length, countBefore);
  assert.match(String(await reportsInFeed()), /^[^@]+: the report is not published yet\.$/);
});

/** Ends the account of a student, who then is in no class any more. */
const takeOut = (student: string) =>
  actAs(demoPhones.asha)
    .service(peopleService)
    .endStudents({ students: [student], reason: 'Moved away' });

test('marks can be corrected for the others when a pupil has left the class', async () => {
  const { group, exam, subject, student } = await sheetOf(ravi());
  const marks = ravi().service(markService);
  const sheet = { group, exam, subject: subject('English') };
  const saved = async () => (await marks.marks(sheet)).marks;
  const absent = [false, false];
  await marks.addMarks({ ...sheet, ids: [student('Meera'), student('Nina')], records: [], marks: [50, 50], absent });
  const records = (await saved()).map(({ record }) => record);
  await takeOut(student('Nina'));
  await marks.changeMarks({ records, marks: [60, 60], absent });
  assert.deepEqual(
    (await saved()).map(one => one.marks),
    ['60'],
  );
});

test('ratings can be corrected for the others when a pupil has left the class', async () => {
  const { chatGroup, type, group, subject, student } = await sheetOf(ravi());
  const ratings = ravi().service(ratingService);
  const { cycle } = await ratings.ratedSubjects({ group: chatGroup, type });
  const sheet = { group, cycle: readCycleText(cycle)!.id, subject: subject('English') };
  const saved = async () => (await ratings.ratings({ ...sheet, kind: 'S' })).ratings;
  /** The same rating for both pupils in all four areas. */
  const both = (value: number) => {
    const values = [value, value];
    return { first: values, second: values, third: values, fourth: values, type };
  };
  await ratings.addRatings({ ...sheet, ids: [student('Meera'), student('Nina')], records: [], ...both(3) });
  const records = (await saved()).map(({ record }) => record);
  await takeOut(student('Nina'));
  await ratings.changeRatings({ records, ...both(4) });
  assert.deepEqual(
    (await saved()).map(({ first }) => first),
    ['4'],
  );
});

test('a pupil who was in the wrong class reads no ratings of it, once the right class has rated', async () => {
  const asha = actAs(demoPhones.asha);
  const right = await sheetOf(asha, '7 B');
  const wrong = await sheetOf(asha, '8 A');
  const member = right.student('Meera');
  const unchanged = { first: '', last: '', phones: '', mail: '', mother: '', father: '', address: '' };
  const move = (from: string, to: string) =>
    asha
      .service(peopleService)
      .changeDetails({ ...unchanged, from, to, changed: 'place', member, role: roles.student });
  const { cycle } = await asha.service(ratingService).ratedSubjects({ group: right.chatGroup, type: right.type });
  const { id } = readCycleText(cycle)!;
  const rate = ({ group, type, subject }: typeof right, value: number) => {
    const values = { first: [value], second: [value], third: [value], fourth: [value] };
    const ofMeera = { cycle: id, subject: subject('English'), ids: [member], records: [] };
    return asha.service(ratingService).addRatings({ ...ofMeera, ...values, group, type });
  };
  await move(right.group, wrong.group);
  await rate(wrong, 1);
  await move(wrong.group, right.group);
  await rate(right, 4);
  store.run('update cycle set published = 1 where id = ?', id);
  const [newest] = (await meera().service(reportService).reports()).reports;
  assert.equal(newest?.subjects, '4@4@4@4@English');
});

test('ratings that were typed before the office chose other areas are not saved for these', async () => {
  const { chatGroup, type, group, subject, student } = await sheetOf(ravi());
  const ratings = ravi().service(ratingService);
  const { cycle, areas } = await ratings.ratedSubjects({ group: chatGroup, type });
  const sheet = { group, cycle: readCycleText(cycle)!.id, subject: subject('English') };
  const typed = { first: [5], second: [4], third: [3], fourth: [2], type, areas: areas[0]!.names };
  await ratings.addRatings({ ...sheet, ...typed, ids: [student('Meera')], records: [] });
  const saved = async () => (await ratings.ratings({ ...sheet, kind: 'S' })).ratings;
  const records = (await saved()).map(({ record }) => record);

  const meetings = actAs(demoPhones.asha).service(meetingService);
  const lastFourAreas = (await meetings.areas()).areas.slice(-4).map(({ id }) => id);
  await meetings.chooseAreas({ ids: lastFourAreas });
  await assert.rejects(ratings.changeRatings({ records, ...typed }), refused(commonCodes.withReason));
  await assert.rejects(
    ratings.addRatings({ ...sheet, ...typed, ids: [student('Nina')], records: [] }),
    refused(commonCodes.withReason),
  );
  // Nobody is rated in the new areas yet.
  assert.deepEqual(await saved(), []);
});

test('a student of two batches gets marks from the teachers of either', async () => {
  const { late, morning } = await joinSecondBatch();
  // The teacher has the late batch, but not the morning batch any more.
  store.run('delete from slot where section = ?', morning);
  store.run('delete from chat_member where chat_group in (select id from chat_group where section = ?)', morning);
  const teacher = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.coaching);
  const { exam, subject, student } = await sheetOf(teacher, 'Science 11 Late');
  const marks = teacher.service(markService);
  const sheet = { group: late, exam, subject: subject('Physics') };
  await marks.addMarks({ ...sheet, ids: [student('Lena')], records: [], marks: [31], absent: [false] });
  const markOfLena = async () => (await marks.marks(sheet)).marks.find(({ id }) => id === student('Lena'))!;
  await marks.changeMarks({ records: [(await markOfLena()).record], marks: [37], absent: [false] });
  assert.equal((await markOfLena()).marks, '37');

  // Somebody who is only in the late batch has more. That is the highest mark for Lena too.
  const newcomer = { first: 'Ida', last: 'Berg', phones: '9000000777,', mail: '', batch: late, classId: '' };
  const noFees = { admissionFee: 0, monthlyFee: 0, paid: 0, mode: payMode.cash, note: '' };
  const { id } = await actAs(demoPhones.omar)
    .service(enrolmentService)
    .admitStudent({ ...newcomer, ...noFees });
  await marks.addMarks({ ...sheet, ids: [String(id)], records: [], marks: [45], absent: [false] });
  const { highest, totals } = await actAs(demoPhones.lena).service(resultService).results();
  assert.deepEqual([highest[0]?.highest, totals[0]?.marks], ['45', 45]);
});
