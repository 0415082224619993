/** Meetings with parents: the four areas that a session's pupils are rated by, and the cycles of a branch. */
import { as, method, service } from '../service.ts';

export const areaCount = 4;

export const meetingService = service('dwrCoachingOVService', {
  /** Every area, and the chosen ones joined by ",". */
  getHeadsMaster: method('mnMnu_33_1', '$session $hbid $otype', { schRes: 'id name', subLst: 'chosen' }),
  setBHead: method('mnMnu_33_1', '$session ids[] $hbid $otype'),
  /** `open`: "Y" for the one cycle that is rated in; `status`: "P" published. `record` comes with the first switch. */
  retrieveCycleList: method('mnMnu_33_1', '$session $bid $hbid $otype', { schRes: 'record? id name open _ status' }),
  createCycle: method('mnMnu_33_1', 'name kind $session $bid $otype', { lastInsertId: as<number>() }),
  updateCycle: method('mnMnu_33_1', 'name id:cycle $otype'),
  deleteCycle: method('mnMnu_33_1', 'id:cycle $otype'),
  /** `what`: "E" switches `open`, "A" the status. */
  updateCycleStatus: method('mnMnu_33_1', 'value id:cycle kind record name $bid $hbid $otype what $eovid', {
    lastInsertId: as<number>(),
  }),
});
