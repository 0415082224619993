/** Worksheets that the demo's fifth class has as homework. */
import { store } from '../store/store.ts';
import { accountOf, dayFrom } from './people.ts';

export function fillWorksheets(main: number) {
  const creator = accountOf('9000000001', 'Asha', main, 'A');
  /** `day` is 0 for today and -1 for yesterday. */
  const give = (day: number, code: string, subject: string, topic: string, stars = 0) =>
    store.run(
      `insert into worksheet(branch, class, section, day, code, subject, topic, stars, creator)
       select s.branch, s.class, s.id, ?, ?, ?, ?, ?, ? from running_session y
         join class c on c.academic_session = y.id join section s on s.class = c.id and s.branch = y.branch
       where y.branch = ? and c.name = '5'`,
      dayFrom(day),
      code,
      subject,
      topic,
      stars,
      creator,
      main,
    );
  give(0, 'count-10', 'Mathematics', 'Counting', 5);
  give(0, 'colour-fish', 'Drawing', 'Under water');
  give(-1, 'add-10', 'Mathematics', 'Adding', 10);
}
