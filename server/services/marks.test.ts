import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { orgTypes } from '../../contract/records.ts';
import { chatService } from '../../contract/services/chat.ts';
import { feedService } from '../../contract/services/feed.ts';
import { markService, memberResultService, readExamText, resultService } from '../../contract/services/marks.ts';
import { cycleKind, meetingService } from '../../contract/services/meetings.ts';
import { ratingService, readCycleText, reportService } from '../../contract/services/ratings.ts';
import { store } from '../store/store.ts';
import { type ActingPerson, actAs, joinSecondBatch, openDemo, refused } from '../testing.ts';

beforeEach(openDemo);
const ravi = () => actAs('9000000002', ({ type }) => type === orgTypes.school);
const meera = () => actAs('9000000003');

/** The marks sheet of a class as a teacher opens it. `subject` and `student` find an id by its name. */
async function sheetOf(teacher: ActingPerson, className = '7 B') {
  const { groups } = await teacher.service(chatService).groups();
  const { key: group, type, branch } = groups.find(({ name }) => name === className)!;
  const sheet = await teacher.service(markService).markedSubjects({ group, type, branch });
  const subject = (name: string) => sheet.subjects.find(one => one.name === name)!.id;
  const student = (name: string) => sheet.students.find(one => one.name.startsWith(name))!.id;
  return {
    ...sheet,
    key: group,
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
  const save = (name: string, mark: number, absent = false) =>
    marks.addMarks({ ...sheet, ids: [student(name)], records: [], marks: [mark], absent: [absent] });
  await save('Meera', 88);
  await save('Nina', 91);
  const asha = actAs('9000000001').service(markService);
  const { marks: saved } = await asha.marks(sheet);
  assert.deepEqual(saved.map(one => one.marks).sort(), ['88', '91']);
  const { record } = saved.find(({ id }) => id === student('Meera'))!;
  await asha.changeMarks({ records: [record], marks: [90], absent: [false] });
  await save('Nina', -1, true);

  const { exams, highest } = await meera().service(resultService).results();
  assert.equal(exams[0]?.name, 'First Term');
  assert.match(exams[0]!.subjects, /^90:English:N:/);
  assert.equal(highest[0]?.highest, '90');
  const key = meera().account.memberKey;
  const seen = await ravi()
    .service(memberResultService)
    .results({ student: key, place: null, classId: meera().account.class });
  assert.equal(seen.exams[0]?.subjects, exams[0]?.subjects);
});

test('a student of two courses reads which of them a result is of', async () => {
  const lena = () => actAs('9000000010');
  const exams = async () => (await lena().service(resultService).results()).exams.map(({ name }) => name);
  assert.deepEqual(await exams(), []);
  const other = store.one<{ id: number; class: number }>(
    "select s.id, s.class from section s join class c on c.id = s.class where c.name = 'Foundation'",
  )!;
  const examSubjects = store.all<{ exam: number; subject: number }>(
    `select x.id exam, min(s.id) subject from term_exam x join subject s on s.class = x.class
     where x.class in (?, ?) group by x.id order by x.id`,
    lena().account.class,
    other.class,
  );
  for (const { exam, subject } of examSubjects)
    store.addWithoutId('mark', { exam, subject, account: Number(lena().account.id), marks: 40, absent: 0 });
  assert.deepEqual(await exams(), ['Mock Test']);
  store.addWithoutId('enrolment', { account: Number(lena().account.id), class: other.class, section: other.id });
  assert.deepEqual(await exams(), ['Mock Test - Foundation', 'Mock Test - Science 11']);
});

test('marks that cannot be are refused, and so is a colleague of another class', async () => {
  const { group, exam, subject, student } = await sheetOf(ravi());
  const own = { ids: [student('Meera')], records: [], absent: [false] };
  const marks = ravi().service(markService);
  const save = (name: string, mark: number | string) =>
    marks.addMarks({ ...own, group, exam, subject: subject(name), marks: [mark] });
  await assert.rejects(save('English', 101), { ...refused(commonCodes.withReason), message: 'Maximum marks is 100' });
  await assert.rejects(save('Science Practical', 31), { message: 'Maximum marks is 30' });
  await assert.rejects(save('Drawing', 3), refused(commonCodes.withReason));
  await assert.rejects(save('English', 'all'), refused(commonCodes.withReason));
  await save('Drawing', 9);

  const other = await sheetOf(actAs('9000000001'), '8 A');
  const elsewhere = { group: other.group, exam: other.exam, subject: other.subject('English') };
  await assert.rejects(marks.marks(elsewhere), refused(commonCodes.notAllowed));
  await assert.rejects(
    marks.marks({ group, exam: other.exam, subject: subject('English') }),
    refused(commonCodes.notAllowed),
  );
  await assert.rejects(meera().service(markService).marks(elsewhere), refused(commonCodes.notAllowed));
});

