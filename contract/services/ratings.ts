/**
 * Ratings for the meetings with parents: in four areas, from 1 to 5 in each subject. Teachers rate in the cycle that
 * is open; students and whoever looks after them read those that are published.
 */
import { as, ensures, type Reply, reads, service, type Wired } from '../service.ts';
import { profile } from './people.ts';

interface RatedSubject {
  id: string;
  name: string;
  /** Always "S". Pages send it back when they ask for the ratings, and nothing depends on it. */
  kind: string;
}
const ratedSubjectFields: Wired<RatedSubject> = { id: 'byId', name: 'byName', kind: 'attch' };
const values = 'first[] second[] third[] fourth[]';

export const ratingService = service('dwrChatService', {
  /** `cycle`: the open one, as `toCycleText` writes it; `names` are joined by ",". */
  ratedSubjects: reads('getClsPtm', 'staff', 'group:group type $hbid $role $eovid', {
    cycle: as<string | null>('actExam'),
    subjects: as<RatedSubject[]>('cmntList', ratedSubjectFields),
    students: 'secStu: id name place',
    areas: 'exmGrd: _ names',
  }),
  /** "0": not rated. */
  ratings: reads('getStuPtmMarks', 'staff', 'group:classGroup cycle:cycle subject:subject kind $bid $otype', {
    ratings: 'attList: id _ _ first second third fourth _ record',
  }),
  addRatings: ensures(
    'updateRating',
    'staff',
    `group:classGroup cycle:cycle subject:subject records[] ids[] ${values} type`,
  ),
  changeRatings: ensures('updateRating1', 'staff', `records:rating[] ${values} type`),
});

interface OpenCycle {
  id: string | number;
  name: string;
}
export const toCycleText = ({ id, name }: OpenCycle) => `${id}@${name.replaceAll('@', ' ')}`;
/** Nothing when no cycle is open. */
export function readCycleText(text: string | null): OpenCycle | undefined {
  if (!text || text === 'null') return undefined;
  const [id = '', name = ''] = text.split('@');
  return { id, name };
}

const reports = {
  /** The names of the areas, joined by ",". */
  areaNames: as<string | null>('xl'),
  /** `subjects`: as `toReportText` writes them. */
  reports: 'mrkList: title? subjects?',
} as const;
export type Reports = Reply<typeof reports>;

/** What a student was rated in a subject, in each of the four areas. */
export interface SubjectReport {
  name: string;
  /** "-" where there is no rating. */
  ratings: readonly string[];
}
export const toReportText = (subjects: readonly SubjectReport[]) =>
  subjects.map(({ name, ratings }) => [...ratings, name.replace(/[@,]/g, ' ')].join('@')).join(',');
export const readReportText = (text: string | null): SubjectReport[] =>
  (text ?? '')
    .split(',')
    .filter(Boolean)
    .map(subject => {
      const [first = '', second = '', third = '', fourth = '', name = ''] = subject.split('@');
      return { name, ratings: [first, second, third, fourth] };
    });

export const reportService = service('dwrFCMService', {
  reports: reads('getStuPtm', 'student', '$eovid $bid $otype $cid', reports),
});
export const memberReportService = service('dwrChatService', {
  reports: reads('getStuPtm', profile, 'student:student $bid $otype classId', reports),
});
