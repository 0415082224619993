/** The sections that list records. */
import { store } from '../../kit/draw.ts';
import { picturePlace } from './pictures.ts';
import { recordSection } from './record-section.ts';
import { server } from './server.ts';

export const { show: showBranches } = recordSection('branch', {
  title: 'Branches',
  one: 'Branch',
  read: async () => (await server.selBranch()).vdoList,
  add: server.addBranch,
  change: ({ id }, values) => server.updBranch({ ...values, id }),
  remove: ({ id }) => server.delBranch({ id }),
  describe: ({ name, line1 }) => ({ title: name, note: line1 }),
});

const offer = store({ files: null as string | null });
export const { show: showFranchise } = recordSection('detail', {
  title: 'Franchise',
  one: 'Detail',
  async read() {
    const { vdoList, xl } = await server.selFran();
    offer.files = xl;
    return vdoList;
  },
  add: server.addFran,
  change: ({ id }, values) => server.updFran({ ...values, id }),
  remove: ({ id }) => server.delFran({ id }),
  describe: ({ heading, content }) => ({ title: heading, note: content ?? '' }),
  above: () =>
    picturePlace({
      label: 'Picture',
      files: offer.files,
      put: picture => server.setFranImg({ picture }),
      changed: files => {
        offer.files = files;
      },
    }),
});

/** The first programmes of every school have texts of their own to begin with. */
const begun = ['programme1', 'programme2', 'programme3'] as const;
export const { show: showProgrammes, records: programmes } = recordSection('programme', {
  title: 'Our Programs',
  one: 'Program',
  read: async () => (await server.getProg()).prog,
  make: server.addProg,
  change: ({ number }, values) => server.setProg({ ...values, number }),
  remove: ({ id }) => server.delProg({ id }),
  isLasting: ({ number }) => Number(number) <= begun.length,
  describe: ({ title, age }) => ({ title, note: age ?? undefined }),
  samples: ({ number }) => begun[Number(number) - 1] ?? 'programme4',
  more: programme =>
    picturePlace({
      label: 'Picture',
      files: programme.files,
      put: picture => server.setPrgImg({ picture, id: programme.id }),
      changed: files => programmes.change(programme, { files }),
    }),
});
