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
  what: 'Branch',
  rule: text(1, 100),
  async add(name, line) {
    const saved = await ask(server.addBranch({ name }, line), { done: texts.added });
    return saved && { id: String(saved.id), name, active: 'Y' };
  },
  rename: ({ id }, name) => ask(server.renameBranch({ name, id }), { done: texts.updated }),
  switches: [
    {
      label: ({ active }) => (active === 'N' ? 'Inactive' : 'Active'),
      on: ({ active }) => active !== 'N',
      async flip({ id, name, active }) {
        if (!(await askSure(`${active === 'N' ? 'Activate' : 'Deactivate'}: ${name}`))) return undefined;
        const next = active === 'N' ? 'Y' : 'N';
        return (
          (await ask(server.switchBranch({ id, active: next }), { done: texts.updated })) && {
            active: next,
          }
        );
      },
    },
  ],
});

export async function showBranches() {
  const read = async () => (await ask(server.branches(), { cover: true }))?.branches;
  if (await branches.load(read)) go({ title: 'Branch', full: true, view: branches.view });
}
