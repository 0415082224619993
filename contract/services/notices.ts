/** Notices to the people of a branch. */
import { pageParams } from '../pages.ts';
import { adds, as, reads, service, sets } from '../service.ts';

export const noticeService = service('dwrCoachingOVService', {
  /**
   * The server ignores `title`. It also ignores the `ids` and `names` of the files, which are in `files` too. The branch
   * travels twice.
   */
  addNotice: adds(
    'addNotice',
    'addNotice',
    'title text audience:everybody-A|staff-E|students-S $bid $eovid $bid ids[] names[] files website:yes $otype',
  ),
  count: reads('getNoticeCount', 'notices', '$bid $otype', { count: as<number>('result') }),
  notices: reads('getNoticeList', 'notices', `$bid ${pageParams} $otype`, {
    rows: 'schRes: id text author date website:yes files?',
  }),
  showOnWebsite: sets('updNotWstat', 'notices', 'website:yes notice:notice $otype'),
});
