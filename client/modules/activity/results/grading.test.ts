import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  noMark,
  type ResultSubject,
  type Results,
  toSubjectTexts,
  writeShownParts,
} from '../../../../contract/services/marks.ts';
import { gradeOf, panelOf, remarkOf } from './grading.ts';

const allParts = writeShownParts(['marks', 'highest', 'grades', 'grade points', 'remarks']);
/** A grade for the marks from `from` to `to` percent, worth `point` grade points. Its remark is its name with a "!". */
const band = (grade: string, from: number, to: number, point: number, shownParts = allParts) => ({
  grade,
  from,
  to,
  point: String(point),
  remark: `${grade}!`,
  shownParts,
});
const bands = [band('B', 0, 60, 5), band('A', 60, 100, 10)];
interface Subject extends Partial<ResultSubject> {
  name: string;
  /** The marks, or the grade points if the subject is `graded`. */
  mark: string;
  /** The subject's own maximum. Without one the maximum of the exam counts. */
  maximum?: number;
}
const unmarked = String(noMark);
const examId = '9';
/**
 * The results of a student in one exam, which has 80 theory marks and 20 practical marks. `bestInClass` has the highest
 * sums of marks and of grade points in the class.
 */
function exam(subjects: Subject[], { grades = bands, bestInClass = { marks: 80, points: 20 } } = {}): Results {
  const numbered = subjects.map((subject, index) => ({
    id: String(index + 1),
    graded: false,
    absent: false,
    ...subject,
  }));
  return {
    exams: [{ ...toSubjectTexts(numbered), theory: 80, practical: 20, name: 'Term', id: examId }],
    maxima: numbered.map(({ id, maximum = noMark }) => ({ exam: examId, subject: id, maximum })),
    highest: [],
    totals: [{ exam: examId, ...bestInClass }],
    grades,
  };
}
/** The table of the exam, as the student reads it or, with `isOwn: false`, as staff read it. */
const read = (results: Results, { isOwn = true } = {}) => panelOf(results.exams[0]!, results, isOwn);

test('marks become sums, percentages and grades', () => {
  const ownMaxima = read(
    exam([
      { name: 'English', mark: '45.50', maximum: 50 },
      { name: 'History', mark: '30', maximum: 50 },
    ]),
  );
  assert.equal(ownMaxima.note, '75.5/100');
  assert.equal(ownMaxima.hasTotalRow, true);
  assert.deepEqual(ownMaxima.textsBelow, ['Percentage : 75.50', 'A!']);
  assert.deepEqual(ownMaxima.columns, ['Subject', 'Marks', 'Highest', 'Grade Pt.', 'Grade']);
  assert.deepEqual(ownMaxima.rows, [
    ['English', '45.5/50', '', '10', 'A'],
    ['History', '30/50', '', '5', 'B'],
    ['Total', '75.5/100', '80/100', '10', 'A'],
  ]);
  const withAbsence = read(
    exam([
      { name: 'English', mark: '45.50', maximum: 50 },
      { name: 'History', mark: '30', maximum: 50 },
      { name: 'Hindi', mark: unmarked, maximum: 50, absent: true },
    ]),
    { isOwn: false },
  );
  // Staff read a mark as it was typed, "45.50", and the student reads "45.5".
  assert.equal(withAbsence.rows[0]![1], '45.50/50');
  assert.deepEqual(withAbsence.rows[2], ['Hindi', 'Abs', '', 'Abs', 'Abs']);
  // The absence counts as 0 of 50 marks: the sum is 75.5 of 150.
  assert.equal(withAbsence.textsBelow?.[0], 'Percentage : 50.33');
});

test('subjects without a maximum of their own are marked out of the marks of the exam', () => {
  // The exam has 80 theory marks and 20 practical marks.
  const { rows } = read(
    exam([
      { name: 'English', mark: '45' },
      { name: 'Lab Practical', mark: '18' },
      { name: 'Hindi', mark: unmarked },
    ]),
  );
  const marksAndGrades = rows.map(([subject, marks, _highest, _points, grade]) => [subject, marks, grade]);
  assert.deepEqual(marksAndGrades, [
    // Shown out of the 80 theory marks, but graded out of all 100 marks.
    ['English', '45/80', 'B'],
    ['Lab Practical', '18/20', 'A'],
    ['Hindi', '-', '-'],
    // 45 and 18 marks out of 100 each for English and Hindi. The 100 include 20 for practical work, so the maximum of
    // "Lab Practical" isn't added again.
    ['Total', '63/200', 'B'],
  ]);
});

