/** The areas that a school rates by, a meeting that parents have read of, and the one that is being prepared. */
import { areaCount } from '../../contract/services/meetings.ts';
import { areasOf, type Cycle, chooseAreas } from '../domain/meetings.ts';
import { tellReports } from '../domain/ratings.ts';
import { store } from '../store/store.ts';
import { ago } from './past.ts';

export function fillRatings(main: number) {
  const { session } = store.one<{ session: number }>('select id session from running_session where branch = ?', main)!;
  const school = { head: main };
  const areas = areasOf(school).map(({ id }) => String(id));
  chooseAreas(school, session, areas.slice(0, areaCount));
  const cycle = (name: string, open: number, published: number) =>
    store.add('cycle', { branch: main, academic_session: session, name, open, published });
  const before = cycle('First meeting', 0, 1);
  cycle('Second meeting', 1, 0);
  store.run(
    `insert into rating(cycle, subject, account, area, value)
     select ?, s.id, e.account, r.area, 3 + (s.id + e.account * 2 + r.position + 1) % 3
     from enrolment e join subject s on s.class = e.class join session_area r on r.academic_session = e.academic_session
     where e.academic_session = ? and s.graded = 0`,
    before,
    session,
  );
  ago(16, '10:00', () =>
    tellReports({ type: 'S', branch: main }, store.one<Cycle>('select * from cycle where id = ?', before)!),
  );
}
