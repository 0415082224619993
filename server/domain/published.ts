/** What the app publishes on an institute's website: notices, posts and entries of the calendar. */
import { type Attachment, readStoredList } from '../../contract/attachments.ts';
import { withoutTags } from '../../contract/sanitise.ts';
import { videoJoiner } from '../../contract/services/community.ts';
import { store } from '../store/store.ts';
import { today } from './clock.ts';
import { rulesOf } from './rules.ts';

export interface Site {
  branch: number;
  organisation: number;
  instituteName: string;
  /** 1 when the institute has a logo. */
  hasLogo: number;
  /** The name of the branch. Empty when the institute has only this branch. */
  branchName: string;
}
/** The website of a branch, if its institute has one. */
export function siteOf(branch: string) {
  const site = store.one<Site>(
    `select branch.id branch, institute.id organisation, institute.name instituteName,
       case when institute.logo = '' then 0 else 1 end hasLogo,
       case when exists (
         select 1 from branch other
         where other.organisation = institute.id and other.id <> branch.id and other.active = 1
       ) then branch.name else '' end branchName
     from branch join organisation institute on institute.id = branch.organisation
     where branch.id = ? and branch.active = 1`,
    Number(branch) || 0,
  );
  return site && rulesOf(site.organisation).website ? site : undefined;
}

export interface WebsiteNews {
  /** The id of the item's element on the page: "notice12" or "post7". */
  anchor: string;
  text: string;
  /** The address of a shared video, or empty. */
  video: string;
  files: Attachment[];
  time: number;
}
const mostNews = 100;
const mostEntries = 12;
/** Notices and posts that were released for the website, newest first. */
export const websiteNewsOf = ({ branch, organisation }: Site): WebsiteNews[] =>
  store
    .all<{ anchor: string; text: string; files: string | null; time: number }>(
      `select 'notice' || id anchor, text, files, time from notice where branch = ? and website = 1
       union all
       select 'post' || p.id, p.text, p.files, p.created from post p join community_page page on page.id = p.page
       where p.organisation = ? and (p.branch is null or p.branch = ?) and p.website = 1 and page.active = 1
       order by time desc limit ${mostNews}`,
      branch,
      organisation,
      branch,
    )
    .map(({ text: textAndVideo, files, ...news }) => {
      const [text = '', video = ''] = textAndVideo.split(videoJoiner);
      return { ...news, text: withoutTags(text), video, files: readStoredList(files) };
    });

export interface CalendarEntry {
  name: string;
  starts: string;
  ends: string;
}
/** The entries of the calendar that are not over yet, soonest first. */
export const comingEntries = ({ branch, organisation }: Site) =>
  store.all<CalendarEntry>(
    `select name, starts, ends from calendar_entry
     where organisation = ? and (branch is null or branch = ?) and website = 1 and ends >= ?
     order by starts, id limit ${mostEntries}`,
    organisation,
    branch,
    today(),
  );
