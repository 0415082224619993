/** Notices to the people of a branch. */
import { adds, as, reads, service, sets } from '../service.ts';

/** "A" all, "E" staff, "S" students. */
export type Audience = 'A' | 'E' | 'S';
export const noticeService = service('dwrCoachingOVService', {
  addNotice: adds('addNotice', 'mnMnu_17', 'title text audience $bid $eovid $bid ids[] names[] files website $otype'),
  count: reads('getNoticeCount', 'mnMnu_21', '$bid $otype', { count: as<number>('result') }),
  notices: reads('getNoticeList', 'mnMnu_21', '$bid direction anchor $otype', {
    rows: 'schRes: id text author date website files?',
  }),
  showOnWebsite: sets('updNotWstat', 'mnMnu_21', 'website id:notice $otype'),
});
