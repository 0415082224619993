/** Promotions: an institute's banners, which come with the feed, each with a page of its own behind it. */
import { as, method, service } from '../service.ts';

const made = { lastInsertId: as<number>() };

/**
 * What a call says of the audience the server knows better. `changed` names the fields that were changed, so that two who
 * edit the same thing lose nothing.
 */
export const promotionService = service('dwrCommunityGroupService', {
  addPromotion: method('mShare', '$bid reach colour heading subheading summary $otype', made),
  updPromotion: method('mShare', 'reach colour heading subheading summary id:ownPromotion changed?'),
  updPromotionStat: method('mShare', 'published id:ownPromotion reach? kind? $otype heading? subheading?'),
  delPromotion: method('mShare', 'id:ownPromotion'),

  getPromotionHd: method('anyone', 'id:promotion', {
    schRes: 'id heading text',
    subLst: 'id remark name phone mail',
    subMrk: '_ text time',
    maxList: '_ name size file',
  }),
  addPromotionHd: method('mShare', 'promotion:ownPromotion heading text', made),
  updPromotionHd: method('mShare', 'heading text id:promotionDetail changed?'),
  delPromotionHd: method('mShare', 'id:promotionDetail'),
  addPromotionCtc: method('mShare', 'promotion:ownPromotion remark name phone mail', made),
  updPromotionCtc: method('mShare', 'remark name phone mail id:promotionContact changed?'),
  delPromotionCtc: method('mShare', 'id:promotionContact'),
  addPromotionNotify: method('mShare', 'promotion:ownPromotion text heading? reach? kind? $otype'),
  addPromotionGal: method('mShare', 'promotion:ownPromotion files[]'),
  delPromotionGal: method('mShare', 'file promotion:ownPromotion'),
});
