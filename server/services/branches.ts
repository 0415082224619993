/** The branches of an institute. */
import { holds } from '../../contract/rights.ts';
import { addressService, type BranchAddress, branchService } from '../../contract/services/branches.ts';
import { addMissingGroups, insertBranch } from '../domain/places.ts';
import { invalid, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

const duplicate = { errorCode: 6001 };
const isName = (name: string) => name.length > 0 && name.length <= 100;
const isTaken = (organisation: number, name: string, but = 0) =>
  Boolean(store.one('select 1 from branch where organisation = ? and name = ? and id <> ?', organisation, name, but));

serve(branchService, {
  branches: ({ organisation }) => ({
    branches: store.all<{ id: string; name: string; active: string }>(
      `select id, name, case active when 1 then 'Y' else 'N' end active from branch where organisation = ? order by id`,
      organisation,
    ),
  }),

  addBranch({ organisation }, { name: typed }) {
    const name = typed.trim();
    if (!isName(name)) return invalid;
    if (isTaken(organisation, name)) return duplicate;
    const id = insertBranch(organisation, name);
    addMissingGroups(organisation);
    return { id: id };
  },

  renameBranch({ organisation }, { name: typed, id: branch }) {
    const name = typed.trim();
    if (!isName(name)) return invalid;
    if (isTaken(organisation, name, branch.id)) return duplicate;
    store.run('update branch set name = ? where id = ?', name, branch.id);
    return {};
  },

  switchBranch(_, { id: branch, active }) {
    store.run('update branch set active = ? where id = ?', active === 'N' ? 0 : 1, branch.id);
    return {};
  },
});

const maxText = 200;
serve(addressService, {
  addresses: ({ organisation, branch, role, access }) => ({
    branches: store.all<BranchAddress>(
      `select b.id, b.name, d.code, d.mail, d.phone, d.address, d.postcode, d.city, d.state, d.country
       from branch b left join branch_details d on d.branch = b.id where b.organisation = ? and b.active = 1 and (b.id = ? or ? = 1) order by b.id`,
      ...[organisation, branch, Number(holds({ role, access }, 'mnMnu_19'))],
    ),
  }),
  changeAddress(_, { id: branch, code, mail, phone, address, postcode, city, state, country }) {
    const details = [code, mail, phone, address, postcode, city, state, country];
    if (details.some(text => text.length > maxText)) return invalid;
    store.run(
      `insert into branch_details(branch, code, mail, phone, address, postcode, city, state, country)
       values (?, ?, ?, ?, ?, ?, ?, ?, ?)
       on conflict(branch) do update set code = excluded.code, mail = excluded.mail, phone = excluded.phone,
         address = excluded.address, postcode = excluded.postcode, city = excluded.city, state = excluded.state,
         country = excluded.country`,
      ...[branch.id, ...details],
    );
    return {};
  },
});