test('nobody has more marks than the maximum', () => {
  // 90 marks are more than the 80 theory marks, so they are shown out of all 100 marks of the exam.
  assert.equal(read(exam([{ name: 'English', mark: '90' }])).rows[0]?.[1], '90/100');
});

test('a student without any marks has no total, grade or remark either', () => {
  const none = read(
    exam([
      { name: 'English', mark: unmarked },
      { name: 'History', mark: unmarked },
      // Grade points are no marks, so they don't count in the total.
      { name: 'Art', mark: '9', graded: true },
    ]),
  );
  assert.deepEqual(none.rows.at(-1), ['Total', '-', '', '-', '-']);
  assert.deepEqual([none.note, none.textsBelow], [undefined, undefined]);
  // An absence is not a missing mark: it counts as 0, so there is a total.
  assert.equal(read(exam([{ name: 'English', mark: unmarked, maximum: 50, absent: true }])).rows.at(-1)?.[1], '0/50');
  const grades = read(
    exam(
      [
        { name: 'Art', mark: unmarked, graded: true },
        { name: 'Music', mark: unmarked, graded: true },
      ],
      { bestInClass: { marks: 0, points: 20 } },
    ),
  );
  assert.deepEqual(grades.columns, ['Subject', 'Grade', 'Highest', 'Grade Pt.']);
  // The best of the class has 20 grade points in the two subjects, which is an "A" in each.
  assert.deepEqual(grades.rows.at(-1), ['Total', '-', 'A', '-']);
  assert.deepEqual([grades.note, grades.textsBelow], ['', []]);
});

test('in an exam without practical marks, "Lab Practical" is marked like any other subject', () => {
  const results = exam([{ name: 'Lab Practical', mark: '40' }]);
  results.exams[0]!.practical = 0;
  assert.deepEqual(read(results).rows[0]?.slice(0, 2), ['Lab Practical', '40/80']);
  assert.equal(read(results).note, '40/80');
});

test('an exam with grades alone has an average grade, and an institute can hide columns', () => {
  const threeGrades = [band('A', 81, 100, 9), band('B', 61, 80.99, 8), band('C', 0, 60.99, 5)];
  const graded = read(
    exam(
      [
        { name: 'Art', mark: '9', graded: true },
        { name: 'Music', mark: '8', graded: true },
        { name: 'Sport', mark: unmarked, graded: true, absent: true },
      ],
      { grades: threeGrades, bestInClass: { marks: 0, points: 20 } },
    ),
  );
  assert.deepEqual(graded.columns, ['Subject', 'Grade', 'Highest', 'Grade Pt.']);
  // Three subjects have 30 grade points, always 10 each, although "A" is worth only 9 here. The student has 17 of them,
  // which is 57 percent, and the best of the class 20, which is 67 percent.
  assert.deepEqual(graded.rows.at(-1), ['Total', 'C', 'B', '5']);
  assert.deepEqual(graded.textsBelow, ['C!']);
  // An institute that hides the marks shows only the grades and the remark.
  const withoutMarks = [band('A', 0, 100, 10, writeShownParts(['grades', 'grade points', 'remarks']))];
  const bare = read(exam([{ name: 'English', mark: '45', maximum: 50 }], { grades: withoutMarks }));
  assert.deepEqual([bare.columns, bare.note, bare.textsBelow], [['Subject', 'Grade'], '', ['A!']]);
  // Subjects with the `groupType` "C" always get the grade "A", but without grades in the institute the table has no
  // column for them.
  const allGetA = read(exam([{ name: 'English', mark: '5', groupType: 'C', maximum: 50 }], { grades: [] }));
  assert.deepEqual(allGetA.columns, ['Subject', 'Marks', 'Highest']);
});

test('a mark on the border of two grades gets the name of the first and the remark of the last', () => {
  assert.equal(gradeOf(60, 100, bands)?.grade, 'B');
  assert.equal(remarkOf(60, bands), 'A!');
  // No mark falls between "0 to 59.99" and "60 to 100": 59.996 is rounded to 60 before it is compared.
  assert.equal(gradeOf(59.996, 100, [band('B', 0, 59.99, 5), band('A', 60, 100, 10)])?.grade, 'A');
  // A mark can also be the name of a grade.
  assert.equal(gradeOf('A', 100, bands)?.point, '10');
});
