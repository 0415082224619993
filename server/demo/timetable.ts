/** Courses, batches and lessons of the demo's coaching institute. */
import { store } from '../store/store.ts';
import { accountOf, addNewcomer, dayFrom } from './people.ts';

/** Returns the ids of the two running batches. */
export function fillTimetable(summit: number): [number, number] {
  const teachers = [accountOf('9000000002', 'Ravi', summit, 'E'), addNewcomer('Tess Lowe', summit, 'E', 'NA')];
  const course = (name: string, position: number) => store.add('class', { branch: summit, name, position });
  /** `starts` and `ends` are days from today on, negative for the past. */
  const batch = (course: number, name: string, starts: number, ends: number) => {
    const id = store.add('section', { class: course, branch: summit, name });
    store.addWithoutId('batch', {
      section: id,
      starts: dayFrom(starts),
      ends: dayFrom(ends),
      until: dayFrom(ends + 30),
      admission_fee: 50_000,
      monthly_fee: 180_000,
    });
    return id;
  };
  const subject = (course: number, name: string) => store.add('subject', { branch: summit, class: course, name });
  const science = course('Science 11', 1);
  const foundation = course('Foundation', 2);
  const [physics, chemistry, mathematics] = ['Physics', 'Chemistry', 'Mathematics'].map(name => subject(science, name));
  const arithmetic = subject(foundation, 'Mathematics');
  const morning = batch(science, 'Morning', -60, 240);
  const noon = batch(foundation, 'Noon', -30, 270);
  batch(science, 'Evening', -300, -10);

  /** `teacher` is an index of `teachers`. */
  const slot = (
    section: number,
    weekday: number,
    subject: number | undefined,
    teacher: number,
    starts: string,
    ends: string,
  ) => store.addWithoutId('slot', { section, weekday, subject, teacher: teachers[teacher], starts, ends });
  // Every day but Sunday: physics with Ravi Sen first, then another subject with Tess Lowe.
  for (const weekday of [1, 2, 3, 4, 5, 6]) {
    slot(morning, weekday, physics, 0, '09:00', '10:00');
    slot(morning, weekday, weekday % 2 ? chemistry : mathematics, 1, '10:15', '11:15');
    slot(noon, weekday, arithmetic, 1, '12:00', '13:00');
  }
  return [morning, noon];
}
