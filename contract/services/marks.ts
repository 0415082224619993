/**
 * Marks of the exams that a class sits at school. A teacher types those of the active exam, a subject at a time; students
 * and whoever looks after them read the published results. In a subject that is marked in grades a mark is the point of the
 * grade.
 */
import { as, ensures, type Reply, reads, service, type Wired } from '../service.ts';
import { flag } from '../wire.ts';
import { profile } from './people.ts';

/** A mark that nobody has entered yet. */
export const noMark = -1;

/** `graded`: the subject is marked in grades. */
export interface MarkedSubject {
  id: string;
  name: string;
  graded: boolean;
}
const markedSubjectFields: Wired<MarkedSubject> = { id: 'byId', name: 'byName', graded: 'role:yes' };
const values = 'marks[] absent:yes[]';

export const markService = service('dwrChatService', {
  /** `exam`: the active one, as `toExamText` writes it. */
  markedSubjects: reads('getClsExam', 'staff', 'group:group type branch $role $eovid', {
    exam: as<string | null>('actExam'),
    subjects: as<MarkedSubject[]>('cmntList', markedSubjectFields),
    students: 'secStu: id name place',
    grades: 'exmGrd: grade point',
  }),
  /** `maximum`: the subject's own, when it has one. */
  marks: reads('getStuMarks', 'staff', 'subject:subject group:classGroup exam:termExam $bid $otype', {
    maxima: 'exmGrd: _ _ maximum#',
    marks: 'secStu: record id marks absent:yes',
  }),
  addMarks: ensures(
    'createMarks',
    'staff',
    `group:classGroup exam:termExam subject:subject ids[] records[] ${values} $bid $otype`,
  ),
  changeMarks: ensures('updateMarks', 'staff', `records:mark[] ${values} $otype`),
});

/** An exam whose marks are typed. `theory` and `practical`: what it is marked out of. */
interface ActiveExam {
  id: string | number;
  name: string;
  theory: number;
  practical: number;
}
export const toExamText = ({ id, name, theory, practical }: ActiveExam) =>
  [id, name.replaceAll('@', ' '), '', theory, practical].join('@');
/** Nothing when no exam is active. */
export function readExamText(text: string | null): ActiveExam | undefined {
  if (!text || text === 'null') return undefined;
  const [id = '', name = '', , theory, practical] = text.split('@');
  return { id, name, theory: Number(theory) || 0, practical: Number(practical) || 0 };
}

/** A subject in the results of an exam. */
export interface ResultSubject extends MarkedSubject {
  mark: string;
  absent: boolean;
  /** In subjects of the type "C" whoever has marks has the grade "A". */
  type?: string | undefined;
}
/** Colons and commas part the entries of the texts. */
const withoutSigns = (name: string) => name.replace(/[:,]/g, ' ');
export const toSubjectTexts = (subjects: readonly ResultSubject[]) => ({
  subjects: subjects
    .map(({ mark, name, graded, id, type }) => [mark, withoutSigns(name), flag(graded), id, type].join(':'))
    .join(','),
  absent: subjects.map(({ absent }) => flag(absent)).join(','),
});
export function readSubjectTexts({ subjects, absent }: Record<'subjects' | 'absent', string>) {
  const flags = absent.split(',');
  return subjects
    .split(',')
    .filter(Boolean)
    .map((text, at): ResultSubject => {
      const [mark = String(noMark), name = '', graded, id = '', type] = text.split(':');
      return { id, name, mark, graded: graded === 'Y', absent: flags[at] === 'Y', type };
    });
}

/** What results can show, in the order of the letters of `look`. Two of the letters say nothing. */
const parts = ['grades', '', 'grade points', '', 'highest', 'remarks'] as const;
export type ResultPart = (typeof parts)[number] | 'marks';
/** The last letter says that there are grades alone. */
export const toLook = (shown: readonly string[]) =>
  [...parts.map(part => !part || shown.includes(part)), !shown.includes('marks')].map(flag).join('');
export const readLook = (look: string): ResultPart[] => [
  ...parts.filter((_, at) => look[at] === 'Y'),
  ...(look[parts.length] === 'Y' ? [] : (['marks'] as const)),
];

const results = {
  /** `subjects` and `absent`: as `toSubjectTexts` writes them. */
  exams: 'mrkList: subjects absent theory# practical# _ _ name id',
  maxima: 'subMrk: exam subject maximum#',
  highest: 'maxList: subject _ highest exam',
  totals: 'exmMax: marks# points# exam',
  grades: 'grdList: _ _ grade from# to# point remark look',
} as const;
export type Results = Reply<typeof results>;

export const resultService = service('dwrFCMService', {
  results: reads('getStuExam', 'student', '$eovid $bid $otype $sid $cid', results),
});
export const memberResultService = service('dwrChatService', {
  results: reads('getStuExam', profile, 'student:student $bid $otype place classId', results),
});
