/** A pupil is a student in one class. Marks and ratings belong to pupils, so they are found by student and class. */
import { orgTypes } from '../../contract/records.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { isShownToSql, isShownToStaffSql } from './classes.ts';

export interface Pupil {
  /** The id of the student's account. */
  id: number;
  class: number;
  section: number | null;
}
const pupilOf = (student: number, classId: string | number | null) =>
  store.one<Pupil>(
    'select account id, class, section from enrolment where account = ? and class = ? and ended = 0',
    student,
    classId,
  );
/**
 * The ids of the places where a student of a class is listed: a coaching student can be in several batches of a course.
 * A place is a section or batch, such as "12", or a class without sections, such as "c7".
 */
export const placesOfPupil = (student: number, classId: number) =>
  store
    .all<{ section: number | null }>(
      'select section from enrolment where account = ? and class = ? and ended = 0',
      student,
      classId,
    )
    .map(({ section }) => String(section ?? `c${classId}`));

/** The first day of the academic session to which a class belongs. The "?" stands for the id of the class. */
const startOfYearSql = `(
  select own_year.starts from class join academic_session own_year on own_year.id = class.academic_session
  where class.id = ?)`;
const isSessionShownSql = (caller: Caller) => (caller.student ? isShownToSql('students') : isShownToStaffSql(caller));
/**
 * A student as a pupil of this class, or of last year's class if only that one has results: results often come shortly
 * before students are promoted. Families and staff both find a pupil here, so they see the same results.
 */
export function pupilWithResults(
  caller: Caller,
  student: number,
  classId: string | number | null,
  hasResults: (pupil: Pupil) => boolean,
) {
  const pupil = pupilOf(student, classId);
  if (!pupil || hasResults(pupil)) return pupil;
  const pupilOfYearBefore = store.one<Pupil>(
    `select e.account id, e.class, e.section from enrolment e join academic_session year on year.id = e.academic_session
     where e.account = ? and ${isSessionShownSql(caller)} and year.starts < ${startOfYearSql}
     order by year.starts desc limit 1`,
    student,
    pupil.class,
  );
  return pupilOfYearBefore && hasResults(pupilOfYearBefore) ? pupilOfYearBefore : pupil;
}
export const ownPupil = (caller: Caller, hasResults: (pupil: Pupil) => boolean) =>
  pupilWithResults(caller, caller.account, caller.class, hasResults);

/** The caller as a pupil of all courses, since a coaching student can take several. In a school there is one class. */
export function ownPupils(caller: Caller, hasResults: (pupil: Pupil) => boolean): Pupil[] {
  if (caller.type === orgTypes.coaching) {
    // A student in several batches of one course is still one pupil, so only one of the batches is named.
    return store.all<Pupil>(
      `select account id, class, min(section) section from belongs
       where account = ? and academic_session is null group by account, class order by class`,
      caller.account,
    );
  }
  const pupil = ownPupil(caller, hasResults);
  return pupil ? [pupil] : [];
}
