/**
 * Turns marks into the texts of the sheet and back. In some subjects students get grades: the sheet shows the grade, but
 * the server stores its points.
 */
import type { RowOf } from '../../../../contract/service.ts';
import { type MarkedSubject, type markService, noMark } from '../../../../contract/services/marks.ts';
import type { StudentRow } from './typed-scores.ts';

const noMarkText = String(noMark);
type Grade = RowOf<typeof markService, 'markedSubjects', 'grades'>;
type Subject = Pick<MarkedSubject, 'graded'>;

export const markTexts = (grades: readonly Grade[]) => ({
  cellOf({ graded }: Subject, marks: string, absent: boolean) {
    if (absent || marks === noMarkText) return '';
    // If several grades have the same points, the last one counts, as in the results.
    return graded ? (grades.findLast(({ point }) => Number(point) === Number(marks))?.grade ?? '') : marks;
  },
  marksOf({ graded }: Subject, { cells, absent }: Pick<StudentRow, 'cells' | 'absent'>) {
    // The sheet has a single column.
    const [cell] = cells;
    if (absent || !cell) return noMarkText;
    if (!graded) return cell;
    // The institute may have renamed its grades since this one was typed. The server refuses the empty text and says
    // that there is no such grade.
    return grades.find(({ grade }) => grade === cell)?.point ?? '';
  },
});
