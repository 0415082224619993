/**
 * The services with which teachers rate the pupils of a class, and students read the reports. In each subject, pupils
 * are rated in four areas that the school has chosen. The ratings for one meeting with the parents are a cycle.
 */
import {
  memberReportService,
  type Reports,
  ratingService,
  reportService,
  toCycleText,
  toReportText,
} from '../../contract/services/ratings.ts';
import { placeIdOf } from '../domain/chat.ts';
import { studentsOf, teaches } from '../domain/chat-members.ts';
import { markedSubjects } from '../domain/marks.ts';
import { tellApart } from '../domain/namesakes.ts';
import { ownPupil, type Pupil, pupilWithResults } from '../domain/pupils.ts';
import { areaNamesFor, areRatingsValid, openCycle, rate, ratingId, ratingsIn, reportsOn } from '../domain/ratings.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

/** Refuses to change the ratings of a closed cycle, because parents may have read them. */
const noOpenCycle = refuse('No Active Cycle exists');
const otherAreas = refuse('The office has chosen other areas. Please open the ratings again.');
/** Whether the office has chosen other areas since the page was opened. Some pages don't send the areas that they show. */
const haveAreasChanged = (subject: { class: number }, areas: string | undefined) =>
  !!areas && areas !== areaNamesFor(subject).join(',');
/** For each of the four areas, the ratings of all pupils in the order of the call's list of pupils. */
type RatingsByArea = Record<'first' | 'second' | 'third' | 'fourth', string[]>;
/** An empty text stands for an area that the teacher has not changed. */
const ratingFromText = (text: string | undefined) => (text ? Number(text) : undefined);
/** Turns the lists that a page sends, one for each area, into a record for each pupil. */
const ratedPupils = (pupils: readonly number[], { first, second, third, fourth }: RatingsByArea) =>
  pupils.map((pupil, index) => ({
    pupil,
    values: [first, second, third, fourth].map(ratings => ratingFromText(ratings[index])),
  }));

serve(ratingService, {
  ratedSubjects(_, { group }) {
    // The group of the staff has no class, and nobody is rated in it.
    const cycle = group.class ? openCycle(group) : undefined;
    const areaNames = group.class ? areaNamesFor({ class: group.class }) : [];
    return {
      cycle: cycle ? toCycleText(cycle) : null,
      // Pages send `kind` back with their next call, which ignores it.
      subjects: markedSubjects(group).map(({ id, name }) => ({ id: String(id), name, kind: 'S' })),
      students: tellApart(studentsOf(group)).map(({ id, name }) => ({ id, name, place: placeIdOf(group) })),
      areas: areaNames.length ? [{ names: areaNames.join(',') }] : [],
    };
  },

  ratings(_, { group, cycle, subject }) {
    if (subject.class !== group.class) return notAllowed;
    const ratingsByPupil = ratingsIn(cycle, subject);
    return {
      ratings: studentsOf(group).flatMap(({ id }) => {
        const values = ratingsByPupil.get(id);
        if (!values) return [];
        const [first = 0, second = 0, third = 0, fourth = 0] = values;
        return [{ id, first, second, third, fourth, record: ratingId(cycle, subject, id) }];
      }),
    };
  },

  addRatings(caller, { group, cycle, subject, ids, areas, ...lists }) {
    if (subject.class !== group.class) return notAllowed;
    if (!cycle.open) return noOpenCycle;
    if (haveAreasChanged(subject, areas)) return otherAreas;
    const pupils = new Set(studentsOf(group).map(({ id }) => id));
    // A pupil may have left the class since the page was opened.
    const rows = ratedPupils(ids.map(Number), lists).filter(({ pupil }) => pupils.has(pupil));
    if (!rows.length || !rows.every(({ values }) => areRatingsValid(values))) return invalid;
    rate(caller, cycle, subject, rows);
    return {};
  },

  /** Pages call this in place of `addRatings` when all pupils of the list have ratings in the subject already. */
  changeRatings(caller, { records, areas, ...lists }) {
    const [firstRecord] = records;
    if (!firstRecord) return invalid;
    const { cycle, subject } = firstRecord;
    const pupils = records.map(({ pupil }) => pupil);
    const rows = ratedPupils(pupils, lists).filter(({ pupil }) => teaches(caller, pupil, subject.class));
    if (!rows.length) return notAllowed;
    if (!rows.every(({ values }) => areRatingsValid(values))) return invalid;
    const areOfOneSubject = records.every(record => record.cycle.id === cycle.id && record.subject.id === subject.id);
    if (!areOfOneSubject) return invalid;
    if (!cycle.open) return noOpenCycle;
    if (haveAreasChanged(subject, areas)) return otherAreas;
    rate(caller, cycle, subject, rows);
    return {};
  },
});

const ratingText = (value: number) => (value ? String(value) : '-');
/** `pupil` is undefined for a student who isn't in the class. */
function toReports(pupil: Pupil | undefined): Reports {
  if (!pupil) return { areaNames: null, reports: [] };
  return {
    areaNames: areaNamesFor(pupil).join(',') || null,
    reports: reportsOn(pupil).map(({ name, subjects }) => ({
      title: name,
      subjects: toReportText(subjects.map(({ name, values }) => ({ name, ratings: values.map(ratingText) }))),
    })),
  };
}
/** After a promotion, a student still gets the reports of the old class until the new class has some. */
const hasReports = (pupil: Pupil) => reportsOn(pupil).length > 0;
serve(reportService, {
  reports: caller => toReports(ownPupil(caller, hasReports)),
});
serve(memberReportService, {
  reports: (caller, { student, classId }) => toReports(pupilWithResults(caller, student.id, classId, hasReports)),
});
