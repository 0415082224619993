import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { CheckingRow } from '../../../../contract/services/exams.ts';
import { classLine, formulas, isInSet, statistics } from './reckoning.ts';

test('the sections of a class are listed behind its name, which is written once', () => {
  // `places` has the name of each section behind that of its class. `sections` has the id and the name of each: "2@@B" is
  // section B. A class without sections stands there itself, with an id such as "c1".
  for (const [places, sections, line] of [
    ['X - A,X - B,XI - A', '1@@A,2@@B,3@@A', 'X - A,B, XI - A'],
    ['Pre - Nursery - Red,Pre - Nursery - Blue', '1@@Red,2@@Blue', 'Pre - Nursery - Red,Blue'],
    // Two classes without sections.
    ['XI - Science,XI - Arts', 'c1@@XI - Science,c2@@XI - Arts', 'XI - Science, XI - Arts'],
    // A comma within a name travels as "%2C".
    ['7%2C evening - A', '1@@A', '7, evening - A'],
    // An exam without participants.
    ['', '', ''],
  ] as const)
    assert.equal(classLine({ places, sections }), line);
});

test('a formula such as "3B" chooses every third student, beginning with the second', () => {
  for (const [formula, chosen] of [
    ['2A', '1,3,5,7'],
    ['2B', '2,4,6'],
    ['3B', '2,5'],
    ['4D', '4'],
  ] as const) {
    const studentNumbers = [1, 2, 3, 4, 5, 6, 7];
    assert.equal(studentNumbers.filter(number => isInSet(formula, number - 1)).join(), chosen, formula);
  }
  assert.equal(formulas.length, 9, 'two sets of every second student, three of every third, four of every fourth');
});

test('a class has an average, a best and a lowest score', () => {
  const rows = (...scores: string[]) => scores.map(score => ({ score, appeared: true }) as CheckingRow);
  const figures = (...scores: string[]) => {
    const { appeared, average, highestScore, lowestScore } = statistics(rows(...scores));
    return [appeared, average, highestScore, lowestScore];
  };
  assert.deepEqual(figures(), ['0/0', '0', '0', '0']);
  assert.deepEqual(figures('7.5/10', '3/10'), ['2/2', '5.25', '7.5/10', '3/10']);
  // A paper without marks has the total 0.
  assert.deepEqual(figures('0/0', '0/0'), ['2/2', '0', '0', '0']);
});
