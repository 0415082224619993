/** The promotions as the server lists them, and what was changed here since. */
import type { PromotionRow } from '../../../../contract/services/community.ts';
import { promotionService } from '../../../../contract/services/promotions.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { ask, quietly } from '../../../kit/ask.ts';
import { community, state } from '../records.ts';
import { rights } from '../rights.ts';

export const server = serviceOf(promotionService);

/** Promotions of other branches can only be read. */
export const isOwn = ({ branch }: PromotionRow) => rights.manages && branch === account.branch;

/** Reads all promotions as they are by now. */
export async function readAgain() {
  const reply = await quietly(community.newPosts, { newest: '0' });
  if (reply) state.promotions = reply.promotions;
}
/** Saves something of a promotion. What is refused may have been changed or deleted by somebody else: the list says. */
export const save = <T>(call: Promise<T>, done?: string) => ask(call, { failed: readAgain, ...(done && { done }) });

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
