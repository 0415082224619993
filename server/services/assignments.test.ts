import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { assignmentService } from '../../contract/services/assignments.ts';
import { courseService } from '../../contract/services/courses.ts';
import { today } from '../domain/clock.ts';
import { store } from '../store/store.ts';
import { actAs, openDemo } from '../testing.ts';

before(openDemo);
const refused = (code: number) => ({ name: 'Refused', code });
const month = () => `${today().slice(0, 7)}-01`;

const ravi = () => actAs('9000000002').service(assignmentService);
const nina = () => actAs('9000000008').service(assignmentService);
const meera = () => actAs('9000000003', ({ fname }) => fname === 'Meera').service(assignmentService);

/** What the form sends for a worksheet of the demo. */
async function filled() {
  const { subList } = await actAs('9000000002').service(courseService).getSub();
  const subject = subList.find(({ name }) => name === 'English')!.xs;
  const { chptr, schRes: places } = await ravi().getSubDta({ subject });
  const chapter = chptr.find(({ name }) => name === 'Poems to Read Aloud')!.xc;
  const [file] = (await ravi().getChpAsmt({ chapter })).schRes;
  const place = places.find(({ name }) => name === '7-B')!.key;
  const students = (await ravi().getSecStu({ place })).schRes;
  const typed = { title: 'Rhymes', instructions: '', due: today() };
  return { subject, chapter, file: file!.key, place, students: students.map(({ key }) => key), ...typed };
}
const find = <Row extends { title: string }>(rows: Row[], title = 'Rhymes') => rows.find(row => row.title === title);

test('an assignment goes to the chosen students, is answered once, given back and accepted', async () => {
  const form = await filled();
  await ravi().addAsmt(form);
  const waiting = find((await nina().getAsmtS({ kind: 'P', month: '' })).schRes)!;
  assert.deepEqual([waiting.subject, waiting.state, waiting.due], ['English', 'N', `${today()} 23:59:59`]);

  const answer = { text: ' Time, rhyme ', files: '', submission: waiting.submission };
  await assert.rejects(nina().asmtSbt({ ...answer, text: '  ' }), refused(1002));
  await assert.rejects(nina().asmtSbt({ ...answer, text: 'x'.repeat(501) }), refused(1002));
  await assert.rejects(meera().asmtSbt(answer), refused(1001));
  await nina().asmtSbt(answer);
  await assert.rejects(nina().asmtSbt(answer), refused(2000));

  const own = async () => find((await ravi().getAsmt({ kind: 'A', month: '' })).schRes)!;
  assert.deepEqual([(await own()).submitted, (await own()).reviewed], ['1/2', '0/2']);
  const sent = async () =>
    (await ravi().getAsmtDta({ assignment: (await own()).key })).subLst.find(({ student }) =>
      student.startsWith('Nina Paul'),
    )!;
  assert.deepEqual([(await sent()).state, (await sent()).text], ['S', 'Time, rhyme']);

  const review = { state: 'N', rating: 2, comment: 'Two more, please', submission: (await sent()).key };
  await assert.rejects(ravi().rvwAsmt({ ...review, rating: 6 }), refused(1002));
  await ravi().rvwAsmt(review);
  const back = find((await nina().getAsmtS({ kind: 'P', month: '' })).schRes)!;
  assert.deepEqual([back.remark, back.rating], ['Two more, please', '2']);
  await assert.rejects(ravi().rvwAsmt(review), refused(1001));
  await nina().asmtSbt({ ...answer, text: 'Time, rhyme, climb' });
  await ravi().rvwAsmt({ ...review, state: 'Y', rating: 5 });
  assert.equal((await own()).reviewed, '1/2');
  assert.equal(find((await nina().getAsmtS({ kind: 'S', month: month() })).schRes)?.state, 'Y');
});

test('students see their own answers alone, staff what they gave, and nobody what was not for them', async () => {
  const given = find((await nina().getAsmtS({ kind: 'P', month: '' })).schRes, 'Half a leaf in the dark')!;
  const { subLst, nts } = await nina().getAsmtDta({ assignment: given.key });
  assert.deepEqual(
    [subLst.map(({ account }) => account), nts[0]?.name],
    [[actAs('9000000008').account.ovid], 'Leaf experiment.pdf'],
  );
  for (const phone of ['9000000061', '9000000011', '9000000009'])
    await assert.rejects(
      actAs(phone).service(assignmentService).getAsmtDta({ assignment: given.key }),
      refused(1001),
      phone,
    );
  const asha = await actAs('9000000001').service(assignmentService).getAsmt({ kind: 'A', month: '' });
  assert.equal(find(asha.schRes, 'Half a leaf in the dark')?.mayChange, 'Y');
});

test('the form takes one chapter, its worksheet and students of one class', async () => {
  const form = await filled();
  const { chptr } = await ravi().getSubDta({ subject: form.subject });
  const omkar = store.one<{ id: number }>(
    "select a.id from account a join person p on p.id = a.person where p.phone = '9000000061'",
  )!;
  for (const wrong of [
    { title: ' ' },
    { title: 'x'.repeat(51) },
    { due: '2026-02-30' },
    { students: [] },
    { students: [String(omkar.id)] },
    { chapter: chptr[0]!.xc },
  ])
    await assert.rejects(ravi().addAsmt({ ...form, ...wrong }), refused(1002), JSON.stringify(wrong));
});

test('a worksheet that left its chapter stays with the assignment until that is gone', async () => {
  const row = find((await ravi().getAsmt({ kind: 'A', month: '' })).schRes, 'Half a leaf in the dark')!;
  const [file] = (await ravi().getAsmtDta({ assignment: row.key })).nts;
  const [given] = (await nina().getAsmtS({ kind: 'P', month: '' })).schRes.filter(({ id }) => id === row.id);
  const isThere = () => !!store.one('select 1 from file where id = ?', file!.surl);
  await actAs('9000000002').service(courseService).deleteNote({ file: file!.xn });
  assert.ok(isThere());
  await ravi().delAsmt({ assignment: row.key });
  assert.ok(!isThere());
  // Who still has it on the screen is told.
  await assert.rejects(nina().getAsmtDta({ assignment: given!.key }), refused(2000));
  await assert.rejects(nina().asmtSbt({ text: 'Brown', files: '', submission: given!.submission }), refused(2000));
});
