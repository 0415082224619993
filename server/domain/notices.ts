/** Notices of a branch. Each notice also becomes an item in the feeds of its audience. */
import { type Attachment, toStoredList } from '../../contract/attachments.ts';
import type { PageRequest } from '../../contract/pages.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { addFeedItem } from './feed.ts';
import { fullNameSql } from './names.ts';
import { pageOf } from './pages.ts';

interface Notice {
  id: number;
  text: string;
  author: string;
  time: number;
  /** 1 if the institute's website shows the notice. */
  website: number;
  /** The files as one text, which `readStoredList` reads. */
  files: string;
}
/** The letter that the database has for each audience. */
export const audienceLetters = { everybody: 'A', staff: 'E', students: 'S' } as const;
interface NewNotice {
  text: string;
  files: readonly Attachment[];
  audience: keyof typeof audienceLetters;
  website: boolean;
}

export function addNotice(
  { account, branch, type: instituteType }: Caller,
  { text, files, audience, website }: NewNotice,
) {
  const id = store.add('notice', {
    branch,
    author: account,
    text,
    files: toStoredList(files),
    audience: audienceLetters[audience],
    website: Number(website),
    time: now(),
  });
  addFeedItem({
    type: instituteType,
    kind: 'Notice',
    record: id,
    text,
    files,
    author: account,
    mailedBy: branch,
    audience: [{ branch, who: audience }],
  });
}
export const countNotices = ({ branch }: Caller) =>
  store.one<{ n: number }>('select count(*) n from notice where branch = ?', branch)!.n;
export const noticesOf = ({ branch }: Caller, page: PageRequest) =>
  pageOf<Notice>(
    `select n.id, n.text, n.time, n.website, n.files, ${fullNameSql} author
     from notice n join account a on a.id = n.author join person p on p.id = a.person where n.branch = :branch`,
    { branch },
    { table: 'notice n', orderBy: 'n.id' },
    page,
  );
export const noticeOf = ({ branch }: Caller, id: string) =>
  store.one<{ id: number }>('select id from notice where id = ? and branch = ?', id, branch);
export const setOnWebsite = ({ id }: { id: number }, isShown: boolean) =>
  store.change('notice', id, { website: Number(isShown) });
