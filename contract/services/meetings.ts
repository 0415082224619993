/**
 * Meetings with parents. For each meeting, teachers rate the pupils in four areas. Such a round of ratings is a cycle.
 * A cycle has two switches: teachers can rate while it is open, and students can read the ratings once it is published.
 */
import { adds, as, ensures, reads, service, takesBack } from '../service.ts';

export const areaCount = 4;
/** The only kind of cycle. Calls have to send it as `kind`. */
export const cycleKind = 'B';

/** What a switch is set to: the first two words are for the switch `open`, the others for `published`. */
const switchValue = 'value:open-Y|closed-N|published-P|withdrawn-W';

export const meetingService = service('dwrCoachingOVService', {
  /** `chosen` has one row with the ids of the chosen areas, "1,4,5,7", or no row when there is no academic session. */
  areas: reads('getHeadsMaster', 'meetings', '$session $hbid $otype', {
    areas: 'schRes: id name',
    chosen: 'subLst: chosen',
  }),
  chooseAreas: ensures('setBHead', 'meetings', '$session ids[] $hbid $otype'),
  /**
   * Only one cycle can be `open` at a time. Students can read the ratings of a `published` cycle. `record` is the cycle's
   * `id` again, but null until one of the cycle's switches was used.
   */
  cycles: reads('retrieveCycleList', 'meetings', '$session $bid $hbid $otype', {
    cycles: 'schRes: record? id name open:yes _ published:P/W',
  }),
  addCycle: adds('createCycle', 'meetings', 'name:words50 kind $session $bid $otype', {
    id: as<number>('lastInsertId'),
  }),
  renameCycle: ensures('updateCycle', 'meetings', 'name:words50 cycle:cycle $otype'),
  deleteCycle: takesBack('deleteCycle', 'meetings', 'cycle:cycle $otype'),
  /** Turns the switch `field` of a cycle on or off. The server ignores `record` and `name`. */
  switchCycle: ensures(
    'updateCycleStatus',
    'meetings',
    `${switchValue} cycle:cycle kind record name $bid $hbid $otype field:open-E|published-A $eovid`,
    { record: as<number>('lastInsertId') },
  ),
});
