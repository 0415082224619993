/** Rating the pupils of a class, and the reports that come of it. */
import {
  memberReportService,
  type Reports,
  ratingService,
  reportService,
  toCycleText,
  toReportText,
} from '../../contract/services/ratings.ts';
import { placeIdOf } from '../domain/chat.ts';
import { studentsOf } from '../domain/chat-members.ts';
import { markedSubjects } from '../domain/marks.ts';
import { ownPupil, type Pupil, pupilOf } from '../domain/pupils.ts';
import { headsFor, isRating, openCycle, rate, ratingId, ratingsIn, reportsOn } from '../domain/ratings.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

/** What parents have read doesn't change any more. */
const noOpenCycle = refuse('No Active Cycle exists');
type Lists = Record<'first' | 'second' | 'third' | 'fourth', string[]>;
/** What a page sends as a list for each head becomes a record for each pupil. */
const ratedPupils = (pupils: readonly number[], { first, second, third, fourth }: Lists) =>
  pupils.map((pupil, at) => ({ pupil, values: [first, second, third, fourth].map(list => Number(list[at] ?? 0)) }));

serve(ratingService, {
  ratedSubjects(_, { group }) {
    const cycle = group.class && openCycle(group);
    const heads = group.class ? headsFor({ class: group.class }) : [];
    return {
      cycle: cycle ? toCycleText(cycle) : null,
      subjects: markedSubjects(group).map(({ id, name }) => ({ id: String(id), name, kind: 'S' })),
      students: studentsOf(group).map(({ id, name }) => ({ id, name, place: placeIdOf(group) })),
      areas: heads.length ? [{ heads: heads.join(',') }] : [],
    };
  },

  ratings(_, { group, cycle, subject }) {
    if (subject.class !== group.class) return notAllowed;
    const found = ratingsIn(cycle, subject);
    return {
      ratings: studentsOf(group).flatMap(({ id }) => {
        const values = found.get(id);
        if (!values) return [];
        const [first = 0, second = 0, third = 0, fourth = 0] = values;
        return [{ id, first, second, third, fourth, record: ratingId(cycle, subject, id) }];
      }),
    };
  },

  addRatings(_, { group, cycle, subject, ids, ...lists }) {
    if (subject.class !== group.class) return notAllowed;
    if (!cycle.open) return noOpenCycle;
    const pupils = new Set(studentsOf(group).map(({ id }) => id));
    // Who has left the class since the page was opened is not rated in it.
    const rows = ratedPupils(ids.map(Number), lists).filter(({ pupil }) => pupils.has(pupil));
    if (!rows.length || !rows.every(({ values }) => isRating(values))) return invalid;
    rate(cycle, subject, rows);
    return {};
  },

  changeRatings(_, { records, ...lists }) {
    const [first] = records;
    const rows = ratedPupils(
      records.map(({ pupil }) => pupil),
      lists,
    );
    const isOneSheet = records.every(
      ({ cycle, subject }) => cycle.id === first!.cycle.id && subject.id === first!.subject.id,
    );
    if (!first || !isOneSheet || !rows.every(({ values }) => isRating(values))) return invalid;
    if (!first.cycle.open) return noOpenCycle;
    rate(first.cycle, first.subject, rows);
    return {};
  },
});

const ratingText = (value: number) => (value ? String(value) : '-');
function reports(pupil: Pupil | undefined): Reports {
  if (!pupil) return { areas: null, reports: [] };
  return {
    areas: headsFor(pupil).join(',') || null,
    reports: reportsOn(pupil).map(({ name, subjects }) => ({
      title: name,
      subjects: toReportText(subjects.map(({ name, values }) => ({ name, ratings: values.map(ratingText) }))),
    })),
  };
}
serve(reportService, {
  reports: caller => reports(ownPupil(caller, pupil => reportsOn(pupil).length > 0)),
});
serve(memberReportService, { reports: (_, { student, classId }) => reports(pupilOf(student.id, classId)) });
