/** What this person may do in the community. The server checks it again; here it decides what is offered. */
import { tokenOf, tokensOf } from '../../../contract/rights.ts';
import { hiddenKinds, isMainPage } from '../../../contract/services/community.ts';
import { account, isAdmin, isStudent, mayUse } from '../../frame/session.ts';
import { quietly } from '../../kit/ask.ts';
import { store } from '../../kit/draw.ts';
import { community, type Page, type Post, state } from './records.ts';

const rightsOf = (access: string | null) => ({
  /** Runs the pages: an administrator, or staff with the right to. */
  manages: isAdmin || tokensOf(access).includes(tokenOf('share')),
  /** "NA" is the access of staff who may do nothing but read. */
  writes: isAdmin || (!isStudent && !!access && access !== 'NA'),
});
export const rights = store(rightsOf(mayUse('share') ? tokenOf('share') : account.access));

/** Asks for the rights as they are now; answers the person's details when they are to be confirmed. */
export async function loadRights() {
  const reply = await quietly(community.contacts, {});
  if (!reply) return undefined;
  Object.assign(rights, rightsOf(reply.access));
  return reply.people.find(details => details.confirm);
}

export type Details = NonNullable<Awaited<ReturnType<typeof loadRights>>>;

const isOwn = (page: Page) => page.owner === account.branch || page.owner === account.organisation;
/** The main page of the whole institute, which nobody can change or delete. */
export const isInstitutePage = (page: Page) =>
  page.kind === 'main' || (page.kind === 'institute' && page.audience === account.organisation && isMainPage(page));

export const mayChange = (page: Page) => rights.manages && isOwn(page) && !isInstitutePage(page);
export const mayWriteOn = (page: Page) =>
  rights.manages || (rights.writes && page.owner !== account.organisation && page.owner !== account.head);
export const isMine = (post: Post) => post.authorId === account.member;
export function runsPageOf(post: Post) {
  const page = state.pages.find(({ id }) => id === post.pageId);
  return rights.manages && !!page && isOwn(page);
}

export const isListed = ({ kind }: Page) => !hiddenKinds.includes(kind) && !(kind === 'main' && isStudent);
