/** The branches of an institute. */
import { as, method, service } from '../service.ts';

export const branchService = service('dwrCoachingOVService', {
  getBranchLst: method('mnMnu_19', '$oid $otype', { schRes: 'id name active' }),
  addBranch: method('mnMnu_19', '$oid name $eovid $otype', { lastInsertId: as<number>() }),
  updBranch: method('mnMnu_19', 'name id:branch $otype'),
  updBranchStat: method('mnMnu_19', 'id:branch active $otype'),
});

/** Where the branches are, for everybody who works in one of them. */
export const addressService = service('dwrBranchService', {
  getBranchList: method('staff', '', {
    beans:
      'id=branchId name=bName code=branchCode? mail=bEmail? phone=telephone? address=al1? postcode=postCode? city? state? country?',
  }),
  updateBranch: method('mnMnu_19', 'id:branch code mail phone address postcode city state country'),
});
