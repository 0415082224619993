/** Loads the list of promotions, and changes it as soon as something was saved here. */
import { noneOnPhone, type PromotionRow } from '../../../../contract/services/community.ts';
import { promotionService } from '../../../../contract/services/promotions.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { ask, quietly } from '../../../kit/ask.ts';
import type { Call } from '../../../remote/client.ts';
import { community, state } from '../records.ts';
import { rights } from '../rights.ts';

export const server = serviceOf(promotionService);

/** Whether the person may change the promotion. Those of other branches can only be read. */
export const mayChangePromotion = ({ branch }: PromotionRow) => rights.manages && branch === account.branch;

/** Loads all promotions again. */
export async function reloadPromotions() {
  // The reply to `newPosts` also has all promotions. Its posts aren't needed here.
  const reply = await quietly(community.newPosts, { newest: noneOnPhone });
  if (reply) state.promotions = reply.promotions;
}
/** Sends a change of a promotion. After a failure the list is loaded again: a colleague may have changed it. */
export const saveOrReload = <T>(call: Call<T>, successText?: string) =>
  ask(call, { onFailure: reloadPromotions, successText });

export const changeInList = (id: string, fields: Partial<PromotionRow>) => {
  state.promotions = state.promotions.map(promotion => (promotion.id === id ? { ...promotion, ...fields } : promotion));
};
export const removeFromList = (id: string) => {
  state.promotions = state.promotions.filter(promotion => promotion.id !== id);
};
/** Adds a promotion to the list, or replaces it: a push message may have brought the new one already. */
export function putInList(promotion: PromotionRow) {
  removeFromList(promotion.id);
  state.promotions = [...state.promotions, promotion];
}
