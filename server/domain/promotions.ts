/** An institute's banners: who sees them, who runs them, and who is told. */
import { type Attachment, toList } from '../../contract/attachments.ts';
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

/** A list on a promotion's page, with the columns of its rows. */
function partsOf<Part extends Record<string, string>>(table: string, columns: readonly (keyof Part & string)[]) {
  type Stored = Part & { id: number; promotion: number };
  const places = columns.map(name => `@${name}`);
  const values = (part: Part) => Object.fromEntries(columns.map(name => [name, part[name]]));
  return {
    /** For those who run it. */
    find(caller: Caller, id: string) {
      const part = store.one<Stored>(`select * from ${table} where id = ?`, id);
      return part && ownPromotionOf(caller, part.promotion) ? part : undefined;
    },
    on: ({ id }: Promotion) => store.all<Stored>(`select * from ${table} where promotion = ? order by id`, id),
    add: ({ id }: Promotion, part: Part) =>
      store.insert(`insert into ${table}(promotion, ${columns}) values (@promotion, ${places})`, {
        promotion: id,
        ...values(part),
      }),
    change: ({ id }: Stored, part: Part) =>
      store.run(`update ${table} set ${columns.map(name => `${name} = @${name}`)} where id = @id`, {
        id,
        ...values(part),
      }),
    remove: ({ id }: Stored) => store.run(`delete from ${table} where id = ?`, id),
  };
}
type Detail = Record<'heading' | 'text', string>;
export const details = partsOf<Detail>('promotion_detail', ['heading', 'text']);
export type Contact = Record<'remark' | 'name' | 'phone' | 'mail', string>;
export const contacts = partsOf<Contact>('promotion_contact', ['remark', 'name', 'phone', 'mail']);

export const toRow = ({ organisation }: Caller, promotion: Promotion): PromotionRow => ({
  id: String(promotion.id),
  branch: String(promotion.branch),
  reach: String(promotion.everywhere ? organisation : promotion.branch),
  colour: String(promotion.colour),
  heading: promotion.heading,
  subheading: promotion.subheading,
  summary: promotion.summary,
  published: !!promotion.published,
});
/** What its form holds. */
export type Banner = Pick<PromotionRow, 'reach' | 'colour' | 'heading' | 'subheading' | 'summary'>;
const values = (caller: Caller, { reach, colour, heading, subheading, summary }: Banner) => ({
  everywhere: Number(isWholeInstitute(caller, reach)),
  colour: Number(colour),
  heading,
  subheading,
  summary,
});
export const addPromotion = (caller: Caller, banner: Banner) =>
  store.insert(
    `insert into promotion(branch, everywhere, colour, heading, subheading, summary)
     values (@branch, @everywhere, @colour, @heading, @subheading, @summary)`,
    { branch: caller.branch, ...values(caller, banner) },
  );
export function changePromotion(caller: Caller, before: Promotion, banner: Banner) {
  const changed = values(caller, banner);
  store.run(
    `update promotion set everywhere = @everywhere, colour = @colour, heading = @heading, subheading = @subheading,
       summary = @summary where id = @id`,
    { id: before.id, ...changed },
  );
  // Whoever it is no longer for has to hear of that too.
  if (before.published) tellAudience(caller, { ...before, everywhere: changed.everywhere || before.everywhere });
}
export function publishPromotion(caller: Caller, promotion: Promotion, isPublished: boolean) {
  store.run('update promotion set published = ? where id = ?', Number(isPublished), promotion.id);
  tellAudience(caller, promotion);
}
export function removePromotion(caller: Caller, promotion: Promotion) {
  store.run('delete from promotion where id = ?', promotion.id);
  if (promotion.published) tellAudience(caller, promotion);
}
export const setPictures = ({ id }: Promotion, pictures: readonly Attachment[]) =>
  store.run('update promotion set pictures = ? where id = ?', toList(pictures), id);

/** Has the phones of its audience look for it anew. */
const tellAudience = (caller: Caller, { branch, everywhere }: Pick<Promotion, 'branch' | 'everywhere'>) =>
  tellBranch(caller, everywhere ? null : branch);

export const messagesOf = ({ id }: Promotion) =>
  store.all<{ text: string; time: number }>(
    'select text, time from promotion_message where promotion = ? order by id',
    id,
  );
/** Tells its audience something about it, in everybody's feed. */
export function tellOf(
  { type, organisation, account, branch: mailedFrom }: Caller,
  { id, branch, everywhere, heading }: Promotion,
  text: string,
) {
  store.addWithoutId('promotion_message', { promotion: id, text, time: now() });
  const audience = everywhere ? ({ organisation, who: 'everybody' } as const) : ({ branch, who: 'everybody' } as const);
  const told = { title: 'Promotion', text: `${heading}\n${text}`, author: account, mailedFrom };
  addFeedItem({ type, ...told, audience: [audience] });
}

/** Whether a file is a picture that the caller has uploaded for a gallery. It goes when it is taken out there. */
export function isOwnPicture(caller: Caller, id: string) {
  const file = fileOf(id);
  return file?.module === 'PRMTN' && file.account === caller.account && file.type.startsWith('image/');
}
