/** Meetings with parents: the four areas that a session's pupils are rated by, and the cycles of a branch. */
import { adds, as, reads, service, sets, takesBack } from '../service.ts';

export const areaCount = 4;

export const meetingService = service('dwrCoachingOVService', {
  /** Every area, and the chosen ones joined by ",". */
  areas: reads('getHeadsMaster', 'mnMnu_33_1', '$session $hbid $otype', {
    areas: 'schRes: id name',
    chosen: 'subLst: chosen',
  }),
  chooseAreas: sets('setBHead', 'mnMnu_33_1', '$session ids[] $hbid $otype'),
  /** `open`: the one cycle that is rated in. `record` comes with the first switch. */
  cycles: reads('retrieveCycleList', 'mnMnu_33_1', '$session $bid $hbid $otype', {
    cycles: 'schRes: record? id name open:yes _ published:P/W',
  }),
  addCycle: adds('createCycle', 'mnMnu_33_1', 'name:words50 kind $session $bid $otype', {
    id: as<number>('lastInsertId'),
  }),
  renameCycle: sets('updateCycle', 'mnMnu_33_1', 'name:words50 id:cycle $otype'),
  deleteCycle: takesBack('deleteCycle', 'mnMnu_33_1', 'id:cycle $otype'),
  /** `what` names the field. */
  switchCycle: sets(
    'updateCycleStatus',
    'mnMnu_33_1',
    'value:open-Y|closed-N|published-P|withdrawn-W id:cycle kind record name $bid $hbid $otype what:open-E|published-A $eovid',
    {
      record: as<number>('lastInsertId'),
    },
  ),
});
