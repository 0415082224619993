/** The branches of an institute. */
import { adds, as, type RowOf, reads, service, sets } from '../service.ts';

export const branchService = service('dwrCoachingOVService', {
  branches: reads('getBranchLst', 'branches', '$oid $otype', { branches: 'schRes: id name active:yes' }),
  addBranch: adds('addBranch', 'branches', '$oid name:words100 $eovid $otype', { id: as<number>('lastInsertId') }),
  renameBranch: sets('updBranch', 'branches', 'name:words100 branch:branch $otype'),
  switchBranch: sets('updBranchStat', 'branches', 'branch:branch active:yes $otype'),
});
export type Branch = RowOf<typeof branchService, 'branches', 'branches'>;

const address =
  'code:text200 mail:text200 phone:text200 address:text200 postcode:text200 city:text200 state:text200 country:text200';
const branch =
  'id=branchId name=bName code=branchCode mail=bEmail phone=telephone address=al1 postcode=postCode city state country';
/** Where the branches are. Whoever works in one of them reads that, whoever looks after them writes all. */
export const addressService = service('dwrBranchService', {
  ownAddress: reads('getBranchDetails', 'staff', '', { branches: `bean: ${branch}` }),
  address: reads('getOthBranchDetails', 'branches', 'branch:branch', { branches: `bean: ${branch}` }),
  addresses: reads('getBranchList', 'branches', '', { branches: `beans: ${branch}` }),
  addAddress: adds('createBranch', 'branches', `name:words100 ${address}`, { id: as<number>('lastInsertId') }),
  changeAddress: sets('updateBranch', 'branches', `branch:branch name:words100 ${address} changed?`),
});
export type BranchAddress = RowOf<typeof addressService, 'addresses', 'branches'>;

export const postcodeService = service('dwrEmployeeService', {
  /** Answers empty texts for a postcode that nobody knows. */
  place: reads('getPostcodeDetails', 'branches', 'postcode', {
    city: as<string>(),
    state: as<string>(),
    country: as<string>(),
  }),
});
