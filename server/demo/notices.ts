/**
 * The list of notices that an office sees. It has the notices from the demo's feeds, and an older one for each month so
 * that the list has several pages.
 */
import { type OrgType, orgTypes, roles } from '../../contract/records.ts';
import { newsTitle } from '../../contract/services/feed.ts';
import { topicOf } from '../../contract/topics.ts';
import { today } from '../domain/clock.ts';
import { audienceLetters } from '../domain/notices.ts';
import { store } from '../store/store.ts';
import type { DemoBranches } from './classes.ts';

/** How many months ago the oldest notice was written. */
const oldestMonthAgo = 20;

function fillBranch(branch: number, type: OrgType) {
  const { author } = store.one<{ author: number }>(
    'select id author from account where branch = ? and role = ? order by id',
    branch,
    roles.administrator,
  )!;
  const add = (text: string, audienceLetter: string, time: number, files = '') =>
    store.add('notice', { branch, author, text, files, audience: audienceLetter, time });
  const now = new Date(today());
  // The last of these notices is from the month before last. The newer ones come from the feeds, below.
  for (let monthsAgo = oldestMonthAgo; monthsAgo > 1; monthsAgo--) {
    // At 9.30 in India on the first day of the month. The clock there is five and a half hours ahead of UTC.
    const month = new Date(Date.UTC(now.getUTCFullYear(), now.getUTCMonth() - monthsAgo, 1, 4));
    const name = month.toLocaleDateString('en-GB', { month: 'long', timeZone: 'UTC' });
    add(
      `Fees for ${name} are due by the 10th. Thank you for paying on time.`,
      audienceLetters.students,
      month.getTime(),
    );
  }
  const feedItems = store.all<{ id: number; text: string; files: string; time: number; topic: string }>(
    `select i.id, i.text, i.files, i.time, a.topic from feed_item i join feed_audience a on a.item = i.id
     where i.title = 'Notice' and a.topic in (?, ?, ?) order by i.time`,
    ...(['everybody', 'staff', 'students'] as const).map(who => topicOf(type, { branch, who })),
  );
  for (const { id, text, files, time, topic } of feedItems) {
    // The last letter of a push topic is also the letter that the table of notices has for the same people.
    const noticeId = add(text, topic.slice(-1), time, files);
    // The title names the notice, "Notice@12", so that a change of the notice replaces this item in the feeds.
    store.run('update feed_item set title = ? where id = ?', newsTitle('Notice', noticeId), id);
  }
}

export function fillNotices({ main, summit }: DemoBranches) {
  fillBranch(main, orgTypes.school);
  fillBranch(summit, orgTypes.coaching);
}
