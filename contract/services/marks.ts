/**
 * Marks of exams at school. Teachers type the marks of a class's active exam, subject by subject; students, and the
 * staff who look after them, read the published results. In a subject that is marked in grades, a mark is the number of
 * grade points.
 */
import { as, ensures, type Reply, reads, service, type WireNames } from '../service.ts';
import { yesOrNoLetter } from '../wire.ts';
import { profileReaders } from './people.ts';

/** A mark that nobody has entered yet. */
export const noMark = -1;

export interface MarkedSubject {
  id: string;
  name: string;
  /** Whether the subject is marked in grades instead of numbers. */
  graded: boolean;
}
const markedSubjectFields: WireNames<MarkedSubject> = { id: 'byId', name: 'byName', graded: 'role:yes' };
const markLists = 'marks[] absent:yes[]';

export const markService = service('dwrChatService', {
  /** `exam` is the class's active exam, as `toExamText` writes it. */
  markedSubjects: reads('getClsExam', 'staff', 'group:group type branch $role $eovid', {
    exam: as<string | null>('actExam'),
    subjects: as<MarkedSubject[]>('cmntList', markedSubjectFields),
    students: 'secStu: id name place',
    grades: 'exmGrd: grade point',
  }),
  /**
   * `maxima` has one row if the subject has a maximum of its own, and none if the exam's maximum applies. In `marks`,
   * `id` is the student's, and `record` names the mark for `changeMarks`.
   */
  marks: reads('getStuMarks', 'staff', 'subject:subject group:classGroup exam:termExam $bid $otype', {
    maxima: 'exmGrd: _ _ maximum#',
    marks: 'secStu: record id marks absent:yes',
  }),
  /** The server ignores `records`: it finds the marks by exam, subject and student. */
  addMarks: ensures(
    'createMarks',
    'staff',
    `group:classGroup exam:termExam subject:subject ids[] records[] ${markLists} $bid $otype`,
  ),
  changeMarks: ensures('updateMarks', 'staff', `records:mark[] ${markLists} $otype`),
});

/** The exam whose marks teachers type at present. */
interface ActiveExam {
  id: string | number;
  name: string;
  /** The maximum marks of the theory paper. */
  theory: number;
  /** The maximum marks of the practical part, 0 if there is none. */
  practical: number;
}
/** Writes an exam as "12@First Term@@80@20": its id, name, theory and practical marks. One value is always empty. */
export const toExamText = ({ id, name, theory, practical }: ActiveExam) =>
  [id, name.replaceAll('@', ' '), '', theory, practical].join('@');
/** Undefined when no exam is active: the text is then null, or the word "null". */
export function readExamText(text: string | null): ActiveExam | undefined {
  if (!text || text === 'null') return undefined;
  const [id = '', name = '', , theory, practical] = text.split('@');
  return { id, name, theory: Number(theory) || 0, practical: Number(practical) || 0 };
}

/** A subject in the results of an exam. */
export interface ResultSubject extends MarkedSubject {
  /** The student's marks, or the grade points if the subject is `graded`. */
  mark: string;
  absent: boolean;
  /**
   * The type of the group that sat the exam, repeated in each subject. In a group of the type "C", all subjects with marks
   * get the grade "A". Our server only has groups of the type "S".
   */
  groupType?: string | undefined;
}
/** Removes colons and commas from a name, because they separate the values in the texts of `toSubjectTexts`. */
const withoutSeparators = (name: string) => name.replace(/[:,]/g, ' ');
/**
 * Writes the subjects of a result as two texts. `subjects` is "72:Maths:N:5:S,8:Art:Y:6:S", with mark, name, `graded`,
 * id and group type of each subject. `absent` is "N,N", with a letter for each subject.
 */
export const toSubjectTexts = (subjects: readonly ResultSubject[]) => ({
  subjects: subjects
    .map(({ mark, name, graded, id, groupType = 'S' }) =>
      [mark, withoutSeparators(name), yesOrNoLetter(graded), id, groupType].join(':'),
    )
    .join(','),
  absent: subjects.map(({ absent }) => yesOrNoLetter(absent)).join(','),
});
export function readSubjectTexts({ subjects, absent }: Record<'subjects' | 'absent', string>) {
  const flags = absent.split(',');
  return subjects
    .split(',')
    .filter(Boolean)
    .map((text, index): ResultSubject => {
      const [mark = String(noMark), name = '', graded, id = '', groupType] = text.split(':');
      return { id, name, mark, graded: graded === 'Y', absent: flags[index] === 'Y', groupType };
    });
}

/**
 * The parts of a result that an institute can show or hide are sent as a text such as "YYNYYYN". This table has a row for
 * each letter: its part, and what "Y" means for it.
 */
const shownLetters = [
  { part: 'grades', yes: 'shown' },
  { part: 'unused', yes: 'hidden' },
  { part: 'grade points', yes: 'shown' },
  { part: 'unused', yes: 'hidden' },
  { part: 'highest', yes: 'shown' },
  { part: 'remarks', yes: 'shown' },
  { part: 'marks', yes: 'hidden' },
] as const;
export type ResultPart = (typeof shownLetters)[number]['part'];
/** A part that is shown has the letter "Y" if that means `shown`, and "N" if "Y" means `hidden`. */
export const writeShownParts = (shown: readonly string[]) =>
  shownLetters.map(({ part, yes }) => yesOrNoLetter(shown.includes(part) === (yes === 'shown'))).join('');
export const readShownParts = (letters: string): ResultPart[] =>
  shownLetters.filter(({ yes }, index) => (letters[index] === 'Y') === (yes === 'shown')).map(({ part }) => part);

const results = {
  /** `toSubjectTexts` writes `subjects` and `absent`. */
  exams: 'mrkList: subjects absent theory# practical# _ _ name id',
  /** The maximum marks of each subject, or `noMark` if the exam's maximum applies. */
  maxima: 'subMrk: exam subject maximum#',
  /** The highest mark of the class in each subject. */
  highest: 'maxList: subject _ highest exam',
  /** The highest sums of marks and of grade points in the class. */
  totals: 'exmMax: marks# points# exam',
  /** `shownParts` is the same in every row. `readShownParts` reads it. */
  grades: 'grdList: _ _ grade from# to# point remark shownParts',
} as const;
export type Results = Reply<typeof results>;

/** The results that students see of their own exams. */
export const resultService = service('dwrFCMService', {
  results: reads('getStuExam', 'student', '$eovid $bid $otype $sid $cid', results),
});
/** The results of one student, for the staff who look after students. */
export const memberResultService = service('dwrChatService', {
  results: reads('getStuExam', profileReaders, 'student:student $bid $otype place classId', results),
});
