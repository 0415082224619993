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

export function fillRatings(headBranch: number) {
  const { session } = store.one<{ session: number }>(
    'select id session from running_session where branch = ?',
    headBranch,
  )!;
  const school = { head: headBranch };
  // Pupils are rated in four areas, such as attention.
  const areas = areasOf(school).map(({ id }) => String(id));
  chooseAreas(school, session, areas.slice(0, areaCount));
  const addCycle = (name: string, state: 'open' | 'published') =>
    store.add('cycle', {
      branch: headBranch,
      academic_session: session,
      name,
      open: Number(state === 'open'),
      published: Number(state === 'published'),
    });
  const publishedCycle = addCycle('First meeting', 'published');
  addCycle('Second meeting', 'open');
  // Everybody gets ratings from 3 to 5 in all subjects that are not marked in grades. The sum before the "%" only makes
  // them differ.
  store.run(
    `insert into rating(cycle, subject, account, area, value)
     select ?, subject.id, enrolment.account, rated.area, 3 + (subject.id + enrolment.account * 2 + rated.position + 1) % 3
     from enrolment join subject on subject.class = enrolment.class
       join session_area rated on rated.academic_session = enrolment.academic_session
     where enrolment.academic_session = ? and subject.graded = 0`,
    publishedCycle,
    session,
  );
  // The pupils find their reports in the feed.
  doInThePast(16, '10:00', () =>
    addReportsToFeeds(
      { type: orgTypes.school, branch: headBranch },
      store.one<Cycle>('select * from cycle where id = ?', publishedCycle)!,
    ),
  );
}
