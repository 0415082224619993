/** The options of a promotion, for those who may change it. */
import type { PromotionRow } from '../../../../contract/services/community.ts';
import { texts } from '../../../kit/messages.ts';
import { askSure, showMenu } from '../../../kit/screens.ts';
import { changePromotion } from './form.ts';
import { changeInList, removeFromList, saveOrReload, server } from './records.ts';

async function setPublished({ id }: PromotionRow, published: boolean) {
  if (await saveOrReload(server.publishPromotion({ promotion: id, published }), texts.updated))
    changeInList(id, { published });
}
export async function askToPublish(promotion: PromotionRow) {
  if (await askSure(`Publish: ${promotion.heading}`)) await setPublished(promotion, true);
}
/** Deletes a promotion. Returns whether the server has done so. */
async function remove({ id }: PromotionRow) {
  const reply = await saveOrReload(server.deletePromotion({ promotion: id }));
  if (reply) removeFromList(id);
  return !!reply;
}
/** `afterDeleting` is called once the promotion is deleted, so that the promotion's page can close itself. */
export function showOptions(promotion: PromotionRow, afterDeleting: () => unknown = () => {}) {
  showMenu(
    [
      { label: 'Edit', run: () => changePromotion(promotion) },
      {
        label: promotion.published ? 'Withdraw' : 'Publish',
        confirm: 'Are you sure ?',
        run: () => setPublished(promotion, !promotion.published),
      },
      {
        label: 'Delete',
        danger: true,
        confirm: 'Are you sure ?',
        async run() {
          if (await remove(promotion)) await afterDeleting();
        },
      },
    ],
    promotion.heading,
  );
}
