/**
 * The pages of the community, on which people write posts, and who manages them. The app's menu calls the community
 * "Share", and so do its right and its push messages.
 */
import { communityCodes } from '../../contract/codes.ts';
import { letterOf, wordOf } from '../../contract/kinds.ts';
import { holds } from '../../contract/rights.ts';
import { ownerTypeText, type PageReach, type PageRow, pageKind } from '../../contract/services/community.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now, wireTime } from './clock.ts';
import { fullNameSqlOf } from './names.ts';
import { idOfKey, signedKey } from './secrets.ts';

/** A time as the community's calls have it, "2027-04-01 07:30:00.0". Phones expect the fraction of a second. */
export const timeText = (time: number) => `${wireTime(time)}.0`;

export interface Page {
  id: number;
  organisation: number;
  /** Null when the page is for the whole institute. */
  branch: number | null;
  /** The letter of a `pageKind`. */
  kind: string;
  /** 1 for the page that its branch or institute had from the beginning. */
  main: number;
  name: string;
  text: string;
  /** 0 when the page was withdrawn: then only managers see it. */
  active: number;
  author: number | null;
  created: number;
}

/** Whether the caller manages the community: administrators do, and staff with the right "share". */
export const isManager = (caller: Caller) => holds(caller, 'share');
/** Whether an id means the whole institute. When the caller's branch has the same id, the branch is meant. */
export const namesInstitute = ({ organisation, branch }: Caller, id: string) =>
  id === String(organisation) && id !== String(branch);
/** Whether the caller manages the pages of a branch, or with null those of the whole institute. */
export const managesPagesIn = (caller: Caller, branch: number | null) =>
  isManager(caller) && (branch === null || branch === caller.branch);
/** The main page of the whole institute can't be changed or deleted. */
export const mayChangePage = (caller: Caller, { branch, main }: Page) =>
  managesPagesIn(caller, branch) && !(branch === null && main);
/** Staff write on pages of their branch. Only managers write on those of the head branch and of the whole institute. */
export function mayWriteOn(caller: Caller, page: Page) {
  if (isManager(caller)) return true;
  // The access of colleagues without any rights is "" or "NA".
  const hasAccess = caller.access !== '' && caller.access !== 'NA';
  return !caller.student && hasAccess && page.branch !== null && page.branch !== caller.head;
}

/** The caller's values for all queries of the community. Withdrawn pages are only shown to managers. */
export const sqlValues = (caller: Caller) => ({
  account: caller.account,
  organisation: caller.organisation,
  branch: caller.branch,
  manager: Number(isManager(caller)),
});
export const authorNameSql = fullNameSqlOf('author');
/** Whether a post `p` is for the caller's branch, or for all branches of the institute. */
export const isPostVisibleSql = `p.organisation = :organisation and (p.branch is null or p.branch = :branch)`;
/** Stands for an id after all others. A search for the records before it finds the newest ones. */
export const idAboveAll = Number.MAX_SAFE_INTEGER;

const pagesSql = `
  select page.*, ${authorNameSql} author_name from community_page page left join account a on a.id = page.author
    left join person author on author.id = a.person
  where page.organisation = :organisation and (page.branch is null or page.branch = :branch)
    and (page.active = 1 or :manager)`;

export function pagesOf(caller: Caller): PageRow[] {
  const rows = store.all<Page & { author_name: string }>(
    `${pagesSql} order by page.main desc, page.id`,
    sqlValues(caller),
  );
  return rows.map(row => ({
    id: String(row.id),
    key: signedKey('page', row.id),
    name: row.name,
    authorId: String(row.author ?? ''),
    author: row.author_name,
    text: row.text,
    time: timeText(row.created),
    kind: wordOf(pageKind, row.kind),
    // "0" for a page of a single branch.
    audience: String(row.branch === null ? row.organisation : 0),
    active: !!row.active,
    owner: String(row.branch ?? row.organisation),
    // "S@Y" for a main page of a school, "S@N" for its other pages.
    ownerType: ownerTypeText(caller.type, !!row.main),
  }));
}
const findPage = (caller: Caller, key: string) =>
  store.one<Page>(`${pagesSql} and page.id = :id`, { ...sqlValues(caller), id: idOfKey('page', key) ?? null });

/**
 * The refusal for a post or page that was deleted. Undefined when the record exists but the caller may not see it: the
 * caller then learns nothing about it.
 */
export function refusalIfDeleted(kind: 'post' | 'page', key: string) {
  const id = idOfKey(kind, key);
  const table = kind === 'post' ? 'post' : 'community_page';
  if (!id || store.one(`select 1 from ${table} where id = ?`, id)) return undefined;
  return { errorCode: kind === 'post' ? communityCodes.postGone : communityCodes.pageGone };
}
export const pageByKey = (caller: Caller, key: string) => findPage(caller, key) ?? refusalIfDeleted('page', key);

interface PageFields {
  reach: PageReach;
  name: string;
  text: string;
  /** Whether members may reply. The app always sends true. The server stores it, but nothing depends on it. */
  replies: boolean;
}
export const reachOf = ({ branch }: Pick<Page, 'branch'>): PageReach => (branch === null ? 'institute' : 'branch');
/** The `branch` of a page with this reach: null for the whole institute. */
export const branchFor = ({ branch }: Caller, reach: PageReach) => (reach === 'institute' ? null : branch);
export const addPage = (caller: Caller, { reach, name, text, replies }: PageFields, time: number) =>
  store.add('community_page', {
    organisation: caller.organisation,
    branch: branchFor(caller, reach),
    kind: letterOf(pageKind, reach),
    name,
    text,
    replies: Number(replies),
    author: caller.account,
    created: time,
  });
/** Adds the main page of the whole institute, or renames it: it always has the institute's name. */
export function keepInstitutePage(organisation: number, name: string) {
  const mainPage = { organisation, kind: letterOf(pageKind, 'institute'), main: 1 };
  const isRenamed = store.change('community_page', mainPage, { name }) > 0;
  if (!isRenamed) store.addWithoutId('community_page', { ...mainPage, name, created: now() });
}
/** Adds the main page of a new branch. Where branch and institute have one name, the branch's page is "Main Branch". */
export function addBranchPage(branch: number) {
  const { organisation, name, institute } = store.one<{ organisation: number; name: string; institute: string }>(
    `select o.id organisation, b.name, o.name institute
     from branch b join organisation o on o.id = b.organisation where b.id = ?`,
    branch,
  )!;
  store.addWithoutId('community_page', {
    organisation,
    branch,
    kind: letterOf(pageKind, 'branch'),
    main: 1,
    name: name === institute ? 'Main Branch' : name,
    created: now(),
  });
}
export const changePage = (caller: Caller, { id }: Page, { reach, name, text, replies }: PageFields) =>
  store.change('community_page', id, {
    branch: branchFor(caller, reach),
    kind: letterOf(pageKind, reach),
    name,
    text,
    replies: Number(replies),
  });
export const removePage = ({ id }: Page) => store.run('delete from community_page where id = ?', id);
export const setPageActive = ({ id }: Page, isActive: boolean) =>
  store.change('community_page', id, { active: Number(isActive) });
