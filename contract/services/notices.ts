/** Notices to the people of a branch. */
import { as, method, service } from '../service.ts';

/** "A" all, "E" staff, "S" students. */
export type Audience = 'A' | 'E' | 'S';
export const noticeService = service('dwrCoachingOVService', {
  addNotice: method('mnMnu_17', 'title text audience $bid $eovid $bid ids[] names[] files website $otype'),
  getNoticeCount: method('mnMnu_21', '$bid $otype', { result: as<number>() }),
  getNoticeList: method('mnMnu_21', '$bid direction anchor $otype', { schRes: 'id text author date website files?' }),
  updNotWstat: method('mnMnu_21', 'website id:notice $otype'),
});
