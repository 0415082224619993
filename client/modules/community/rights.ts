/** What the person may do in the community. Screens offer nothing else, and the server checks each call as well. */
import { tokenOf, tokensOf } from '../../../contract/rights.ts';
import { hiddenKinds, isMainPage } from '../../../contract/services/community.ts';
import { account, isAdmin, isStudent } from '../../frame/session.ts';
import { quietly } from '../../kit/ask.ts';
import { store } from '../../kit/draw.ts';
import { community, type Page, type Post, state } from './records.ts';

const rightsOf = (access: string | null) => ({
  /** Whether the person manages the pages. Administrators do, and staff who have the right `share`. */
  manages: isAdmin || tokensOf(access).includes(tokenOf('share')),
  /** Whether the person may write posts. Staff with the access "NA" may only read. */
  writes: isAdmin || (!isStudent && !!access && access !== 'NA'),
});
export const rights = store(rightsOf(account.access));

/**
 * Loads the current rights. The reply also has the person's own contact details. They are returned only if the person
 * still has to confirm the mail address.
 */
export async function loadRightsAndDetails() {
  const reply = await quietly(community.ownDetails, {});
  if (!reply) return undefined;
  Object.assign(rights, rightsOf(reply.access));
  return reply.people.find(details => details.confirm);
}

/** The contact details that a person still has to confirm. */
export type Details = NonNullable<Awaited<ReturnType<typeof loadRightsAndDetails>>>;

/** Whether the page belongs to the person's branch or institute. */
const isOwn = (page: Page) => page.owner === account.branch || page.owner === account.organisation;
/**
 * Whether this is the main page of the whole institute, which nobody can change or delete. Some servers send the kind
 * "main" for it. Others send "institute", as for every page that all branches share, and mark it as a main page.
 */
export const isInstitutePage = (page: Page) =>
  page.kind === 'main' || (page.kind === 'institute' && page.audience === account.organisation && isMainPage(page));

export const mayChange = (page: Page) => rights.manages && isOwn(page) && !isInstitutePage(page);
/** Only people who manage the community write on the pages of the institute and of its head branch. */
export function mayWriteOn(page: Page) {
  const isOfHeadOrInstitute = page.owner === account.organisation || page.owner === account.head;
  return rights.manages || (rights.writes && !isOfHeadOrInstitute);
}
export const isMine = (post: Post) => post.authorId === account.member;
export function managesPageOf(post: Post) {
  const page = state.pages.find(({ id }) => id === post.pageId);
  return rights.manages && !!page && isOwn(page);
}

/** Whether lists show the page. They leave out the pages of other modules, and for students those of the kind "main". */
export const isListed = ({ kind }: Page) => !hiddenKinds.includes(kind) && !(kind === 'main' && isStudent);
