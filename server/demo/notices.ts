/** The offices' own list of notices: those that stand in the feeds, and the monthly ones of the time before. */
import { today } from '../domain/clock.ts';
import { store } from '../store/store.ts';

const months = 20;

function fillBranch(branch: number, type: 'S' | 'C') {
  const { author } = store.one<{ author: number }>(
    "select id author from account where branch = ? and role = 'A' order by id",
    branch,
  )!;
  const add = (text: string, audience: string, time: number, files = '') =>
    store.add('notice', { branch, author, text, files, audience, time });
  const now = new Date(today());
  for (let ago = months; ago > 1; ago--) {
    const month = new Date(Date.UTC(now.getUTCFullYear(), now.getUTCMonth() - ago, 1, 4));
    const name = month.toLocaleDateString('en-GB', { month: 'long', timeZone: 'UTC' });
    add(`Fees for ${name} are due by the 10th. Thank you for paying on time.`, 'S', month.getTime());
  }
  const told = store.all<{ id: number; text: string; files: string; time: number; topic: string }>(
    `select i.id, i.text, i.files, i.time, a.topic from feed_item i join feed_audience a on a.item = i.id
     where i.title = 'Notice' and a.topic in (?, ?, ?) order by i.time`,
    ...['A', 'E', 'S'].map(who => `${type}B${branch}${who}`),
  );
  for (const { id, text, files, time, topic } of told)
    store.run('update feed_item set title = ? where id = ?', `Notice@${add(text, topic.slice(-1), time, files)}`, id);
}

export function fillNotices({ main, summit }: { main: number; summit: number }) {
  fillBranch(main, 'S');
  fillBranch(summit, 'C');
}
