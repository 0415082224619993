/** Academic sessions, and the promotion of students from one to the next. */
import { adds, as, ensures, reads, service, sets } from '../service.ts';

/** The most days between the first and the last day of a session. */
export const longestSession = 366;
/** Sent in place of a session's id when a new session begins without classes. */
export const noCopy = 'NA';

export const sessionService = service('dwrCoachingOVService', {
  /** `active` tells whether a session is switched on, and `shown` who sees it. */
  sessions: reads('getSesLst', 'sessions', '$hbid $role $otype', {
    sessions: 'schRes: id name starts ends active:P/W shown:all-YY|staff-YN|students-NY|nobody-NN',
  }),
  /** `copiedId` is the id of the session whose classes, sections and subjects the new one takes over, or `noCopy`. */
  addSession: adds('addSession', 'sessions', 'name:words50 starts ends copiedId $hbid $otype', {
    id: as<number>('lastInsertId'),
  }),
  /** `changed` lists the changed fields, so that two people who edit a session don't undo each other's changes. */
  changeSession: sets('updateSession', 'sessions', 'session:session name:words50 starts ends $hbid $otype changed?'),
  /** `what` names the switched field. For `shown`, `changed` tells whose view was switched: "staff" or "students". */
  switchSession: sets(
    'updateSesStatus',
    'sessions',
    'session:session value:on-P|off-W|all-YY|staff-YN|students-NY|nobody-NN what:active-1|shown-2 $otype changed?',
  ),

  /**
   * The four lists have an entry for each section: where its students come from, and where they go in the session
   * `target`. With `charges` the students are charged what their new class costs.
   */
  promoteStudents: ensures(
    'promoteStudent',
    'promotion',
    'from:place[] fromClass[] to:place[] toClass[] target:session $bid $hbid $otype charges:yes $ovid',
  ),
});
