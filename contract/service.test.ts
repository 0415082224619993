import assert from 'node:assert/strict';
import { test } from 'node:test';
import { replyFromBefore, replyFromWire, replyToWire, rowFromTexts, rowToTexts } from './replies.ts';
import { as, valued, type Wired } from './service.ts';
import { sittingService } from './services/exams.ts';

interface Question {
  id: number;
  text: string;
}
const question: Wired<Question> = { id: 'quesId', text: 'ques' };
const shape = {
  time: as<string>('dt'),
  questions: as<Question[]>('qstnList', question),
  first: as<Question | null>('one', question),
  people: 'schRes: name key=xd',
};

test('a reply travels in the names of the wire, with the records in it', () => {
  const cases: [object, object][] = [
    [
      { time: '9:00', questions: [{ id: 1, text: 'Why?' }], first: null, people: [{ name: 'Asha', key: 'k1' }] },
      { dt: '9:00', qstnList: [{ quesId: 1, ques: 'Why?' }], one: null, schRes: [{ data1: 'Asha', xd: 'k1' }] },
    ],
    [
      { first: { id: 2, text: '' }, people: [] },
      { one: { quesId: 2, ques: '' }, schRes: [] },
    ],
  ];
  for (const [ours, wire] of cases) {
    assert.deepEqual(replyToWire(shape, ours), wire);
    assert.deepEqual(replyFromWire(shape, wire), ours);
  }
  assert.deepEqual(replyToWire(as<Question>(undefined, question), { id: 3, text: 'How?' }), {
    quesId: 3,
    ques: 'How?',
  });
});

test('what is no text has its kind on both ends, and is read when an earlier version kept it as text', () => {
  const kinds = {
    mayWrite: valued('yes', 'acc'),
    rows: 'schRes: id students#? website:yes current:1/0=cur state:open-O|closed-C?',
    days: as<{ late: boolean }[]>('att', { late: 'lt:yes' }),
  };
  const ours = {
    mayWrite: true,
    rows: [{ id: '7', students: 30, website: true, current: false, state: 'closed' }],
    days: [{ late: false }],
  };
  const [row] = ours.rows;
  const wire = {
    acc: 'Y',
    schRes: [{ data1: '7', data2: '30', data3: 'Y', cur: '0', data4: 'C' }],
    att: [{ lt: 'N' }],
  };
  assert.deepEqual(replyToWire(kinds, ours), wire);
  assert.deepEqual(replyToWire(kinds, { ...ours, rows: [{ ...row, website: 1, current: 0 }] }), wire);
  assert.deepEqual(replyFromWire(kinds, wire), ours);
  const before = { ...ours, mayWrite: 'Y', rows: [{ ...row, students: '30', website: 'Y', current: '0', state: 'C' }] };
  assert.deepEqual(replyFromBefore(kinds, before), ours);
  assert.deepEqual(replyFromBefore(kinds, ours), ours);
});

test('a row is kept as texts, in the letters of the wire', () => {
  const columns = 'id likes# liked:1/0=dlk closed:yes?';
  const row = { id: '7', likes: 3, liked: true, closed: null };
  assert.deepEqual(rowToTexts(columns, row), ['7', '3', '1', null]);
  assert.deepEqual(rowFromTexts(columns, ['7', '3', '1', '']), row);
});

test('a paper that an earlier version of the app has kept is read', () => {
  const row = { id: '7', key: 'sheet', text: 'Why?', answer: '' };
  const rows = [{ ...row, review: true, recheck: false, marks: 2.5, type: 'options' }];
  const inLetters = [{ ...row, review: 'Y', recheck: 'N', marks: '2.5', type: 'O' }];
  const now = { sections: [], questions: rows, time: '9:00', name: 'Meera' };
  const { openPaper, givenExams } = sittingService.methods;
  for (const kept of [
    now,
    { ...now, questions: inLetters },
    { schRes: [], subLst: inLetters, xl: '9:00', snm: 'Meera' },
  ])
    assert.deepEqual(replyFromBefore(openPaper.reply, kept), now);
  const exams = [{ id: '2', results: 'N', marksHidden: false, kind: 'P' }];
  assert.deepEqual(replyFromBefore(givenExams.reply, { exams }).exams, [
    { id: '2', results: false, marksHidden: false, kind: 'practice' },
  ]);
  const questions = [{ id: 1, text: 'Why?' }];
  for (const kept of [
    { questions },
    { questions: [{ quesId: 1, ques: 'Why?' }] },
    { qstnList: [{ quesId: 1, ques: 'Why?' }] },
  ])
    assert.deepEqual(replyFromBefore(shape, kept).questions, questions);
});
