/** A student with the place that the student has in a class: what is marked and rated belongs to that. */
import { store } from '../store/store.ts';

export interface Pupil {
  id: number;
  class: number;
  section: number | null;
}
export const pupilOf = (student: number, of: string | number | null) =>
  store.one<Pupil>(
    'select account id, class, section from enrolment where account = ? and class = ? and ended = 0',
    student,
    of,
  );
/** The place, as `places.ts` names it. */
export function placeOfPupil(student: number, of: number) {
  const pupil = pupilOf(student, of);
  return pupil && String(pupil.section ?? `c${pupil.class}`);
}
