import assert from 'node:assert/strict';
import { test } from 'node:test';
import { letter, marksScale, numbered } from './paper.ts';

test('questions have numbers, and the questions of a stem have letters too', () => {
  // Each question is "id parent marks". The parent is the question's stem, or -1 (`noStem`). A stem itself has 0 marks.
  // The expected text has the label of each question, and in brackets the id of the stem that is shown above it.
  const papers: [paper: string, labels: string][] = [
    ['1 -1 0, 2 1 2, 3 1 2, 4 -1 5, 5 -1 5', 'Q1, Q1A(1), Q1B(1), Q2, Q3'],
    // Question 5 belongs to stem 2 but stands below question 4. It has the number of question 4, and the letter that
    // comes next in its stem.
    ['1 -1 5, 2 -1 0, 3 2 1, 4 -1 10, 5 2 1', 'Q1, Q2, Q2A(2), Q3, Q3B'],
    // Pages that were installed earlier give a question with the parent "0" a letter, so it has one here too. Question
    // 3 names a stem that is missing, so it has only a number.
    ['1 0 4, 2 -1 4, 3 9 1', 'Q1A, Q2, Q3'],
    ['', ''],
  ];
  for (const [paper, labels] of papers) {
    const questions = paper
      .split(', ')
      .filter(Boolean)
      .map(text => {
        const [id = '', parent = '', marks] = text.split(' ');
        return { id, parent, marks: Number(marks) };
      });
    const shown = numbered(questions).map(({ label, stem }) => label + (stem ? `(${stem.id})` : ''));
    assert.equal(shown.join(', '), labels, paper);
  }
});

test('marks go in halves to 10 and then in ones to 20; letters go on after Z', () => {
  assert.equal(marksScale.length, 31);
  assert.deepEqual([marksScale[1], marksScale[20], marksScale[21], marksScale.at(-1)], [0.5, 10, 11, 20]);
  assert.deepEqual([0, 25, 26, 52].map(letter), ['A', 'Z', 'AA', 'BA']);
});
