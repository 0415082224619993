/**
 * Teachers' ratings of their pupils for the meetings with parents, in the four areas that the school has chosen for an
 * academic session. A cycle is a round of these ratings.
 */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Group } from './chat.ts';
import { type Named, subjectOf } from './classes.ts';
import { addPersonalItems, changePersonalItems } from './feed.ts';
import { type Cycle, chosenAreas, cycleOf, isPublished } from './meetings.ts';
import type { Pupil } from './pupils.ts';

/** The cycle in which teachers rate a class at present. */
export const openCycle = ({ branch, class: classId }: Group) =>
  store.one<Cycle>(
    `select id, name, academic_session, open from cycle
     where branch = ? and open = 1 and academic_session = (select academic_session from class where id = ?)`,
    branch,
    classId,
  );

/** A pupil's ratings in one subject, one for each area in the order of `chosenAreas`; 0 where there is none. */
export type AreaRatings = readonly number[];
/** What a teacher has entered for a pupil. Undefined leaves an area as it is: a colleague may have rated the pupil in it. */
type EnteredRatings = readonly (number | undefined)[];
export const areRatingsValid = (values: EnteredRatings) =>
  values.every(value => value === undefined || (Number.isInteger(value) && value >= 0 && value <= 5));

interface Row {
  pupil: number;
  area: number;
  value: number;
}
/** The ratings in a subject, by the pupil's id. Pupils without ratings are left out. */
export function ratingsIn(cycle: Cycle, subject: Named) {
  const areas = chosenAreas(cycle.academic_session);
  const rows = store.all<Row>(
    'select account pupil, area, value from rating where cycle = ? and subject = ?',
    cycle.id,
    subject.id,
  );
  const ratingsByPupil = new Map<number, number[]>();
  for (const { pupil, area, value } of rows) {
    const areaIndex = areas.findIndex(({ id }) => id === area);
    if (areaIndex < 0) continue;
    if (!ratingsByPupil.has(pupil)) ratingsByPupil.set(pupil, [0, 0, 0, 0]);
    ratingsByPupil.get(pupil)![areaIndex] = value;
  }
  return ratingsByPupil;
}

/**
 * The id that calls use for a pupil's ratings in a subject, because the table of ratings has no ids: "2-12-301" is
 * cycle 2, subject 12 and pupil 301.
 */
export const ratingId = (cycle: Named, subject: Named, pupil: number) => [cycle.id, subject.id, pupil].join('-');
/** Reads a `ratingId`. */
export function ratingOf(caller: Caller, id: string) {
  const [cycleId = '', subjectId = '', pupil = ''] = id.split('-');
  const cycle = cycleOf(caller, cycleId);
  const subject = subjectOf(caller, subjectId);
  return cycle && subject && { cycle, subject, pupil: Number(pupil) };
}

export interface RatedPupil {
  pupil: number;
  values: EnteredRatings;
}
export const rate = (caller: Caller, cycle: Cycle, subject: Named, rated: readonly RatedPupil[]) =>
  store.transaction(() => {
    const areas = chosenAreas(cycle.academic_session);
    for (const { pupil, values } of rated) {
      for (const [index, area] of areas.entries()) {
        const value = values[index];
        if (value !== undefined) saveRating(cycle, subject, pupil, area, value);
      }
    }
    const pupils = rated.map(({ pupil }) => pupil);
    if (isPublished(cycle)) changeReportsInFeeds(caller, cycle, pupils);
  });
/** Saves a rating. The value 0 takes it back. */
function saveRating(cycle: Cycle, subject: Named, pupil: number, area: Named, value: number) {
  if (value > 0) {
    store.upsert('rating', { cycle: cycle.id, subject: subject.id, account: pupil, area: area.id }, { value });
    return;
  }
  store.run(
    'delete from rating where cycle = ? and subject = ? and account = ? and area = ?',
    cycle.id,
    subject.id,
    pupil,
    area.id,
  );
}

/** A pupil's ratings in one subject, as students and parents read them. */
interface Report {
  /** The subject's name. */
  name: string;
  values: AreaRatings;
}
/** A row for each subject in which a pupil was rated. `attends` is 1 if the subject is one of the pupil's class. */
type ReportRow = Record<'pupil' | 'attends' | 'area1' | 'area2' | 'area3' | 'area4', number> & { name: string };
/**
 * Leaves out what pupils got in a class that they have left since, perhaps because the office had put them there by
 * mistake. Pupils whom their new class has not rated yet keep those ratings.
 */
