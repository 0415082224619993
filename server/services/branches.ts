/** The branches of an institute. */

import { addressService, branchService } from '../../contract/services/branches.ts';
import {
  type Address,
  addressesOf,
  branchesOf,
  changeAddress,
  insertBranch,
  isTaken,
  renameBranch,
  switchBranch,
} from '../domain/branches.ts';
import { withChanges } from '../domain/changes.ts';
import { duplicate } from '../domain/names.ts';
import { addMissingGroups } from '../domain/places.ts';
import { placeOfPostcode } from '../domain/postcodes.ts';
import { serve } from '../remoting.ts';

serve(branchService, {
  branches: caller => ({ branches: branchesOf(caller) }),

  addBranch({ organisation }, { name }) {
    if (isTaken(organisation, name)) return duplicate;
    const id = insertBranch(organisation, name);
    addMissingGroups(organisation);
    return { id };
  },

  renameBranch({ organisation }, { name, id: branch }) {
    if (isTaken(organisation, name, branch.id)) return duplicate;
    renameBranch(branch, name);
    return {};
  },

  switchBranch(_, { id: branch, active }) {
    switchBranch(branch, active);
    return {};
  },
});

serve(addressService, {
  addresses: caller => ({ branches: addressesOf(caller) }),
  placeOfPostcode: async (_, { postcode }) => (await placeOfPostcode(postcode)) ?? { city: '', state: '', country: '' },
  changeAddress(caller, { id: branch, changed, ...entered }) {
    const stored = addressesOf(caller).find(({ id }) => Number(id) === branch.id) ?? entered;
    changeAddress(branch, withChanges<Address>(stored, entered, changed));
    return {};
  },
});
