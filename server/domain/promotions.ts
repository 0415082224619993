/** An institute's banners: who sees them, who runs them, and who is told. */
import type { PromotionRow } from '../../contract/services/community.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { isManager, isWholeInstitute, tellBranch } from './community.ts';
import { addFeedItem } from './feed.ts';
import { fileOf } from './files.ts';

export interface Promotion {
  id: number;
  branch: number;
  everywhere: number;
  colour: number;
  heading: string;
  subheading: string;
  summary: string;
  published: number;
  pictures: string;
}

/** One that is not published is there for those who run it: the managers of its branch. */
const seen = `select p.* from promotion p join branch b on b.id = p.branch
  where b.organisation = ? and (p.everywhere = 1 or p.branch = ?) and (p.published = 1 or p.branch = ?)`;
const readerOf = (caller: Caller) => [caller.organisation, caller.branch, isManager(caller) ? caller.branch : 0];

export const promotionsOf = (caller: Caller) =>
  store.all<Promotion>(`${seen} order by p.id`, ...readerOf(caller)).map(one => toRow(caller, one));
export const promotionOf = (caller: Caller, id: string | number) =>
  store.one<Promotion>(`${seen} and p.id = ?`, ...readerOf(caller), id);
export function ownPromotionOf(caller: Caller, id: string | number) {
  const found = promotionOf(caller, id);
  return found && isManager(caller) && found.branch === caller.branch ? found : undefined;
}
/** A part of a promotion's page, for those who run it. */
const partOf =
  <Part extends object>(table: string) =>
  (caller: Caller, id: string) => {
    const part = store.one<Part & { id: number; promotion: number }>(`select * from ${table} where id = ?`, id);
    return part && ownPromotionOf(caller, part.promotion) ? part : undefined;
  };
export const promotionDetailOf = partOf<{ heading: string; text: string }>('promotion_detail');
export const promotionContactOf = partOf<Contact>('promotion_contact');
export interface Contact {
  remark: string;
  name: string;
  phone: string;
  mail: string;
}

export const toRow = ({ organisation }: Caller, promotion: Promotion): PromotionRow => ({
  id: String(promotion.id),
  branch: String(promotion.branch),
  reach: String(promotion.everywhere ? organisation : promotion.branch),
  colour: String(promotion.colour),
  heading: promotion.heading,
  subheading: promotion.subheading,
  summary: promotion.summary,
  published: promotion.published ? 'Y' : 'N',
});
/** What its form holds. */
export type Banner = Pick<PromotionRow, 'reach' | 'colour' | 'heading' | 'subheading' | 'summary'>;
export const everywhere = (caller: Caller, { reach }: Banner) => Number(isWholeInstitute(caller, reach));

/** Has the phones of its audience look for it anew. */
export const tellAudience = (caller: Caller, { branch, everywhere }: Pick<Promotion, 'branch' | 'everywhere'>) =>
  tellBranch(caller, everywhere ? null : branch);

/** Tells its audience something about it, in everybody's feed. */
export function tellOf({ type, organisation }: Caller, { id, branch, everywhere, heading }: Promotion, text: string) {
  store.run('insert into promotion_message(promotion, text, time) values (?, ?, ?)', id, text, now());
  const audience = everywhere ? ({ organisation, who: 'everybody' } as const) : ({ branch, who: 'everybody' } as const);
  addFeedItem({ type, title: 'Promotion', text: `${heading}\n${text}`, audience: [audience] });
}

/** Whether a file is a picture that the caller has uploaded for a gallery. It goes when it is taken out there. */
export function isOwnPicture(caller: Caller, id: string) {
  const file = fileOf(id);
  return file?.module === 'PRMTN' && file.account === caller.account && file.type.startsWith('image/');
}
