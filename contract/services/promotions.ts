/** Promotions: an institute's banners, which come with the feed, each with a page of its own behind it. */
import { adds, as, reads, service, sets, takesBack } from '../service.ts';

const made = { id: as<number>('lastInsertId') };

/** `reach` is the id of the branch or the institute that it is for. */
const banner = 'reach colour:1|2|3|4|5|6|7|8|9|10 heading:words100 subheading:text500 summary:text1000';
const contact = 'remark:words100 name:words100 phone mail:text50';

/**
 * `changed` names the fields that were changed and `seen` what stood there, so that two who edit the same thing lose
 * nothing. What pages say of a promotion's audience when they publish or announce it, the server knows better.
 */
export const promotionService = service('dwrCommunityGroupService', {
  addPromotion: adds('addPromotion', 'share', `$bid ${banner} $otype`, made),
  changePromotion: sets('updPromotion', 'share', `${banner} promotion:ownPromotion changed? seen[]`),
  publishPromotion: sets(
    'updPromotionStat',
    'share',
    'published:yes promotion:ownPromotion reach? kind? $otype heading? subheading?',
  ),
  deletePromotion: takesBack('delPromotion', 'share', 'promotion:ownPromotion'),

  page: reads('getPromotionHd', 'anyone', 'promotion:promotion', {
    details: 'schRes: id heading text',
    contacts: 'subLst: id remark name phone mail',
    notes: 'subMrk: _ text time',
    pictures: 'maxList: _ name size# file',
  }),
  addDetail: adds('addPromotionHd', 'share', 'promotion:ownPromotion heading:words100 text:text1000', made),
  changeDetail: sets(
    'updPromotionHd',
    'share',
    'heading:words100 text:text1000 detail:promotionDetail changed? seen[]',
  ),
  deleteDetail: takesBack('delPromotionHd', 'share', 'detail:promotionDetail'),
  addContact: adds('addPromotionCtc', 'share', `promotion:ownPromotion ${contact}`, made),
  changeContact: sets('updPromotionCtc', 'share', `${contact} contact:promotionContact changed? seen[]`),
  deleteContact: takesBack('delPromotionCtc', 'share', 'contact:promotionContact'),
  announce: adds('addPromotionNotify', 'share', 'promotion:ownPromotion text:words500 heading? reach? kind? $otype'),
  addPictures: adds('addPromotionGal', 'share', 'promotion:ownPromotion files[]'),
  deletePicture: takesBack('delPromotionGal', 'share', 'file promotion:ownPromotion'),
});
