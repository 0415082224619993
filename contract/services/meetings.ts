/** Meetings with parents. For them teachers rate the pupils in four areas; one round of ratings is called a cycle. */
import { adds, as, ensures, reads, service, takesBack } from '../service.ts';

export const areaCount = 4;
/** The only kind of cycle. Calls have to send it as `kind`. */
export const cycleKind = 'B';

/** The new state of a cycle's switch. Each of the two switches has a word of its own for on and off. */
const switchValue = 'value:open-Y|closed-N|published-P|withdrawn-W';

export const meetingService = service('dwrCoachingOVService', {
  /** `chosen` has one row with the ids of the chosen areas, "1,4,5,7". It has none without an academic session. */
  areas: reads('getHeadsMaster', 'meetings', '$session $hbid $otype', {
    areas: 'schRes: id name',
    chosen: 'subLst: chosen',
  }),
  chooseAreas: ensures('setBHead', 'meetings', '$session ids[] $hbid $otype'),
  /**
   * Teachers can rate in the one cycle that is `open`. `record` is the cycle's `id` again, but null until one of its
   * switches was used.
   */
  cycles: reads('retrieveCycleList', 'meetings', '$session $bid $hbid $otype', {
    cycles: 'schRes: record? id name open:yes _ published:P/W',
  }),
  addCycle: adds('createCycle', 'meetings', 'name:words50 kind $session $bid $otype', {
    id: as<number>('lastInsertId'),
  }),
  renameCycle: ensures('updateCycle', 'meetings', 'name:words50 cycle:cycle $otype'),
  deleteCycle: takesBack('deleteCycle', 'meetings', 'cycle:cycle $otype'),
  /** Turns one of a cycle's two switches on or off. `field` says which one. */
  switchCycle: ensures(
    'updateCycleStatus',
    'meetings',
    `${switchValue} cycle:cycle kind record name $bid $hbid $otype field:open-E|published-A $eovid`,
    { record: as<number>('lastInsertId') },
  ),
});
