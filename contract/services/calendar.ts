/** The school's calendar: holidays "H", events "E" and working days "W". */
import { adds, as, reads, service, sets, takesBack } from '../service.ts';

/** `reach`: "B" the branch, "O" all of the institute; `audience`: "A" everybody, "T" staff, "S" students. */
const entry = 'name:words50 type:H|E|W starts:day ends:day reach:B|O audience:A|T|S';

export const calendarService = service('dwrCoachingOVService', {
  entries: reads('getCalList', 'calendar', 'year $bid $hbid $otype', {
    entries: 'schRes: website:yes id name type starts ends reach audience',
  }),
  addEntry: adds('addHol', 'calendar', `${entry} $session $bid $hbid $otype`, { id: as<number>('lastInsertId') }),
  /** `changed`: the fields that were changed, so that two who edit an entry lose nothing. */
  changeEntry: sets('updateHol', 'calendar', `id:entry ${entry} $otype changed?`),
  deleteEntry: takesBack('deleteHol', 'calendar', 'id:entry $otype'),
  showEntryOnWebsite: sets('updateCalWstat', 'calendar', 'id:entry website:yes $otype'),
  announceEntry: adds(
    'sendCalSMS',
    'calendar',
    'name:words50 starts:day ends:day audience:A|T|S type:H|E|W reach:B|O $session confirmed:yes $bid $hbid $oid $otype $eovid',
  ),
});
