/** The branches of an institute. */
import { branchService } from '../../contract/services/branches.ts';
import { invalid, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

const duplicate = { errorCode: 6001 };
const isName = (name: string) => name.length > 0 && name.length <= 100;
const isTaken = (organisation: number, name: string, but = 0) =>
  Boolean(store.one('select 1 from branch where organisation = ? and name = ? and id <> ?', organisation, name, but));

serve(branchService, {
  getBranchLst: ({ organisation }) => ({
    schRes: store.all<{ id: string; name: string; active: string }>(
      `select id, name, case active when 1 then 'Y' else 'N' end active from branch where organisation = ? order by id`,
      organisation,
    ),
  }),

  addBranch({ organisation }, { name: typed }) {
    const name = typed.trim();
    if (!isName(name)) return invalid;
    if (isTaken(organisation, name)) return duplicate;
    return { lastInsertId: store.insert('insert into branch(organisation, name) values (?, ?)', organisation, name) };
  },

  updBranch({ organisation }, { name: typed, id: branch }) {
    const name = typed.trim();
    if (!isName(name)) return invalid;
    if (isTaken(organisation, name, branch.id)) return duplicate;
    store.run('update branch set name = ? where id = ?', name, branch.id);
    return {};
  },

  updBranchStat(_, { id: branch, active }) {
    store.run('update branch set active = ? where id = ?', active === 'N' ? 0 : 1, branch.id);
    return {};
  },
});
