/** The branches of an institute. */
import { as, method, service } from '../service.ts';

export const branchService = service('dwrCoachingOVService', {
  getBranchLst: method('mnMnu_19', '$oid $otype', { schRes: 'id name active' }),
  addBranch: method('mnMnu_19', '$oid name $eovid $otype', { lastInsertId: as<number>() }),
  updBranch: method('mnMnu_19', 'name id:branch $otype'),
  updBranchStat: method('mnMnu_19', 'id:branch active $otype'),
});
