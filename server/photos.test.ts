import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { orgTypes } from '../contract/records.ts';
import { callerOf } from './domain/callers.ts';
import { setClock } from './domain/clock.ts';
import { sessionByKey } from './domain/signin.ts';
import { sittingKey } from './domain/sittings.ts';
import { takeDrawing } from './photos.ts';
import { store } from './store/store.ts';
import { actAs, openDemo } from './testing.ts';

before(openDemo);

function callerFor(phone: string) {
  const { session, login } = actAs(phone, ({ type }) => type === orgTypes.school).sender;
  return callerOf(sessionByKey(session), login)!;
}

test('the server accepts a drawing only from staff, only as a picture and only after the exam', async () => {
  const { exam, account, starts, ends } = store.one<Record<'exam' | 'account' | 'starts' | 'ends', number>>(
    "select s.exam, s.account, e.starts, e.ends from exam_sheet s join exam e on e.id = s.exam where e.title = 'Unit Test 1'",
  )!;
  const picture = `data:image/jpeg;base64,${Buffer.from('ffd8ff00', 'hex').toString('base64')}`;
  const sheet = sittingKey({ id: exam }, account);
  const drawing = { picture, photo: 'none', sheet, question: '1', module: 'LMSASMTA' };
  const teacher = callerFor('9000000002');
  const student = callerFor('9000000008');
  const webPage = `data:image/jpeg;base64,${Buffer.from('<script>').toString('base64')}`;
  setClock(ends);
  assert.equal(await takeDrawing(student, drawing), undefined, 'a student');
  assert.equal(await takeDrawing(teacher, { ...drawing, picture: webPage }), undefined, 'no picture');
  assert.equal(await takeDrawing(teacher, { ...drawing, sheet: 'x' }), undefined, 'no sheet');
  setClock(starts);
  assert.equal(await takeDrawing(teacher, drawing), undefined, 'before the end');
});
