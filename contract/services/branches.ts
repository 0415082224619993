/** The branches of an institute. */
import { adds, as, type RowOf, reads, service, sets } from '../service.ts';

export const branchService = service('dwrCoachingOVService', {
  branches: reads('getBranchLst', 'branches', '$oid $otype', { branches: 'schRes: id name active:yes' }),
  addBranch: adds('addBranch', 'branches', '$oid name:words100 $eovid $otype', { id: as<number>('lastInsertId') }),
  renameBranch: sets('updBranch', 'branches', 'name:words100 branch:branch $otype'),
  /** Makes a branch active or inactive. */
  switchBranch: sets('updBranchStat', 'branches', 'branch:branch active:yes $otype'),
});
export type Branch = RowOf<typeof branchService, 'branches', 'branches'>;

/** The parameters of an address in a call. */
const addressParameters =
  'code:text200 mail:text200 phone:text200 address:text200 postcode:text200 city:text200 state:text200 country:text200';
/** The columns of a branch with its address in a reply. */
const branchColumns =
  'id=branchId name=bName code=branchCode mail=bEmail phone=telephone address=al1 postcode=postCode city state country';
/**
 * The addresses of branches. All staff can read the address of their own branch. People with the right `branches` can
 * read and change the addresses of all branches.
 */
export const addressService = service('dwrBranchService', {
  ownAddress: reads('getBranchDetails', 'staff', '', { branches: `bean: ${branchColumns}` }),
  address: reads('getOthBranchDetails', 'branches', 'branch:branch', { branches: `bean: ${branchColumns}` }),
  addresses: reads('getBranchList', 'branches', '', { branches: `beans: ${branchColumns}` }),
  addBranchWithAddress: adds('createBranch', 'branches', `name:words100 ${addressParameters}`, {
    id: as<number>('lastInsertId'),
  }),
  changeAddress: sets('updateBranch', 'branches', `branch:branch name:words100 ${addressParameters} changed?`),
});
export type BranchAddress = RowOf<typeof addressService, 'addresses', 'branches'>;

export const postcodeService = service('dwrEmployeeService', {
  /** Replies with empty texts when the postcode is unknown. */
  lookUp: reads('getPostcodeDetails', 'branches', 'postcode', {
    city: as<string>(),
    state: as<string>(),
    country: as<string>(),
  }),
});
