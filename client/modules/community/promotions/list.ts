/** The list of all promotions that the person can see. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { PromotionRow } from '../../../../contract/services/community.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { optionsButton } from '../../../kit/screens.ts';
import { nameContains } from '../../../kit/search.ts';
import { state } from '../records.ts';
import { rights } from '../rights.ts';
import { rowWithInitial } from '../row-with-initial.ts';
import { openPromotion } from './banners.ts';
import { showOptions } from './options.ts';
import { mayChangePromotion } from './records.ts';

const row = (promotion: PromotionRow) => {
  const { heading, subheading, published } = promotion;
  const hasOptions = mayChangePromotion(promotion);
  return html`<li class="record">${rowWithInitial({
    name: heading,
    note: published ? subheading : 'Not published',
    published,
    open: () => openPromotion(promotion),
  })}${hasOptions ? optionsButton(heading, () => showOptions(promotion)) : ''}</li>`;
};
export const promotionList = (filter: string) => {
  const matching = state.promotions.filter(({ heading }) => nameContains(heading, filter));
  if (matching.length) return html`<ul class="list">${repeat(matching, ({ id }) => id, row)}</ul>`;
  if (filter) return noRows('notice');
  const text = 'No promotions yet';
  if (!rights.manages) return noRows('notice', { text });
  return noRows('notice', { text, hint: 'A promotion is a banner on the first screen, with a page behind it.' });
};
