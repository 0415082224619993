/** A promotion's banner, which stands above the promotion's page and above its form. */
import './banners.css';
import { html } from 'lit-html';
import type { PromotionRow } from '../../../../contract/services/community.ts';

type BannerFields = Pick<PromotionRow, 'colour' | 'heading' | 'subheading'>;
export const wordsOf = ({ heading, subheading }: BannerFields) => html`<b>${heading}</b><span>${subheading}</span>`;
export const banner = (promotion: BannerFields) =>
  html`<div class="banner look${promotion.colour}">${wordsOf(promotion)}</div>`;
