/** Courses, batches and lessons of the demo's coaching institute. */
import { roles } from '../../contract/records.ts';
import { store } from '../store/store.ts';
import { access, accountOf, addPersonWithAccount, dayFrom } from './people.ts';

/** Returns the ids of the two running batches. */
export function fillTimetable(summit: number) {
  const ravi = accountOf('Ravi', summit, roles.staff);
  const tess = addPersonWithAccount('Tess Lowe', summit, roles.staff, access.none);
  const addCourse = (name: string, position: number) => store.add('class', { branch: summit, name, position });
  /** `starts` and `ends` are numbers of days from today, negative for the past. */
  const addBatch = (course: number, name: string, starts: number, ends: number) => {
    const id = store.add('section', { class: course, branch: summit, name });
    store.addWithoutId('batch', {
      section: id,
      starts: dayFrom(starts),
      ends: dayFrom(ends),
      // The students of the batch can sign in for another month.
      until: dayFrom(ends + 30),
      // Both fees are in paise.
      admission_fee: 50_000,
      monthly_fee: 180_000,
    });
    return id;
  };
  const addSubject = (course: number, name: string) => store.add('subject', { branch: summit, class: course, name });
  const science = addCourse('Science 11', 1);
  const foundation = addCourse('Foundation', 2);
  const physics = addSubject(science, 'Physics');
  const chemistry = addSubject(science, 'Chemistry');
  const mathematics = addSubject(science, 'Mathematics');
  const arithmetic = addSubject(foundation, 'Mathematics');
  const morning = addBatch(science, 'Morning', -60, 240);
  const noon = addBatch(foundation, 'Noon', -30, 270);
  // This batch is over.
  addBatch(science, 'Evening', -300, -10);

  /** Adds a lesson that takes place every week. Weekday 0 is Sunday, and `times` is "09:00 - 10:00". */
  function addLesson(section: number, weekday: number, lesson: { subject: number; teacher: number; times: string }) {
    const { subject, teacher, times } = lesson;
    const [starts, ends] = times.split(' - ');
    store.addWithoutId('slot', { section, weekday, subject, teacher, starts, ends });
  }
  // Every day but Sunday: physics with Ravi Sen first, then another subject with Tess Lowe.
  for (const weekday of [1, 2, 3, 4, 5, 6]) {
    const secondSubject = weekday % 2 ? chemistry : mathematics;
    addLesson(morning, weekday, { subject: physics, teacher: ravi, times: '09:00 - 10:00' });
    addLesson(morning, weekday, { subject: secondSubject, teacher: tess, times: '10:15 - 11:15' });
    addLesson(noon, weekday, { subject: arithmetic, teacher: tess, times: '12:00 - 13:00' });
  }
  return { morning, noon };
}
