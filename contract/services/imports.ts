/** Taking courses over from the head branch, and tying the subjects of new classes to the courses that a branch has. */
import { method, service } from '../service.ts';

export const importService = service('dwrElearningService', {
  /** Classes of the head branch. */
  getCls: method('admin', '$hbid $otype', { schRes: 'id name key=xd' }),
  /** `taken`: "Y" when this branch has the subject already. */
  getClsSub: method('admin', 'class:class $otype', { schRes: 'id name taken? key=xd' }),
  imprtSubAthr: method('admin', '$oid subjects:headSubject[] $eovid $otype'),
  syncAuthors: method('admin', '$bid $eovid $otype'),

  /** Classes with subjects that none of the branch's courses teaches, those subjects, and the courses. */
  getPndLinkClass: method('admin', '$oid $otype', { schRes: 'id name key=xd' }),
  getLinkSub: method('admin', 'class:class $otype', { schRes: 'id name key=xd', subLst: '_ name key=xd' }),
  updLink: method('admin', 'subjects:subject[] targets:learningSubject[] class:class $eovid $otype'),

  /** `own`: the same class in this branch. */
  getIprtCls: method('admin', '$hbid $oid $otype', { schRes: 'id name _ own key=xd' }),
  /** `taken`: "Y" when its content was taken over before. */
  getIprtSub: method('admin', 'class:class $oid $otype', { schRes: 'id name taken? key=xd' }),
  imprtDta: method('admin', 'subjects:headSubject[] $oid $bid $hbid own:class $eovid $otype'),
  syncDta: method('admin', '$oid $bid $hbid $eovid $otype'),
});