function ofPresentClass(rows: readonly ReportRow[]) {
  const ratedInClass = new Set(rows.filter(({ attends }) => attends).map(({ pupil }) => pupil));
  return rows.filter(({ attends, pupil }) => attends || !ratedInClass.has(pupil));
}
/** The reports of a cycle, one for each subject, by the pupil's id. With `onlyPupils` only those of these pupils. */
function reportsIn(cycle: Cycle, onlyPupils?: readonly number[]) {
  const [first, second, third, fourth] = chosenAreas(cycle.academic_session);
  /** SQL for the column "area1": the pupil's rating in the area with the id `:area1`, or 0 if there is none. */
  const columnSql = (name: string) => `coalesce(max(r.value) filter (where r.area = :${name}), 0) ${name}`;
  const rows = store.all<ReportRow>(
    `select r.account pupil, s.name, ${['area1', 'area2', 'area3', 'area4'].map(columnSql).join()},
       case when exists (
         select 1 from enrolment where account = r.account and class = s.class and ended = 0) then 1 else 0 end attends
     from rating r join subject s on s.id = r.subject
     where r.cycle = :cycle
       ${onlyPupils ? 'and r.account in (select cast(value as integer) from json_each(:onlyPupils))' : ''}
     group by r.subject, s.name, s.class, r.account order by lower(s.name)`,
    {
      cycle: cycle.id,
      onlyPupils: JSON.stringify(onlyPupils ?? []),
      // A session may have no areas yet.
      area1: first?.id ?? null,
      area2: second?.id ?? null,
      area3: third?.id ?? null,
      area4: fourth?.id ?? null,
    },
  );
  const reportsByPupil = new Map<number, Report[]>();
  for (const { pupil, name, area1, area2, area3, area4 } of ofPresentClass(rows)) {
    if (!reportsByPupil.has(pupil)) reportsByPupil.set(pupil, []);
    reportsByPupil.get(pupil)!.push({ name, values: [area1, area2, area3, area4] });
  }
  return reportsByPupil;
}
/** The published cycles in which a pupil was rated, newest first, each with the pupil's ratings in every subject. */
export const reportsOn = ({ id, class: classId }: Pupil) =>
  store
    .all<Cycle>(
      `select c.id, c.name, c.academic_session, c.open from cycle c
       where c.published = 1 and c.academic_session = (select academic_session from class where id = ?)
         and exists (select 1 from rating where cycle = c.id and account = ?) order by c.id desc`,
      classId,
      id,
    )
    .map(cycle => ({ name: cycle.name, subjects: reportsIn(cycle, [id]).get(id) ?? [] }));
/** The names of the four areas. They travel joined by commas, so a comma within a name would make two areas of it. */
const areaNamesIn = (session: number) => chosenAreas(session).map(({ name }) => name.replaceAll(',', ' '));
export function areaNamesFor({ class: classId }: Pick<Pupil, 'class'>) {
  const { session } = store.one<{ session: number }>(
    'select academic_session session from class where id = ?',
    classId,
  )!;
  return areaNamesIn(session);
}

/**
 * The feed's texts for the reports of a cycle, by the pupil's id. A text has the names of the four areas, and after "@@" a
 * line for each subject with its ratings, "-" where there is none: "Attention,Homework,Behaviour,Progress@@English,5,4,3,-".
 */
function feedTextsOf(cycle: Cycle, onlyPupils?: readonly number[]) {
  const areaNames = areaNamesIn(cycle.academic_session).join();
  // A comma in the subject's name would move the ratings to the next areas.
  const lineOf = ({ name, values }: Report) => [name.replaceAll(',', ' '), ...values.map(value => value || '-')].join();
  const texts = new Map<number, string>();
  for (const [pupil, reports] of reportsIn(cycle, onlyPupils))
    texts.set(pupil, `${areaNames}@@${reports.map(lineOf).join('\n')}`);
  return texts;
}
const newsOf = ({ id }: Cycle) => ({ kind: 'PTM Report', record: id });
const textWithoutReport = ({ name }: Cycle) => `${name}: the report is not published yet.`;
/** Puts the reports of a published cycle into the feeds of the pupils who were rated in it. */
export const addReportsToFeeds = (caller: Pick<Caller, 'type' | 'branch'>, cycle: Cycle) =>
  addPersonalItems(caller, newsOf(cycle), feedTextsOf(cycle));
/** A cycle can still be open when it is published. Then the feeds of these pupils follow what teachers have changed. */
function changeReportsInFeeds(caller: Caller, cycle: Cycle, pupils: readonly number[]) {
  const texts = feedTextsOf(cycle, pupils);
  // A pupil whose last rating was taken back has no report any more.
  const textOf = (pupil: number) => texts.get(pupil) ?? textWithoutReport(cycle);
  changePersonalItems(caller, newsOf(cycle), new Map(pupils.map(pupil => [pupil, textOf(pupil)])));
}
/**
 * When a cycle is withdrawn, its reports also disappear from the feeds: a text takes their place, because the new items
 * of a cycle replace the earlier ones.
 */
export function replaceReportsInFeeds(caller: Pick<Caller, 'type' | 'branch'>, cycle: Cycle) {
  const pupils = [...reportsIn(cycle).keys()];
  addPersonalItems(caller, newsOf(cycle), new Map(pupils.map(pupil => [pupil, textWithoutReport(cycle)])));
}
