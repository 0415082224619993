/** Notices: written for all of a branch, its staff or its students, and told in their feeds. */

import { readList, toList, toRowList } from '../../contract/attachments.ts';
import { noticeService } from '../../contract/services/notices.ts';
import { now, wireTime } from '../domain/clock.ts';
import { addFeedItem } from '../domain/feed.ts';
import { fullName } from '../domain/names.ts';
import { pageOf } from '../domain/pages.ts';
import { flag, invalid, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

const readers = { A: 'everybody', E: 'staff', S: 'students' } as const;
const isAudience = (text: string): text is keyof typeof readers => Object.hasOwn(readers, text);
const most = 10;

interface Notice {
  id: number;
  text: string;
  author: string;
  time: number;
  website: number;
  files: string;
}

serve(noticeService, {
  addNotice({ account, branch, type }, { text, audience, files: list, website }) {
    const files = readList(list);
    if (!isAudience(audience)) return invalid;
    if (!text.trim() && !files.length) return { errorCode: 26 };
    if (files.length > most) return { errorCode: 27 };
    const id = store.insert(
      'insert into notice(branch, author, text, files, audience, website, time) values (?, ?, ?, ?, ?, ?, ?)',
      branch,
      account,
      text,
      toList(files),
      audience,
      website === 'Y' ? 1 : 0,
      now(),
    );
    addFeedItem({ type, title: `Notice@${id}`, text, files, audience: [{ branch, who: readers[audience] }] });
    return {};
  },

  count: ({ branch }) => ({
    count: store.one<{ n: number }>('select count(*) n from notice where branch = ?', branch)!.n,
  }),

  notices: ({ branch }, page) => ({
    rows: pageOf<Notice>(
      `select n.id, n.text, n.time, n.website, n.files,
         ${fullName} author
       from notice n join account a on a.id = n.author join person p on p.id = a.person where n.branch = ?`,
      [branch],
      { of: 'notice n', by: 'n.id' },
      page,
    ).map(({ id, text, author, time, website, files }) => ({
      id: String(id),
      text,
      author,
      date: wireTime(time),
      website: flag(website),
      files: toRowList(readList(files)) || null,
    })),
  }),

  showOnWebsite(_, { website, id: notice }) {
    store.run('update notice set website = ? where id = ?', website === 'Y' ? 1 : 0, notice.id);
    return {};
  },
});
