/** Taking courses over from the head branch, and tying the subjects of new classes to the courses that a branch has. */
import { reads, service, writes } from '../service.ts';

export const importService = service('dwrElearningService', {
  /** Classes of the head branch. */
  headClasses: reads('getCls', 'admin', '$hbid $otype', { classes: 'schRes: id name key=xd' }),
  /** `taken`: "Y" when this branch has the subject already. */
  headSubjects: reads('getClsSub', 'admin', 'class:class $otype', { subjects: 'schRes: id name taken? key=xd' }),
  takeSubjects: writes('imprtSubAthr', 'admin', '$oid subjects:headSubject[] $eovid $otype'),
  syncAuthors: writes('syncAuthors', 'admin', '$bid $eovid $otype'),

  /** Classes with subjects that none of the branch's courses teaches, those subjects, and the courses. */
  unlinkedClasses: reads('getPndLinkClass', 'admin', '$oid $otype', { classes: 'schRes: id name key=xd' }),
  unlinkedSubjects: reads('getLinkSub', 'admin', 'class:class $otype', {
    subjects: 'schRes: id name key=xd',
    courses: 'subLst: _ name key=xd',
  }),
  linkSubjects: writes('updLink', 'admin', 'subjects:subject[] targets:learningSubject[] class:class $eovid $otype'),

  /** `own`: the same class in this branch. */
  headContentClasses: reads('getIprtCls', 'admin', '$hbid $oid $otype', { classes: 'schRes: id name _ own key=xd' }),
  /** `taken`: "Y" when its content was taken over before. */
  headContents: reads('getIprtSub', 'admin', 'class:class $oid $otype', { subjects: 'schRes: id name taken? key=xd' }),
  takeContents: writes('imprtDta', 'admin', 'subjects:headSubject[] $oid $bid $hbid own:class $eovid $otype'),
  syncContents: writes('syncDta', 'admin', '$oid $bid $hbid $eovid $otype'),
});
