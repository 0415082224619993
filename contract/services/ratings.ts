/**
 * Ratings for the meetings with parents: under four heads, from 1 to 5 in each subject. Teachers rate in the cycle that
 * is open; students and whoever looks after them read those that are published.
 */
import { as, ensures, type Reply, reads, service, type Wired } from '../service.ts';
import { profile } from './people.ts';

interface RatedSubject {
  id: string;
  name: string;
  kind: string;
}
const ratedSubjectFields: Wired<RatedSubject> = { id: 'byId', name: 'byName', kind: 'attch' };
const values = 'first[] second[] third[] fourth[]';

export const ratingService = service('dwrChatService', {
  /** `cycle`: id and name of the open cycle, joined by "@"; `heads` are joined by ",". */
  ratedSubjects: reads('getClsPtm', 'staff', 'group:group type $hbid $role $eovid', {
    cycle: as<string | null>('actExam'),
    subjects: as<RatedSubject[]>('cmntList', ratedSubjectFields),
    students: 'secStu: id name section',
    areas: 'exmGrd: _ heads',
  }),
  /** "0": not rated. */
  ratings: reads('getStuPtmMarks', 'staff', 'section:classGroup cycle:cycle subject:subject kind $bid $otype', {
    ratings: 'attList: id _ _ first second third fourth _ record',
  }),
  addRatings: ensures(
    'updateRating',
    'staff',
    `section:classGroup cycle:cycle subject:subject records[] ids[] ${values} type`,
  ),
  changeRatings: ensures('updateRating1', 'staff', `records:rating[] ${values} type`),
});

const reports = {
  /** The heads, joined by ",". */
  areas: as<string | null>('xl'),
  /** `subjects`: the four ratings and the subject's name by "@", each by ",". */
  reports: 'mrkList: title? subjects?',
} as const;
export type Reports = Reply<typeof reports>;

export const reportService = service('dwrFCMService', {
  reports: reads('getStuPtm', 'student', '$eovid $bid $otype $cid', reports),
});
export const memberReportService = service('dwrChatService', {
  reports: reads('getStuPtm', profile, 'key:student $bid $otype classId', reports),
});
