/**
 * Marks of the exams that a class sits at school. A teacher types those of the active exam, a subject at a time; students
 * and whoever looks after them read the published results. A mark is -1 while there is none; in a subject that is marked
 * in grades it is the point of the grade.
 */
import { as, type Reply, reads, service, sets, type Wired } from '../service.ts';
import { profile } from './people.ts';

/** `graded`: it is marked in grades. */
export interface MarkedSubject {
  id: string;
  name: string;
  graded: boolean;
}
const markedSubjectFields: Wired<MarkedSubject> = { id: 'byId', name: 'byName', graded: 'role:yes' };
const values = 'marks[] absent:yes[]';

export const markService = service('dwrChatService', {
  /** `exam`: id, name, nothing, and the maxima of theory and practice, joined by "@"; null when no exam is active. */
  markedSubjects: reads('getClsExam', 'staff', 'group:group type branch $role $eovid', {
    exam: as<string | null>('actExam'),
    subjects: as<MarkedSubject[]>('cmntList', markedSubjectFields),
    students: 'secStu: id name section',
    grades: 'exmGrd: grade point',
  }),
  /** `maximum`: the subject's own, when it has one. */
  marks: reads('getStuMarks', 'staff', 'subject:subject section:classGroup exam:termExam $bid $otype', {
    maxima: 'exmGrd: _ _ maximum',
    marks: 'secStu: record id marks absent:yes',
  }),
  addMarks: sets(
    'createMarks',
    'staff',
    `section:classGroup exam:termExam subject:subject ids[] records[] ${values} $bid $otype`,
  ),
  changeMarks: sets('updateMarks', 'staff', `records:mark[] ${values} $otype`),
});

const results = {
  /** `subjects`: mark, name, "Y" for grades, id and group of each, by ":" and ","; `absent`: "Y" or "N" for each. */
  exams: 'mrkList: subjects absent theory# practical# _ _ name id',
  maxima: 'subMrk: exam subject maximum#',
  highest: 'maxList: subject _ highest exam',
  totals: 'exmMax: marks# points# exam',
  grades: 'grdList: _ _ grade from# to# point remark flags',
} as const;
export type Results = Reply<typeof results>;

export const resultService = service('dwrFCMService', {
  results: reads('getStuExam', 'student', '$eovid $bid $otype $sid $cid', results),
});
export const memberResultService = service('dwrChatService', {
  results: reads('getStuExam', profile, 'key:student $bid $otype place classId', results),
});
