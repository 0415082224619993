/** The calendar of an institute: holidays, events, and working days, such as a Sunday on which people work. */
import { adds, as, reads, service, sets, takesBack } from '../service.ts';

const type = 'type:holiday-H|event-E|workingDay-W';
const reach = 'reach:branch-B|institute-O';
const audience = 'audience:everybody-A|staff-T|students-S';
const details = `name:words50 ${type} starts:day ends:day ${reach} ${audience}` as const;

export const calendarService = service('dwrCoachingOVService', {
  entries: reads('getCalList', 'calendar', 'year $bid $hbid $otype', {
    entries: `schRes: website:yes id name ${type} starts ends ${reach} ${audience}`,
  }),
  addEntry: adds('addHol', 'calendar', `${details} $session $bid $hbid $otype`, { id: as<number>('lastInsertId') }),
  /** Only the fields named in `changed` are saved. So two people who edit an entry at once both keep their changes. */
  changeEntry: sets('updateHol', 'calendar', `entry:entry ${details} $otype changed?`),
  deleteEntry: takesBack('deleteHol', 'calendar', 'entry:entry $otype'),
  showEntryOnWebsite: sets('updateCalWstat', 'calendar', 'entry:entry shown:yes $otype'),
  /** Sends an SMS about an entry. `confirmed` is always true: the app asks before it calls. */
  announceEntry: adds(
    'sendCalSMS',
    'calendar',
    `name:words50 starts:day ends:day ${audience} ${type} ${reach} $session confirmed:yes $bid $hbid $oid $otype $eovid`,
  ),
});
