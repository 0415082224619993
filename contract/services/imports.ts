/**
 * How a branch copies learning subjects from the head branch, and says which of them teaches which subject of a class's
 * timetable. There are two ways to copy, each with its own screen and methods: subjects without their content, and
 * subjects with it.
 */
import { ensures, reads, service, sets } from '../service.ts';

export const importService = service('dwrElearningService', {
  /* Copying subjects without their content */

  /** The classes for which the head branch has learning subjects. */
  headClasses: reads('getCls', 'admin', '$hbid $otype', { classes: 'schRes: id name key=xd' }),
  /** The head branch's learning subjects for a class. `taken`: the class has this branch's copy of the subject. */
  headSubjects: reads('getClsSub', 'admin', 'schoolClass:class $otype', {
    subjects: 'schRes: id name taken:yes? key=xd',
  }),
  takeSubjects: ensures('imprtSubAthr', 'admin', '$oid subjects:headSubject[] $eovid $otype schoolClass:class?'),
  /** The head branch's authors of a copied subject become authors of the copy too, if they also work in this branch. */
  syncAuthors: ensures('syncAuthors', 'admin', '$bid $eovid $otype'),

  /* Linking learning subjects with those of the timetable */

  /** The classes with a subject in their timetable that none of the branch's learning subjects teaches. */
  unlinkedClasses: reads('getPndLinkClass', 'admin', '$oid $otype', { classes: 'schRes: id name key=xd' }),
  /** A class's subjects that no learning subject teaches, and the branch's learning subjects to choose from. */
  unlinkedSubjects: reads('getLinkSub', 'admin', 'schoolClass:class $otype', {
    subjects: 'schRes: id name key=xd',
    learningSubjects: 'subLst: _ name key=xd',
  }),
  /** The first of `subjects` is taught by the first of `learningSubjects`, the second by the second, and so on. */
  linkSubjects: sets(
    'updLink',
    'admin',
    'subjects:subject[] learningSubjects:learningSubject[] schoolClass:class $eovid $otype',
  ),

  /* Copying subjects with their content */

  /** The same classes as `headClasses`. `ownClass` is the class's key in this branch, which `takeContents` needs. */
  headContentClasses: reads('getIprtCls', 'admin', '$hbid $oid $otype', {
    classes: 'schRes: id name _ ownClass key=xd',
  }),
  /** `taken`: this branch has copied the subject's content before. */
  headContents: reads('getIprtSub', 'admin', 'schoolClass:class $oid $otype', {
    subjects: 'schRes: id name taken:yes? key=xd',
  }),
  /** Also copies the chapters, topics and material of the subjects. */
  takeContents: ensures('imprtDta', 'admin', 'subjects:headSubject[] $oid $bid $hbid ownClass:class $eovid $otype'),
  /** Updates the content that this branch has copied before. */
  syncContents: ensures('syncDta', 'admin', '$oid $bid $hbid $eovid $otype'),
});
