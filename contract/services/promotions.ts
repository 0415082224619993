/** Promotions: an institute's banners, which come with the feed, each with a page of its own behind it. */
import { as, reads, service, writes } from '../service.ts';

const made = { id: as<number>('lastInsertId') };

/**
 * What a call says of the audience the server knows better. `changed` names the fields that were changed, so that two who
 * edit the same thing lose nothing.
 */
export const promotionService = service('dwrCommunityGroupService', {
  addPromotion: writes('addPromotion', 'mShare', '$bid reach colour heading subheading summary $otype', made),
  changePromotion: writes('updPromotion', 'mShare', 'reach colour heading subheading summary id:ownPromotion changed?'),
  publishPromotion: writes(
    'updPromotionStat',
    'mShare',
    'published id:ownPromotion reach? kind? $otype heading? subheading?',
  ),
  deletePromotion: writes('delPromotion', 'mShare', 'id:ownPromotion'),

  page: reads('getPromotionHd', 'anyone', 'id:promotion', {
    details: 'schRes: id heading text',
    contacts: 'subLst: id remark name phone mail',
    notes: 'subMrk: _ text time',
    pictures: 'maxList: _ name size file',
  }),
  addDetail: writes('addPromotionHd', 'mShare', 'promotion:ownPromotion heading text', made),
  changeDetail: writes('updPromotionHd', 'mShare', 'heading text id:promotionDetail changed?'),
  deleteDetail: writes('delPromotionHd', 'mShare', 'id:promotionDetail'),
  addContact: writes('addPromotionCtc', 'mShare', 'promotion:ownPromotion remark name phone mail', made),
  changeContact: writes('updPromotionCtc', 'mShare', 'remark name phone mail id:promotionContact changed?'),
  deleteContact: writes('delPromotionCtc', 'mShare', 'id:promotionContact'),
  announce: writes('addPromotionNotify', 'mShare', 'promotion:ownPromotion text:words500 heading? reach? kind? $otype'),
  addPictures: writes('addPromotionGal', 'mShare', 'promotion:ownPromotion files[]'),
  deletePicture: writes('delPromotionGal', 'mShare', 'file promotion:ownPromotion'),
});
