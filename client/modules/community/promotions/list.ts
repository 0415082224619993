/** All promotions of an account, and what those who run them can do with each. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { PromotionRow } from '../../../../contract/services/community.ts';
import { texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { askSure, optionsButton, showMenu } from '../../../kit/screens.ts';
import { bears } from '../../../kit/search.ts';
import { initialRow } from '../initial-row.ts';
import { state } from '../records.ts';
import { rights } from '../rights.ts';
import { openPromotion } from './banners.ts';
import { writePromotion } from './form.ts';
import { change, drop, isOwn, save, server } from './records.ts';

async function publish({ id }: PromotionRow, published: boolean) {
  if (await save(server.publishPromotion({ id, published }), texts.updated)) change(id, { published });
}
export async function askToPublish(promotion: PromotionRow) {
  if (await askSure(`Publish: ${promotion.heading}`)) await publish(promotion, true);
}
async function remove({ id }: PromotionRow) {
  const isGone = await save(server.deletePromotion({ id }));
  if (isGone) drop(id);
  return !!isGone;
}
/** `gone` is for what shows it alone. */
export function showOptions(promotion: PromotionRow, gone: () => unknown = () => {}) {
  showMenu(
    [
      { label: 'Edit', run: () => writePromotion(promotion) },
      {
        label: promotion.published ? 'Withdraw' : 'Publish',
        confirm: 'Are you sure ?',
        run: () => publish(promotion, !promotion.published),
      },
      {
        label: 'Delete',
        danger: true,
        confirm: 'Are you sure ?',
        run: async () => (await remove(promotion)) && gone(),
      },
    ],
    promotion.heading,
  );
}

const row = (promotion: PromotionRow) => {
  const { heading, subheading, published } = promotion;
  const hasOptions = isOwn(promotion);
  return html`<li class="record">${initialRow({
    name: heading,
    note: published ? subheading : 'Not published',
    shown: published,
    open: () => openPromotion(promotion),
  })}${hasOptions ? optionsButton(heading, () => showOptions(promotion)) : ''}</li>`;
};
export const promotionList = (filter: string) => {
  const all = state.promotions.filter(({ heading }) => bears(heading, filter));
  if (all.length) return html`<ul class="list">${repeat(all, ({ id }) => id, row)}</ul>`;
  const none = {
    text: 'No promotions yet',
    ...(rights.manages && { hint: 'A promotion is a banner on the first screen, with a page behind it.' }),
  };
  return noRows('notice', true, filter ? {} : none);
};
