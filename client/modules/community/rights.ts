/** What this person may do in the community. The server checks it again; here it decides what is offered. */
import { hiddenPages, isMainPage } from '../../../contract/services/community.ts';
import { account, isAdmin, isStudent, mayUse } from '../../frame/session.ts';
import { quietly } from '../../kit/ask.ts';
import { store } from '../../kit/draw.ts';
import { community, type Page, type Post, state } from './records.ts';

const rightsOf = (access: string | null) => ({
  /** Runs the pages: an administrator, or staff with the right to. */
  manages: isAdmin || (access ?? '').split(/[@,]/).includes('mShare'),
  writes: isAdmin || (!isStudent && !!access && access !== 'NA'),
});
export const rights = store(rightsOf(mayUse('share') ? 'mShare' : account.access));

/** Asks for the rights as they are now; answers the person's details when they are to be confirmed. */
export async function loadRights() {
  const reply = await quietly(community.contacts, {});
  if (!reply) return undefined;
  Object.assign(rights, rightsOf(reply.access));
  return reply.people.find(details => details.confirm);
}

export type Details = NonNullable<Awaited<ReturnType<typeof loadRights>>>;

const isOwn = (page: Page) => page.owner === account.branch || page.owner === account.organisation;
/** The page of the whole institute is there for good. */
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

export const isListed = ({ kind }: Page) => !hiddenPages.includes(kind) && !(kind === 'main' && isStudent);
