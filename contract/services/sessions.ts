/** Academic sessions, and the way of the students from one to the next. */
import { adds, as, ensures, reads, service, sets } from '../service.ts';

/** In days. */
export const longestSession = 366;
/** In the place of the session whose classes a new one begins with. */
export const noCopy = 'NA';

export const sessionService = service('dwrCoachingOVService', {
  /** `active`: the institute works in it; `shown`: who sees it. */
  sessions: reads('getSesLst', 'sessions', '$hbid $role $otype', {
    sessions: 'schRes: id name starts ends active:P/W shown:all-YY|staff-YN|students-NY|nobody-NN',
  }),
  /** `copy`: the session whose classes, sections and subjects it begins with, or `noCopy`. */
  addSession: adds('addSession', 'sessions', 'name:words50 starts ends copy $hbid $otype', {
    id: as<number>('lastInsertId'),
  }),
  /** `changed`: the fields that were changed, so that two who edit a session lose nothing. */
  changeSession: sets('updateSession', 'sessions', 'session:session name:words50 starts ends $hbid $otype changed?'),
  /** `what` names the field; of `shown`, `changed` says who was switched: "staff" or "students". */
  switchSession: sets(
    'updateSesStatus',
    'sessions',
    'session:session value:open-P|closed-W|all-YY|staff-YN|students-NY|nobody-NN what:active-1|shown-2 $otype changed?',
  ),

  /** Four lists in step: where students come from and go to. `charges`: also charges what their new class costs. */
  promoteStudents: ensures(
    'promoteStudent',
    'promotion',
    'from:place[] fromClass[] to:place[] toClass[] target:session $bid $hbid $otype charges:yes $ovid',
  ),
});
