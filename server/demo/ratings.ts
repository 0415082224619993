/**
 * The ratings that the demo school's teachers give their pupils before meetings with parents. A round of ratings is
 * called a cycle: the first one is published, and in the second one teachers rate now.
 */
import { orgTypes } from '../../contract/records.ts';
import { areaCount } from '../../contract/services/meetings.ts';
import { areasOf, type Cycle, chooseAreas } from '../domain/meetings.ts';
import { addReportsToFeeds } from '../domain/ratings.ts';
import { store } from '../store/store.ts';
import { doInThePast } from './past.ts';

export function fillRatings(main: number) {
  const { session } = store.one<{ session: number }>('select id session from running_session where branch = ?', main)!;
  const school = { head: main };
  // Pupils are rated in four areas, such as attention.
  const areas = areasOf(school).map(({ id }) => String(id));
  chooseAreas(school, session, areas.slice(0, areaCount));
  const addCycle = (name: string, state: 'open' | 'published') =>
    store.add('cycle', {
      branch: main,
      academic_session: session,
      name,
      open: Number(state === 'open'),
      published: Number(state === 'published'),
    });
  const publishedCycle = addCycle('First meeting', 'published');
  addCycle('Second meeting', 'open');
  // Everybody gets ratings from 3 to 5 in all subjects that are not marked in grades.
  store.run(
    `insert into rating(cycle, subject, account, area, value)
     select ?, s.id, e.account, a.area, 3 + (s.id + e.account * 2 + a.position + 1) % 3
     from enrolment e join subject s on s.class = e.class join session_area a on a.academic_session = e.academic_session
     where e.academic_session = ? and s.graded = 0`,
    publishedCycle,
    session,
  );
  // The pupils find their reports in the feed.
  doInThePast(16, '10:00', () =>
    addReportsToFeeds(
      { type: orgTypes.school, branch: main },
      store.one<Cycle>('select * from cycle where id = ?', publishedCycle)!,
    ),
  );
}
