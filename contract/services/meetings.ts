/** Meetings with parents: the four areas that a session's pupils are rated by, and the cycles of a branch. */
import { adds, as, ensures, reads, service, takesBack } from '../service.ts';

export const areaCount = 4;
/** What calls send as the kind of a cycle: there is no other kind. */
export const cycleKind = 'B';

export const meetingService = service('dwrCoachingOVService', {
  /** Every area, and the chosen ones joined by ",". */
  areas: reads('getHeadsMaster', 'meetings', '$session $hbid $otype', {
    areas: 'schRes: id name',
    chosen: 'subLst: chosen',
  }),
  chooseAreas: ensures('setBHead', 'meetings', '$session ids[] $hbid $otype'),
  /** `open`: the one cycle that is rated in. `record` comes with the first switch. */
  cycles: reads('retrieveCycleList', 'meetings', '$session $bid $hbid $otype', {
    cycles: 'schRes: record? id name open:yes _ published:P/W',
  }),
  addCycle: adds('createCycle', 'meetings', 'name:words50 kind $session $bid $otype', {
    id: as<number>('lastInsertId'),
  }),
  renameCycle: ensures('updateCycle', 'meetings', 'name:words50 cycle:cycle $otype'),
  deleteCycle: takesBack('deleteCycle', 'meetings', 'cycle:cycle $otype'),
  /** `field`: which of the two switches it is. */
  switchCycle: ensures(
    'updateCycleStatus',
    'meetings',
    'value:open-Y|closed-N|published-P|withdrawn-W cycle:cycle kind record name $bid $hbid $otype field:open-E|published-A $eovid',
    { record: as<number>('lastInsertId') },
  ),
});
