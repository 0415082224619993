/** A promotion's banner, as it stands over its page and over its form. */
import './banners.css';
import { html } from 'lit-html';
import type { PromotionRow } from '../../../../contract/services/community.ts';

type Shown = Pick<PromotionRow, 'colour' | 'heading' | 'subheading'>;
export const wordsOf = ({ heading, subheading }: Shown) => html`<b>${heading}</b><span>${subheading}</span>`;
export const banner = (promotion: Shown) =>
  html`<div class="banner look${promotion.colour}">${wordsOf(promotion)}</div>`;
