/** The worksheets that class 5 of Greenfield School has as homework. */
import { roles } from '../../contract/records.ts';
import { store } from '../store/store.ts';
import { accountOf, dayFrom } from './people.ts';

export function fillWorksheets(branch: number) {
  const creator = accountOf('Asha', branch, roles.administrator);
  /**
   * Gives a worksheet to all sections of class 5. `day` is 0 for today and -1 for yesterday. `code` names the worksheet,
   * and `stars` is how many stars the students have to collect in it: none in a picture that they colour.
   */
  const give = (day: number, code: string, subject: string, topic: string, stars = 0) =>
    store.run(
      `insert into worksheet(branch, class, section, day, code, subject, topic, stars, creator)
       select s.branch, s.class, s.id, ?, ?, ?, ?, ?, ? from running_session r
         join class c on c.academic_session = r.id join section s on s.class = c.id and s.branch = r.branch
       where r.branch = ? and c.name = '5'`,
      dayFrom(day),
      code,
      subject,
      topic,
      stars,
      creator,
      branch,
    );
  give(0, 'count-10', 'Mathematics', 'Counting', 5);
  give(0, 'colour-fish', 'Drawing', 'Under water');
  give(-1, 'add-10', 'Mathematics', 'Adding', 10);
}
