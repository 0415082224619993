/** The branches of the institute: add, rename, switch on and off. */
import { text } from '../../../../contract/rules.ts';
import { type Branch, branchService } from '../../../../contract/services/branches.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { texts } from '../../../kit/messages.ts';
import { createNames } from '../../../kit/names.ts';
import { askSure, go } from '../../../kit/screens.ts';

const server = serviceOf(branchService);

const branches = createNames<Branch>({
  rowKind: 'Branch',
  rule: text(1, 100),
  async add(name, writtenIn) {
    const saved = await ask(server.addBranch({ name }, writtenIn), { successText: texts.added });
    return saved && { id: String(saved.id), name, active: true };
  },
  rename: ({ id }, name) => ask(server.renameBranch({ name, branch: id }), { successText: texts.updated }),
  switches: [
    {
      label: ({ active }) => (active ? 'Active' : 'Inactive'),
      isOn: ({ active }) => active,
      async flip({ id, name, active }) {
        if (!(await askSure(`${active ? 'Deactivate' : 'Activate'}: ${name}`))) return undefined;
        const saved = await ask(server.switchBranch({ branch: id, active: !active }), { successText: texts.updated });
        return saved && { active: !active };
      },
    },
  ],
});

export async function showBranches() {
  const read = async () => (await ask(server.branches(), { coversPage: true }))?.branches;
  if (await branches.load(read)) go({ title: 'Branch', hidesMenu: true, view: branches.view });
}
