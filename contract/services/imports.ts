/**
 * How a branch copies courses from the head branch, and says which course teaches which subject of a class's timetable.
 * A course is a subject of the learning page.
 */
import { ensures, reads, service, sets } from '../service.ts';

export const importService = service('dwrElearningService', {
  /** The classes for which the head branch has courses. */
  headClasses: reads('getCls', 'admin', '$hbid $otype', { classes: 'schRes: id name key=xd' }),
  /** The head branch's courses for a class. `taken`: this branch has copied the course before. */
  headSubjects: reads('getClsSub', 'admin', 'schoolClass:class $otype', {
    subjects: 'schRes: id name taken:yes? key=xd',
  }),
  /** Copies courses without their content. */
  takeSubjects: ensures('imprtSubAthr', 'admin', '$oid subjects:headSubject[] $eovid $otype'),
  /** The head branch's authors of a copied course become authors of the copy too, if they also work in this branch. */
  syncAuthors: ensures('syncAuthors', 'admin', '$bid $eovid $otype'),

  /** The classes that have a subject which none of the branch's courses teaches. */
  unlinkedClasses: reads('getPndLinkClass', 'admin', '$oid $otype', { classes: 'schRes: id name key=xd' }),
  /** The subjects of a class that no course teaches, and the branch's courses, to choose one for each subject. */
  unlinkedSubjects: reads('getLinkSub', 'admin', 'schoolClass:class $otype', {
    subjects: 'schRes: id name key=xd',
    courses: 'subLst: _ name key=xd',
  }),
  /** The first of `subjects` is taught by the first of `courses`, the second by the second, and so on. */
  linkSubjects: sets(
    'updLink',
    'admin',
    'subjects:subject[] courses:learningSubject[] schoolClass:class $eovid $otype',
  ),

  /** The same classes as `headClasses`. `ownClass` is the class's key in this branch, which `takeContents` needs. */
  headContentClasses: reads('getIprtCls', 'admin', '$hbid $oid $otype', {
    classes: 'schRes: id name _ ownClass key=xd',
  }),
  /** `taken`: this branch has copied the course's content before. */
  headContents: reads('getIprtSub', 'admin', 'schoolClass:class $oid $otype', {
    subjects: 'schRes: id name taken:yes? key=xd',
  }),
  /** Copies courses with their chapters, topics and material. */
  takeContents: ensures('imprtDta', 'admin', 'subjects:headSubject[] $oid $bid $hbid ownClass:class $eovid $otype'),
  /** Updates the content that this branch has copied before. */
  syncContents: ensures('syncDta', 'admin', '$oid $bid $hbid $eovid $otype'),
});
