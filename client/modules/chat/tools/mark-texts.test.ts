import assert from 'node:assert/strict';
import { test } from 'node:test';
import { noMark } from '../../../../contract/services/marks.ts';
import { markTexts } from './mark-texts.ts';

test('a grade is saved by its points, and one that the institute has renamed since is sent as impossible', () => {
  const { marksOf } = markTexts([{ grade: 'A1', point: '10' }]);
  for (const [cell, marks] of [
    ['A1', '10'],
    ['A+', ''],
    ['', String(noMark)],
  ] as const)
    assert.equal(marksOf({ graded: true }, { cells: [cell] }), marks);
});
