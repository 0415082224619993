/** The school's calendar: holidays "H", events "E" and working days "W". */
import { as, method, service } from '../service.ts';

/** `reach`: "B" the branch, "O" all of the institute; `audience`: "A" everybody, "T" staff, "S" students. */
const entry = 'name type starts ends reach audience';

export const calendarService = service('dwrCoachingOVService', {
  getCalList: method('mnMnu_35', 'year $bid $hbid $otype', {
    schRes: 'website id name type starts ends reach audience',
  }),
  addHol: method('mnMnu_35', `${entry} $session $bid $hbid $otype`, { lastInsertId: as<number>() }),
  /** `changed`: the fields that were changed, so that two who edit an entry lose nothing. */
  updateHol: method('mnMnu_35', `id:entry ${entry} $otype changed?`),
  deleteHol: method('mnMnu_35', 'id:entry $otype'),
  updateCalWstat: method('mnMnu_35', 'id:entry website $otype'),
  sendCalSMS: method(
    'mnMnu_35',
    'name starts ends audience type reach $session confirmed $bid $hbid $oid $otype $eovid',
  ),
});
