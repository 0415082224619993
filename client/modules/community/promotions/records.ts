/** The promotions as the server lists them, and what was changed here since. */
import type { PromotionRow } from '../../../../contract/services/community.ts';
import { promotionService } from '../../../../contract/services/promotions.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { state } from '../records.ts';
import { standing } from '../standing.ts';

export const server = serviceOf(promotionService);

/** Those of other branches are there to be read. */
export const isOwn = ({ branch }: PromotionRow) => standing.manages && branch === account.bid;

export const change = (id: string, fields: Partial<PromotionRow>) => {
  state.promotions = state.promotions.map(one => (one.id === id ? { ...one, ...fields } : one));
};
export const drop = (id: string) => {
  state.promotions = state.promotions.filter(one => one.id !== id);
};
/** A push message may have brought it already. */
export function keep(promotion: PromotionRow) {
  drop(promotion.id);
  state.promotions = [...state.promotions, promotion];
}
