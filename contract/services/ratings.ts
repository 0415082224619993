/**
 * Ratings for the meetings with parents. In each subject, a teacher rates a student from 1 to 5 in four areas. The
 * ratings for one meeting are a cycle. Teachers rate while the cycle is open. Once it is published, students and the
 * staff who look after them can read the ratings.
 */
import { as, ensures, type Reply, reads, service, type WireNames } from '../service.ts';
import { profileReaders } from './people.ts';

interface RatedSubject {
  id: string;
  name: string;
  /** Always "S". Pages send this value back when they ask for the ratings, and the server ignores it. */
  kind: string;
}
const ratedSubjectFields: WireNames<RatedSubject> = { id: 'byId', name: 'byName', kind: 'attch' };
/** A list of ratings for each of the four areas. "0" deletes a rating, and an empty text leaves it as it is. */
const ratingLists = 'first[] second[] third[] fourth[]';

/** The calls of teachers. They also send the `type` of the institute, which the server ignores. */
export const ratingService = service('dwrChatService', {
  /** `cycle` is the open cycle, as `toCycleText` writes it. `areas` has one row, with the names joined by ",". */
  ratedSubjects: reads('getClsPtm', 'staff', 'group:group type $hbid $role $eovid', {
    cycle: as<string | null>('actExam'),
    subjects: as<RatedSubject[]>('cmntList', ratedSubjectFields),
    students: 'secStu: id name place',
    areas: 'exmGrd: _ names',
  }),
  /**
   * Each row has a student's ratings in the four areas, "0" where there is none. `id` is the student's, and `record`
   * names these ratings for `changeRatings`.
   */
  ratings: reads('getStuPtmMarks', 'staff', 'group:classGroup cycle:cycle subject:subject kind $bid $otype', {
    ratings: 'attList: id _ _ first second third fourth _ record',
  }),
  /**
   * `ids` has the ids of the students. `areas` has the names that `ratedSubjects` gave: if the office has chosen other
   * areas since, the call is refused. The server ignores `records`.
   */
  addRatings: ensures(
    'updateRating',
    'staff',
    `group:classGroup cycle:cycle subject:subject records[] ids[] ${ratingLists} type areas?`,
  ),
  /** `records` has the `record` of each student in `ratings`. `areas` is the same as in `addRatings`. */
  changeRatings: ensures('updateRating1', 'staff', `records:rating[] ${ratingLists} type areas?`),
});

interface OpenCycle {
  id: string | number;
  name: string;
}
/** Writes a cycle as "7@Second meeting". */
export const toCycleText = ({ id, name }: OpenCycle) => `${id}@${name.replaceAll('@', ' ')}`;
/** Undefined when no cycle is open: the text is then null, or the word "null". */
export function readCycleText(text: string | null): OpenCycle | undefined {
  if (!text || text === 'null') return undefined;
  const [id = '', name = ''] = text.split('@');
  return { id, name };
}

const reports = {
  /** The names of the areas, joined by ",". */
  areaNames: as<string | null>('xl'),
  /** A row for each published cycle: `title` is its name, and `toReportText` writes `subjects`. */
  reports: 'mrkList: title? subjects?',
} as const;
export type Reports = Reply<typeof reports>;

/** A student's ratings in one subject, one for each of the four areas. */
export interface SubjectReport {
  name: string;
  /** "-" where there is no rating. */
  ratings: readonly string[];
}
/** Writes a student's ratings in each subject as "5@4@3@-@English,4@4@4@5@Hindi". */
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
  reports: reads('getStuPtm', profileReaders, 'student:student $bid $otype classId', reports),
});
