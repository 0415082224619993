/**
 * Ratings for the meetings with parents: under four heads, from 1 to 5 in each subject. Teachers rate in the cycle that
 * is open; students and whoever looks after them read those that are published.
 */
import { as, method, type Reply, service } from '../service.ts';
import { profile } from './people.ts';

const values = 'first[] second[] third[] fourth[]';

export const ratingService = service('dwrChatService', {
  /** `actExam`: id and name of the open cycle, joined by "@"; `heads` are joined by ",". */
  getClsPtm: method('staff', 'group:group type $hbid $role $eovid', {
    actExam: as<string | null>(),
    cmntList: as<{ byId: string; byName: string; attch: string }[]>(),
    secStu: 'id name section',
    exmGrd: '_ heads',
  }),
  /** "0": not rated. */
  getStuPtmMarks: method('staff', 'section:classGroup cycle:cycle subject:subject kind $bid $otype', {
    attList: 'id _ _ first second third fourth _ record',
  }),
  updateRating: method('staff', `section:classGroup cycle:cycle subject:subject records[] ids[] ${values} type`),
  updateRating1: method('staff', `records:rating[] ${values} type`),
});

const reports = {
  /** The heads, joined by ",". */
  xl: as<string | null>(),
  /** `subjects`: the four ratings and the subject's name by "@", each by ",". */
  mrkList: 'title? subjects?',
} as const;
export type Reports = Reply<typeof reports>;

export const reportService = service('dwrFCMService', {
  getStuPtm: method('student', '$eovid $bid $otype $cid', reports),
});
export const memberReportService = service('dwrChatService', {
  getStuPtm: method(profile, 'key:student $bid $otype classId', reports),
});
