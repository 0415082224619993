/** Calculations and texts for the staff's exam screens. */
import { unescapeName } from '../../../../contract/attachments.ts';
import { type CheckingRow, type ExamRow, readSections } from '../../../../contract/services/exams.ts';

/** Splits a text of names that are joined by ",". */
export const namesIn = (list: string) => list.split(',').map(unescapeName);

/** Stands between the name of a class and its section, "7 - A". */
const separator = ' - ';
type PlaceTexts = Pick<ExamRow, 'places' | 'sections'>;
/**
 * The classes and sections that sit an exam. Both texts list them in the same order. For example, section A of class 7
 * sits the exam, and the class "XI - Science", which has no sections. Then `places` is "7 - A,XI - Science". `sections`
 * has an id and a name for each, "12@@A,c9@@XI - Science": a class without sections stands there itself. In the result,
 * its `section` is empty.
 */
export function placesOf({ places, sections }: PlaceTexts) {
  const names = namesIn(places);
  return readSections(sections).map(({ name }, index) => {
    const place = names[index]!;
    // Only a class without sections has the same name in both texts. A " - " in its name doesn't split it, as in
    // "XI - Science".
    const section = name === place ? '' : name;
    const className = section ? place.slice(0, -(separator + section).length) : place;
    return { className, section };
  });
}
/** Lists the sections of each class behind its name: "7 - A,B, 8 - A". */
export function classLine(exam: PlaceTexts) {
  const sectionsOfClass = new Map<string, string[]>();
  for (const { className, section } of placesOf(exam))
    sectionsOfClass.set(className, [...(sectionsOfClass.get(className) ?? []), section]);
  const classTexts = [...sectionsOfClass].map(([className, sections]) =>
    sections[0] ? className + separator + sections.join() : className,
  );
  return classTexts.join(', ');
}

/**
 * The formulas "2A" to "4D", which divide a section into sets. "3B" takes every third student and starts with the
 * second one.
 */
export const formulas = [2, 3, 4].flatMap(size => [...'ABCD'].slice(0, size).map(set => `${size}${set}`));
/** Whether a formula includes the student with this index in the section's list. */
export const isInSet = (formula: string, index: number) =>
  index % Number(formula[0]) === 'ABCD'.indexOf(formula[1] ?? '');

/** Splits "7.5/10" into the student's marks and the paper's total. */
function readScore({ score }: CheckingRow) {
  const [marks = 0, total = 0] = score.split('/').map(Number);
  return { marks, total };
}
/** The statistics above the list of students. Students who did not appear count with 0 marks. */
export function statistics(rows: readonly CheckingRow[]) {
  const scores = rows.map(readScore);
  const marks = scores.map(score => score.marks);
  // All students have the same paper, so each row has the same total.
  const total = scores[0]?.total;
  const sum = marks.reduce((sumBefore, nextMarks) => sumBefore + nextMarks, 0);
  const highest = Math.max(0, ...marks);
  const lowest = rows.length ? Math.min(...marks) : 0;
  const scoreText = (score: number) => (total ? `${score}/${total}` : String(score));
  return {
    appeared: `${rows.filter(({ appeared }) => appeared).length}/${rows.length}`,
    average: sum ? (sum / rows.length).toFixed(2) : '0',
    highestScore: scoreText(highest),
    lowestScore: scoreText(lowest),
    /** The first row with the highest marks. Undefined while nobody has any marks. */
    bestRow: highest ? rows[marks.indexOf(highest)] : undefined,
    /** The first row with the lowest marks. */
    lowestRow: rows[marks.indexOf(lowest)],
  };
}

/** The duration of an exam, "1 hr 30 min". */
export function lengthText({
  startDay,
  startTime,
  endDay,
  endTime,
}: Record<'startDay' | 'startTime' | 'endDay' | 'endTime', string>) {
  const minutes = (Date.parse(`${endDay}T${endTime}Z`) - Date.parse(`${startDay}T${startTime}Z`)) / 60_000;
  return `${Math.floor(minutes / 60)} hr ${String(minutes % 60).padStart(2, '0')} min`;
}

/**
 * Says what changed between two versions of an answer. `morePhotos` is negative if photos were removed. The first part
 * ends in " | " even if nothing follows, because people are used to seeing it so.
 */
export function changeText(hasOtherText: boolean, morePhotos: number) {
  const text = hasOtherText ? 'Answer text updated | ' : '';
  if (morePhotos > 0) return `${text}Image added by User`;
  return morePhotos < 0 ? `${text}Image deleted by User` : text;
}
