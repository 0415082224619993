import assert from 'node:assert/strict';
import { test } from 'node:test';
import { noMark } from '../../../../contract/services/marks.ts';
import { markTexts } from './mark-texts.ts';

test('a grade is sent as its points, and one that the institute has renamed since as an empty text', () => {
  const { marksOf } = markTexts([{ grade: 'A1', point: '10' }]);
  const marksFor = (typedGrade: string) => marksOf({ graded: true }, { cells: [typedGrade] });
  assert.equal(marksFor('A1'), '10');
  assert.equal(marksFor(''), String(noMark));
  // "A+" is the former name of a grade. The server refuses the empty text, so the teacher learns of it.
  assert.equal(marksFor('A+'), '');
});
