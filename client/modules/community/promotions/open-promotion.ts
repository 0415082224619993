/** The promotion whose page is open, and the content of this page. */
import { ask } from '../../../kit/ask.ts';
import { createReading } from '../../../kit/reading.ts';
import type { Call } from '../../../remote/client.ts';
import { state } from '../records.ts';
import { reloadPromotions, server } from './records.ts';

export function createPromotionPage(id: string) {
  const content = createReading<Awaited<ReturnType<typeof server.page>>>();
  return {
    id,
    content,
    /** The promotion's row in the list. Undefined once this person can't see the promotion any more. */
    promotion: () => state.promotions.find(promotion => promotion.id === id),
    /**
     * Loads the page. If that fails, the promotion may have been withdrawn. Loading the list again then removes its
     * banner.
     */
    read: () =>
      content.open(() => ask(server.page({ promotion: id }), { coversPage: true, onFailure: reloadPromotions })),
    /**
     * Answers whether the call succeeded. The page is read again in any case: a call may have saved something although
     * its reply was lost, and colleagues may have changed the page too.
     */
    async save(call: Call<unknown>, successText?: string) {
      const saved = await ask(call, successText ? { successText } : {});
      await content.refresh();
      return !!saved;
    },
  };
}
export type PromotionPage = ReturnType<typeof createPromotionPage>;
