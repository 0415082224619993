/** Promotions, the banners of an institute: who sees them, who changes them, and whose phones hear of them. */
import { type Attachment, toStoredList } from '../../contract/attachments.ts';
import type { PromotionRow } from '../../contract/services/community.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { isManager, namesInstitute } from './community.ts';
import { tellBranch } from './community-news.ts';
import { addFeedItem } from './feed.ts';
import { fileOf } from './files.ts';

export interface Promotion {
  id: number;
  /** The branch that made the promotion and can change it. */
  branch: number;
  /** 1 if all branches of the institute see the promotion. */
  everywhere: number;
  /** The number of the banner's colour, counted from 1. */
  colour: number;
  heading: string;
  subheading: string;
  summary: string;
  /** 1 when people see the promotion, 0 while it is prepared. */
  published: number;
  /** The gallery, in the form that `toStoredList` writes. */
  pictures: string;
}

/**
 * SQL for the promotions that a caller sees. Unpublished ones are only for those who run the community of the branch.
 */
const promotionsSql = `select p.* from promotion p join branch b on b.id = p.branch
  where b.organisation = :organisation and (p.everywhere = 1 or p.branch = :branch)
    and (p.published = 1 or (p.branch = :branch and :manager = 1))`;
const sqlValues = (caller: Caller) => ({
  organisation: caller.organisation,
  branch: caller.branch,
  manager: Number(isManager(caller)),
});

export const promotionsOf = (caller: Caller) =>
  store
    .all<Promotion>(`${promotionsSql} order by p.id`, sqlValues(caller))
    .map(promotion => toPromotionRow(caller, promotion));
export const promotionOf = (caller: Caller, id: string | number) =>
  store.one<Promotion>(`${promotionsSql} and p.id = :id`, { ...sqlValues(caller), id });
/** Finds a promotion that the caller may change: one of the caller's branch, for those who run the community there. */
export function ownPromotionOf(caller: Caller, id: string | number) {
  const promotion = promotionOf(caller, id);
  return promotion && isManager(caller) && promotion.branch === caller.branch ? promotion : undefined;
}

/** A detail or a contact on the page of a promotion. */
interface Part {
  id: number;
  promotion: number;
}
/** Returns the part if the caller may change its promotion. */
const ownPartOf = <Found extends Part>(caller: Caller, part: Found | undefined) =>
  part && ownPromotionOf(caller, part.promotion) ? part : undefined;

interface DetailFields {
  heading: string;
  text: string;
}
type Detail = Part & DetailFields;
export const detailsOn = ({ id }: Promotion) =>
  store.all<Detail>('select * from promotion_detail where promotion = ? order by id', id);
export const detailOf = (caller: Caller, id: string) =>
  ownPartOf(caller, store.one<Detail>('select * from promotion_detail where id = ?', id));
export const addDetail = ({ id: promotion }: Promotion, { heading, text }: DetailFields) =>
  store.add('promotion_detail', { promotion, heading, text });
export const changeDetail = ({ id }: Detail, { heading, text }: DetailFields) =>
  store.change('promotion_detail', id, { heading, text });
export const removeDetail = ({ id }: Detail) => store.run('delete from promotion_detail where id = ?', id);

export interface ContactFields {
  remark: string;
  name: string;
  phone: string;
  mail: string;
}
type Contact = Part & ContactFields;
export const contactsOn = ({ id }: Promotion) =>
  store.all<Contact>('select * from promotion_contact where promotion = ? order by id', id);
export const contactOf = (caller: Caller, id: string) =>
  ownPartOf(caller, store.one<Contact>('select * from promotion_contact where id = ?', id));
export const addContact = ({ id: promotion }: Promotion, { remark, name, phone, mail }: ContactFields) =>
  store.add('promotion_contact', { promotion, remark, name, phone, mail });
export const changeContact = ({ id }: Contact, { remark, name, phone, mail }: ContactFields) =>
  store.change('promotion_contact', id, { remark, name, phone, mail });
export const removeContact = ({ id }: Contact) => store.run('delete from promotion_contact where id = ?', id);

export const toPromotionRow = ({ organisation }: Caller, promotion: Promotion): PromotionRow => ({
  id: String(promotion.id),
  branch: String(promotion.branch),
  reach: String(promotion.everywhere ? organisation : promotion.branch),
  colour: String(promotion.colour),
  heading: promotion.heading,
  subheading: promotion.subheading,
  summary: promotion.summary,
  published: !!promotion.published,
});
/**
 * The fields of the form that edits a promotion. `reach` is the id of the branch that sees the promotion, or the id of
 * the institute if all its branches see it.
 */
export type PromotionFields = Pick<PromotionRow, 'reach' | 'colour' | 'heading' | 'subheading' | 'summary'>;
export const addPromotion = (caller: Caller, { reach, colour, heading, subheading, summary }: PromotionFields) =>
  store.add('promotion', {
    branch: caller.branch,
    everywhere: Number(namesInstitute(caller, reach)),
    colour: Number(colour),
    heading,
    subheading,
    summary,
  });
export function changePromotion(
  caller: Caller,
  before: Promotion,
  { reach, colour, heading, subheading, summary }: PromotionFields,
) {
  const everywhere = Number(namesInstitute(caller, reach));
  store.change('promotion', before.id, { everywhere, colour: Number(colour), heading, subheading, summary });
  // If the promotion is only for one branch from now on, the phones of the other branches have to hear of that too.
  if (before.published) tellAudience(caller, { ...before, everywhere: everywhere || before.everywhere });
}
export function publishPromotion(caller: Caller, promotion: Promotion, isPublished: boolean) {
  store.change('promotion', promotion.id, { published: Number(isPublished) });
  tellAudience(caller, promotion);
}
export function removePromotion(caller: Caller, promotion: Promotion) {
  store.run('delete from promotion where id = ?', promotion.id);
  if (promotion.published) tellAudience(caller, promotion);
}
export const setPictures = ({ id }: Promotion, pictures: readonly Attachment[]) =>
  store.change('promotion', id, { pictures: toStoredList(pictures) });

/** Makes the phones of a promotion's audience load the promotions again. `null` stands for all branches. */
const tellAudience = (caller: Caller, { branch, everywhere }: Pick<Promotion, 'branch' | 'everywhere'>) =>
  tellBranch(caller, everywhere ? null : branch);

export const messagesOf = ({ id }: Promotion) =>
  store.all<{ text: string; time: number }>(
    'select text, time from promotion_message where promotion = ? order by id',
    id,
  );
/** Tells a promotion's audience something about it, in everybody's feed. */
export function announce(caller: Caller, { id, branch, everywhere, heading }: Promotion, text: string) {
  store.addWithoutId('promotion_message', { promotion: id, text, time: now() });
  const scope = everywhere ? { organisation: caller.organisation } : { branch };
  addFeedItem({
    type: caller.type,
    kind: 'Promotion',
    text: `${heading}\n${text}`,
    author: caller.account,
    mailedBy: caller.branch,
    audience: [{ ...scope, who: 'everybody' }],
  });
}

/** The module that pages name when they upload a picture of a promotion. */
export const pictureModule = 'PRMTN';
/** Whether a file is a picture that the caller has uploaded for the gallery of a promotion. */
export function isOwnPicture(caller: Caller, id: string) {
  const file = fileOf(id);
  return file?.module === pictureModule && file.account === caller.account && file.type.startsWith('image/');
}
