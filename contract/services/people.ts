/**
 * The people of a branch: students by class and section, staff, their details and rights. A place is a section, or a
 * class that has none; in a coaching institute a batch of a course. Numbers go to the server as the main one and, after
 * a ",", the other one.
 */
import { as, method, service } from '../service.ts';

/** `changed` names the fields that were changed; two who save the same record then lose nothing. */
const details =
  'first last phones mail $bid $otype id:member role from:place? to:place? mother father address changed?';
const newcomer = 'admissionId first last gender phones $session classId place:place birth fee';

export const peopleService = service('dwrCoachingOVService', {
  /** `promoted`: "Y" when all students of a place have gone on to a later session. */
  getStuLstBtch: method(['mnMnu_2', 'mnMnu_10', 'mnMnu_15', 'mnMnu_16', 'mnMnu_34'], 'list $bid $otype $session', {
    schRes: 'className name id students classId promoted?',
  }),
  /** `ended`: "1" for students who are no longer there. */
  getStuList: method('mnMnu_2', 'place:place $bid $otype', {
    schRes: 'id name phone mail? ended? photo? mother? father? address? other?',
  }),
  updDetails: method(['mnMnu_2', 'mnMnu_3'], details),
  terminateStudent: method('mnMnu_2', 'id:student[] reason $eovid $bid $otype'),
  revertTer: method('mnMnu_2', 'place? id:student $eovid $bid $otype'),

  /** The next free admission id of a year. */
  getAdmId: method('mnMnu_10', 'year $bid $otype', { res: as<string | null>() }),
  /** `fee`: "Y" charges the admission fee. Answers the opaque id of the new student. */
  setStudentDetailsS: method('mnMnu_10', `${newcomer} $bid $hbid $otype $eovid day mother father address mail`, {
    xl: as<string>(),
  }),
});