test('nobody changes what is published, or the marks of another branch', async () => {
  const asha = actAs('9000000001');
  const { group, exam, subject, student } = await sheetOf(asha, '10');
  const kiran = student('Kiran');
  const own = { group, subject: subject('English'), ids: [kiran], records: [] };
  const save = (examId = exam) =>
    asha.service(markService).addMarks({ ...own, exam: examId, marks: [50], absent: [false] });
  const published = store.one<{ id: number }>(
    'select id from term_exam where active = 0 and class = (select class from term_exam where id = ?)',
    exam,
  )!;
  await assert.rejects(save(String(published.id)), refused(commonCodes.withReason));
  const rating = { first: [1], second: [1], third: [1], fourth: [1], type: 'S' };
  const [cycle] = store.all<{ id: number }>('select id from cycle where open = 0');
  await assert.rejects(
    asha.service(ratingService).addRatings({ ...own, ...rating, cycle: String(cycle!.id) }),
    refused(commonCodes.withReason),
  );

  // Both branches have a class 10 without sections, so only the student's branch tells whose marks these are.
  await save();
  const record = [exam, own.subject, kiran].join('-');
  const change = (who: ActingPerson) =>
    who.service(markService).changeMarks({ records: [record], marks: [1], absent: [false] });
  await assert.rejects(change(actAs('9000000012')), refused(commonCodes.notAllowed));
  await change(asha);
});

test('ratings are read once their meeting is published', async () => {
  const { key, type, group, subject, student } = await sheetOf(ravi());
  const ratings = ravi().service(ratingService);
  const { cycle: ownCycle, areas } = await ratings.ratedSubjects({ group: key, type });
  assert.equal(areas[0]?.names, 'Attention,Homework,Behaviour,Progress');
  const sheet = { group, cycle: readCycleText(ownCycle)!.id, subject: subject('English') };
  const values = { first: [5], second: [4], third: [3], fourth: [0] };
  const save = { ...sheet, ids: [student('Meera')], records: [], type };
  await assert.rejects(ratings.addRatings({ ...save, ...values, first: [6] }), refused(commonCodes.notValid));
  await ratings.addRatings({ ...save, ...values });
  const [saved] = (await ratings.ratings({ ...sheet, kind: 'S' })).ratings;
  await ratings.changeRatings({ records: [saved!.record], ...values, fourth: [2], type });

  const reports = async () => (await meera().service(reportService).reports()).reports;
  const published = (await reports()).length;
  const cycle = { cycle: sheet.cycle, kind: cycleKind, record: null, name: '' };
  await actAs('9000000001')
    .service(meetingService)
    .switchCycle({ ...cycle, value: 'published', field: 'published' });
  const all = await reports();
  assert.equal(all.length, published + 1);
  assert.equal(all[0]?.subjects, '5@4@3@2@English');
  const [news] = (await meera().service(feedService).studentFeed({ after: 0 })).items;
  assert.deepEqual(
    [news?.title, news?.text],
    [`PTM Report@${sheet.cycle}`, 'Attention,Homework,Behaviour,Progress@@English,5,4,3,2'],
  );
});

test('whoever teaches one of the batches in which a student learns a course corrects the marks', async () => {
  const { late, morning } = await joinSecondBatch();
  store.run('delete from slot where section = ?', morning);
  store.run('delete from chat_member where chat_group in (select id from chat_group where section = ?)', morning);
  const teacher = actAs('9000000002', ({ type }) => type === 'C');
  const { exam, subject, student } = await sheetOf(teacher, 'Science 11 Late');
  const marks = teacher.service(markService);
  const sheet = { group: late, exam, subject: subject('Physics') };
  await marks.addMarks({ ...sheet, ids: [student('Lena')], records: [], marks: [31], absent: [false] });
  const own = async () => (await marks.marks(sheet)).marks.find(({ id }) => id === student('Lena'))!;
  await marks.changeMarks({ records: [(await own()).record], marks: [37], absent: [false] });
  assert.equal((await own()).marks, '37');
});
