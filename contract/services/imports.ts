/** Taking courses over from the head branch, and tying the subjects of new classes to the courses that a branch has. */
import { does, reads, service, sets } from '../service.ts';

export const importService = service('dwrElearningService', {
  /** Classes of the head branch. */
  headClasses: reads('getCls', 'admin', '$hbid $otype', { classes: 'schRes: id name key=xd' }),
  /** `taken`: when this branch has the subject already. */
  headSubjects: reads('getClsSub', 'admin', 'class:class $otype', { subjects: 'schRes: id name taken:yes? key=xd' }),
  takeSubjects: does('imprtSubAthr', 'admin', '$oid subjects:headSubject[] $eovid $otype'),
  syncAuthors: does('syncAuthors', 'admin', '$bid $eovid $otype'),

  /** Classes with subjects that none of the branch's courses teaches, those subjects, and the courses. */
  unlinkedClasses: reads('getPndLinkClass', 'admin', '$oid $otype', { classes: 'schRes: id name key=xd' }),
  unlinkedSubjects: reads('getLinkSub', 'admin', 'class:class $otype', {
    subjects: 'schRes: id name key=xd',
    courses: 'subLst: _ name key=xd',
  }),
  linkSubjects: sets('updLink', 'admin', 'subjects:subject[] targets:learningSubject[] class:class $eovid $otype'),

  /** `own`: the same class in this branch. */
  headContentClasses: reads('getIprtCls', 'admin', '$hbid $oid $otype', { classes: 'schRes: id name _ own key=xd' }),
  /** `taken`: when its content was taken over before. */
  headContents: reads('getIprtSub', 'admin', 'class:class $oid $otype', {
    subjects: 'schRes: id name taken:yes? key=xd',
  }),
  takeContents: does('imprtDta', 'admin', 'subjects:headSubject[] $oid $bid $hbid own:class $eovid $otype'),
  syncContents: does('syncDta', 'admin', '$oid $bid $hbid $eovid $otype'),
});
