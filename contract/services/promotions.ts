/** Promotions: the banners that an institute shows in its community. Each banner opens a page of its own. */
import { adds, as, reads, service, sets, takesBack } from '../service.ts';

const added = { id: as<number>('lastInsertId') };

/** `reach` is the id of the branch that sees the banner, or of the institute when all branches do. */
const bannerParameters = 'reach colour:1|2|3|4|5|6|7|8|9|10 heading:words100 subheading:text500 summary:text1000';
const contactParameters = 'remark:words100 name:words100 phone mail:text50';

/**
 * `changed` lists the fields that were changed, and `seen` what stood in them before, so that two people who edit the
 * same record don't undo each other's changes. The server ignores `reach`, `kind`, `heading` and `subheading`
 * in `publishPromotion` and `announce`, because it has stored them with the promotion.
 */
export const promotionService = service('dwrCommunityGroupService', {
  addPromotion: adds('addPromotion', 'share', `$bid ${bannerParameters} $otype`, added),
  changePromotion: sets('updPromotion', 'share', `${bannerParameters} promotion:ownPromotion changed? seen[]`),
  publishPromotion: sets(
    'updPromotionStat',
    'share',
    'published:yes promotion:ownPromotion reach? kind? $otype heading? subheading?',
  ),
  deletePromotion: takesBack('delPromotion', 'share', 'promotion:ownPromotion'),

  /** The page that a banner opens. `messages` are those with which the promotion was announced. */
  page: reads('getPromotionHd', 'anyone', 'promotion:promotion', {
    details: 'schRes: id heading text',
    contacts: 'subLst: id remark name phone mail',
    messages: 'subMrk: _ text time',
    pictures: 'maxList: _ name size# file',
  }),
  addDetail: adds('addPromotionHd', 'share', 'promotion:ownPromotion heading:words100 text:text1000', added),
  changeDetail: sets(
    'updPromotionHd',
    'share',
    'heading:words100 text:text1000 detail:promotionDetail changed? seen[]',
  ),
  deleteDetail: takesBack('delPromotionHd', 'share', 'detail:promotionDetail'),
  addContact: adds('addPromotionCtc', 'share', `promotion:ownPromotion ${contactParameters}`, added),
  changeContact: sets('updPromotionCtc', 'share', `${contactParameters} contact:promotionContact changed? seen[]`),
  deleteContact: takesBack('delPromotionCtc', 'share', 'contact:promotionContact'),
  announce: adds('addPromotionNotify', 'share', 'promotion:ownPromotion text:words500 heading? reach? kind? $otype'),
  addPictures: adds('addPromotionGal', 'share', 'promotion:ownPromotion files[]'),
  deletePicture: takesBack('delPromotionGal', 'share', 'file promotion:ownPromotion'),
});
