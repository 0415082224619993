import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readKeptReply, replyFromWire, replyToWire, rowFromTexts, rowToTexts } from './replies.ts';
import { as, asRecord, valued, type WireNames } from './service.ts';
import { sittingService } from './services/exams.ts';

interface Question {
  id: number;
  text: string;
}
const question: WireNames<Question> = { id: 'quesId', text: 'ques' };
const shape = {
  time: as<string>('dt'),
  questions: as<Question[]>('qstnList', question),
  first: as<Question | null>('one', question),
  people: 'schRes: name key=xd',
};

test('a reply and the records in it travel under the names of the wire', () => {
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
  // A reply can also be a single record.
  assert.deepEqual(replyToWire(asRecord<Question>(question), { id: 3, text: 'How?' }), {
    quesId: 3,
    ques: 'How?',
  });
});

test('booleans, numbers and words travel as texts, and are read from replies that were kept as texts', () => {
  const reply = {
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
  // `current` travels as `cur`, so `state` is the fourth of the numbered columns.
  const wire = {
    acc: 'Y',
    schRes: [{ data1: '7', data2: '30', data3: 'Y', cur: '0', data4: 'C' }],
    att: [{ lt: 'N' }],
  };
  assert.deepEqual(replyToWire(reply, ours), wire);
  // Handlers can also return the numbers that SQL has for booleans.
  assert.deepEqual(replyToWire(reply, { ...ours, rows: [{ ...row, website: 1, current: 0 }] }), wire);
  assert.deepEqual(replyFromWire(reply, wire), ours);
  const keptRow = { ...row, students: '30', website: 'Y', current: '0', state: 'C' };
  assert.deepEqual(readKeptReply(reply, { ...ours, mayWrite: 'Y', rows: [keptRow] }), ours);
  assert.deepEqual(readKeptReply(reply, ours), ours);
});

test('a row is stored as texts, with the letters of the wire', () => {
  const columns = 'id likes# liked:1/0=dlk closed:yes?';
  const row = { id: '7', likes: 3, liked: true, closed: null };
  assert.deepEqual(rowToTexts(columns, row), ['7', '3', '1', null]);
  // The device's cache stores null as an empty text.
  assert.deepEqual(rowFromTexts(columns, ['7', '3', '1', '']), row);
});

test('papers and lists of exams that earlier versions of the app have stored are read', () => {
  const texts = { id: '7', key: 'sheet', text: 'Why?', answer: '' };
  const rows = [{ ...texts, review: true, recheck: false, marks: 2.5, type: 'options' }];
  const rowsWithLetters = [{ ...texts, review: 'Y', recheck: 'N', marks: '2.5', type: 'O' }];
  const paper = { sections: [], questions: rows, time: '9:00', name: 'Meera' };
  const { openPaper, givenExams } = sittingService.methods;
  for (const kept of [
    paper,
    // An earlier version stored the wire's letters and texts, and one before it also the wire's names.
    { ...paper, questions: rowsWithLetters },
    { schRes: [], subLst: rowsWithLetters, xl: '9:00', snm: 'Meera' },
  ])
    assert.deepEqual(readKeptReply(openPaper.reply, kept), { ...paper, version: undefined, ends: undefined });
  const exam = { id: '2', results: false, marksHidden: false, kind: 'practice' };
  for (const kept of [exam, { ...exam, results: 'N', marksHidden: 'N', kind: 'P' }])
    assert.deepEqual(readKeptReply(givenExams.reply, { exams: [kept] }).exams, [exam]);
  // The same holds for records whose names on the wire are listed in `WireNames`.
  const questions = [{ id: 1, text: 'Why?' }];
  for (const kept of [
    { questions },
    { questions: [{ quesId: 1, ques: 'Why?' }] },
    { qstnList: [{ quesId: 1, ques: 'Why?' }] },
  ])
    assert.deepEqual(readKeptReply(shape, kept).questions, questions);
});
