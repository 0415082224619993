/** The demo school's areas of ratings, a published cycle of ratings, and the one in which teachers rate now. */
import { areaCount } from '../../contract/services/meetings.ts';
import { areasOf, type Cycle, chooseAreas } from '../domain/meetings.ts';
import { tellReports } from '../domain/ratings.ts';
import { store } from '../store/store.ts';
import { doInThePast } from './past.ts';

export function fillRatings(main: number) {
  const { session } = store.one<{ session: number }>('select id session from running_session where branch = ?', main)!;
  const school = { head: main };
  const areas = areasOf(school).map(({ id }) => String(id));
  chooseAreas(school, session, areas.slice(0, areaCount));
  const addCycle = (name: string, open: number, published: number) =>
    store.add('cycle', { branch: main, academic_session: session, name, open, published });
  const publishedCycle = addCycle('First meeting', 0, 1);
  addCycle('Second meeting', 1, 0);
  store.run(
    `insert into rating(cycle, subject, account, area, value)
     select ?, s.id, e.account, r.area, 3 + (s.id + e.account * 2 + r.position + 1) % 3
     from enrolment e join subject s on s.class = e.class join session_area r on r.academic_session = e.academic_session
     where e.academic_session = ? and s.graded = 0`,
    publishedCycle,
    session,
  );
  doInThePast(16, '10:00', () =>
    tellReports({ type: 'S', branch: main }, store.one<Cycle>('select * from cycle where id = ?', publishedCycle)!),
  );
}
