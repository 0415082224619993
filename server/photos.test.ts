import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { after, before, test } from 'node:test';
import { readStoredList, toStoredList } from '../contract/attachments.ts';
import { orgTypes } from '../contract/records.ts';
import { photoModule } from '../contract/services/exams.ts';
import { callerOf } from './domain/callers.ts';
import { minute, setClock } from './domain/clock.ts';
import { keepAnswer } from './domain/exam-answers.ts';
import { keepFile, prepareFileFolders, receiveFile } from './domain/files.ts';
import type { ExamQuestion } from './domain/papers.ts';
import { sessionByKey } from './domain/signin.ts';
import { sittingByKey, sittingKey } from './domain/sittings.ts';
import { takeDrawing } from './photos.ts';
import { settings } from './settings.ts';
import { store } from './store/store.ts';
import { actAs, demoPhones, openDemo } from './testing.ts';

const data = mkdtempSync(join(tmpdir(), 'orvellium-photos-'));
before(async () => {
  settings.data = data;
  await prepareFileFolders();
  await openDemo();
});
after(() => rmSync(data, { recursive: true }));

/** The account of a person at the school. Ravi also has one at a coaching institute. */
function callerFor(phone: string) {
  const { session, login } = actAs(phone, ({ type }) => type === orgTypes.school).sender;
  return callerOf(sessionByKey(session), login)!;
}

test('teachers can draw on the photo of an answer once the exam is over, and the drawing stays', async () => {
  const teacher = callerFor(demoPhones.ravi);
  const student = callerFor(demoPhones.nina);
  // One of the answers that Nina has given in the demo's exam.
  const { sheet, exam, question, starts, ends } = store.one<
    Record<'sheet' | 'exam' | 'question' | 'starts' | 'ends', number>
  >(
    `select sheet.id sheet, sheet.exam, answer.question, exam.starts, exam.ends from exam
       join exam_sheet sheet on sheet.exam = exam.id join exam_answer answer on answer.sheet = sheet.id
     where exam.title = 'Unit Test 1' and sheet.account = ?`,
    student.account,
  )!;
  // The server recognises a JPEG by its first three bytes.
  const jpeg = Buffer.from('ffd8ff00', 'hex');
  const about = { name: 'answer.jpg', type: 'image/jpeg', module: photoModule };
  const photo = await keepFile(await receiveFile(Readable.from(jpeg)), student, about);
  const files = toStoredList([{ id: photo, name: about.name, size: jpeg.length, duration: '' }]);
  store.change('exam_answer', { sheet, question }, { files });

  const toPicture = (content: Buffer) => `data:image/jpeg;base64,${content.toString('base64')}`;
  const sitting = sittingKey({ id: exam }, student.account);
  const drawing = {
    picture: toPicture(jpeg),
    photo,
    sitting,
    question: String(question),
    module: photoModule,
  };
  const webPage = toPicture(Buffer.from('<script>'));
  setClock(ends);
  assert.equal(await takeDrawing(student, drawing), undefined, 'a student');
  assert.equal(await takeDrawing(teacher, { ...drawing, picture: webPage }), undefined, 'no picture');
  assert.equal(await takeDrawing(teacher, { ...drawing, sitting: 'x' }), undefined, 'no sitting');
  setClock(starts);
  assert.equal(await takeDrawing(teacher, drawing), undefined, 'before the end');
  setClock(ends);
  const drawn = await takeDrawing(teacher, drawing);
  assert.ok(drawn);

  // The student's phone had no network at the end of the exam, and sends its list of photos only now. The list names
  // the photo without the drawing, but the answer keeps the drawing. `changed` says that only the photos are sent, and no
  // new text.
  const { sheet: storedSheet } = sittingByKey(teacher, sitting)!;
  const times = { given: ends - 1000, arrived: ends + minute };
  const examQuestion = store.one<ExamQuestion>('select * from exam_question where id = ?', question)!;
  keepAnswer(storedSheet!, examQuestion, { answer: '', files, review: 0, changed: 'files' }, times);
  const stored = store.one<{ files: string }>(
    'select files from exam_answer where sheet = ? and question = ?',
    sheet,
    question,
  );
  assert.deepEqual(
    readStoredList(stored!.files).map(({ id }) => id),
    [drawn],
  );
});
