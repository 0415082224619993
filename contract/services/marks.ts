/**
 * Marks of the exams that a class sits at school. A teacher types those of the active exam, a subject at a time; students
 * and whoever looks after them read the published results. A mark is -1 while there is none; in a subject that is marked
 * in grades it is the point of the grade.
 */
import { as, method, type Reply, service } from '../service.ts';
import { profile } from './people.ts';

/** `graded`: "Y" for a subject that is marked in grades. */
export interface MarkedSubject {
  byId: string;
  byName: string;
  role: string;
}
const values = 'marks[] absent[]';

export const markService = service('dwrChatService', {
  /** `actExam`: id, name, nothing, and the maxima of theory and practice, joined by "@"; null when no exam is active. */
  getClsExam: method('staff', 'group:group type branch $role $eovid', {
    actExam: as<string | null>(),
    cmntList: as<MarkedSubject[]>(),
    secStu: 'id name section',
    exmGrd: 'grade point',
  }),
  /** `maximum`: the subject's own, when it has one. */
  getStuMarks: method('staff', 'subject:subject section:classGroup exam:termExam $bid $otype', {
    exmGrd: '_ _ maximum',
    secStu: 'record id marks absent',
  }),
  createMarks: method(
    'staff',
    `section:classGroup exam:termExam subject:subject ids[] records[] ${values} $bid $otype`,
  ),
  updateMarks: method('staff', `records:mark[] ${values} $otype`),
});

const results = {
  /** `subjects`: mark, name, "Y" for grades, id and group of each, by ":" and ","; `absent`: "Y" or "N" for each. */
  mrkList: 'subjects absent theory practical _ _ name id',
  subMrk: 'exam subject maximum',
  maxList: 'subject _ highest exam',
  exmMax: 'marks points exam',
  grdList: '_ _ grade from to point remark flags',
} as const;
export type Results = Reply<typeof results>;

export const resultService = service('dwrFCMService', {
  getStuExam: method('student', '$eovid $bid $otype $sid $cid', results),
});
export const memberResultService = service('dwrChatService', {
  getStuExam: method(profile, 'key:student $bid $otype place classId', results),
});
