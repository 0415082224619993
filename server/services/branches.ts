/** The branches of an institute. */
import { addressService, branchService, postcodeService } from '../../contract/services/branches.ts';
import type { Caller } from '../domain/accounts.ts';
import {
  type Address,
  addAdministrators,
  addressesOf,
  addressOf,
  branchesOf,
  changeAddress,
  insertBranch,
  isBranchNameTaken,
  renameBranch,
  setBranchActive,
  startWithoutSms,
} from '../domain/branches.ts';
import { withChanges } from '../domain/changes.ts';
import { tellMoved } from '../domain/moves.ts';
import { duplicate } from '../domain/names.ts';
import { addMissingGroups } from '../domain/places.ts';
import { townOfPostcode } from '../domain/postcodes.ts';
import { isRefusal } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

/** Adds a branch with its administrators and chat groups, unless the institute has one of this name. */
function addBranch(caller: Caller, name: string) {
  const { organisation } = caller;
  if (isBranchNameTaken(organisation, name)) return duplicate;
  const id = insertBranch(organisation, name);
  startWithoutSms({ id });
  const administrators = addAdministrators(caller, { id });
  addMissingGroups(organisation);
  // The phones of the administrators have to learn of the new branch.
  tellMoved(caller, administrators);
  return { id };
}
/** Renames a branch, unless the institute has another one of this name. */
function rename(organisation: number, name: string, branch: { id: number }) {
  if (isBranchNameTaken(organisation, name, branch.id)) return duplicate;
  renameBranch(branch, name);
  return {};
}

serve(branchService, {
  branches: caller => ({ branches: branchesOf(caller) }),

  addBranch: (caller, { name }) => addBranch(caller, name),

  renameBranch: ({ organisation }, { name, branch }) => rename(organisation, name, branch),

  switchBranch(_, { branch, active }) {
    setBranchActive(branch, active);
    return {};
  },
});

serve(addressService, {
  ownAddress: caller => ({ branches: addressesOf(caller, caller.branch) }),
  address: (caller, { branch }) => ({ branches: addressesOf(caller, branch.id) }),
  addresses: caller => ({ branches: addressesOf(caller) }),
  addBranchWithAddress(caller, { name, ...entered }) {
    const added = addBranch(caller, name);
    if ('id' in added) changeAddress(added, entered);
    return added;
  },
  changeAddress(caller, { branch, changed, ...entered }) {
    const stored = addressOf(branch);
    const { name, ...address } = withChanges<Address & { name: string }>(stored, entered, changed);
    if (name !== stored.name) {
      const reply = rename(caller.organisation, name, branch);
      if (isRefusal(reply)) return reply;
    }
    changeAddress(branch, address);
    return {};
  },
});
serve(postcodeService, {
  lookUp: async (_, { postcode }) => (await townOfPostcode(postcode)) ?? { city: '', state: '', country: '' },
});
