/** Taking courses over from the head branch, and tying the subjects of new classes to the courses that a branch has. */
import { does, reads, service, sets } from '../service.ts';

export const importService = service('dwrElearningService', {
  /** Classes of the head branch that study something there. */
  headClasses: reads('getCls', 'admin', '$hbid $otype', { classes: 'schRes: id name key=xd' }),
  /** `taken`: this branch has the subject already. */
  headSubjects: reads('getClsSub', 'admin', 'schoolClass:class $otype', {
    subjects: 'schRes: id name taken:yes? key=xd',
  }),
  takeSubjects: does('imprtSubAthr', 'admin', '$oid subjects:headSubject[] $eovid $otype'),
  syncAuthors: does('syncAuthors', 'admin', '$bid $eovid $otype'),

  /** Classes with subjects that none of the branch's courses teaches. */
  unlinkedClasses: reads('getPndLinkClass', 'admin', '$oid $otype', { classes: 'schRes: id name key=xd' }),
  unlinkedSubjects: reads('getLinkSub', 'admin', 'schoolClass:class $otype', {
    subjects: 'schRes: id name key=xd',
    courses: 'subLst: _ name key=xd',
  }),
  /** Each of the `subjects` is taught by the course at the same place of `courses`. */
  linkSubjects: sets(
    'updLink',
    'admin',
    'subjects:subject[] courses:learningSubject[] schoolClass:class $eovid $otype',
  ),

  /** `own`: the same class in this branch, which `takeContents` is told. */
  headContentClasses: reads('getIprtCls', 'admin', '$hbid $oid $otype', { classes: 'schRes: id name _ own key=xd' }),
  /** `taken`: its content was taken over before. */
  headContents: reads('getIprtSub', 'admin', 'schoolClass:class $oid $otype', {
    subjects: 'schRes: id name taken:yes? key=xd',
  }),
  takeContents: does('imprtDta', 'admin', 'subjects:headSubject[] $oid $bid $hbid own:class $eovid $otype'),
  syncContents: does('syncDta', 'admin', '$oid $bid $hbid $eovid $otype'),
});
