/** The sections that are lists: branches, franchise and programmes. */
import { seenFile } from '../../../contract/services/website.ts';
import { store } from '../../kit/draw.ts';
import { unwritten } from '../../remote/client.ts';
import { pictureButton } from './pictures.ts';
import { recordSection } from './record-section.ts';
import { server } from './server.ts';

export const { show: showBranches } = recordSection('branch', {
  title: 'Branches',
  recordName: 'Branch',
  read: async () => (await server.branches()).branches,
  add: server.addBranch,
  change: ({ id }, values) => server.changeBranch({ ...values, branch: id }),
  remove: ({ id }, seen) => server.deleteBranch({ branch: id, seen }),
  describe: ({ name, line1 }) => ({ title: name, note: line1 }),
});

const franchise = store({ picture: null as string | null });
export const { show: showFranchise } = recordSection('detail', {
  title: 'Franchise',
  recordName: 'Detail',
  addTitle: 'Add Text',
  async read() {
    const { details, picture } = await server.franchise();
    franchise.picture = picture;
    return details;
  },
  add: server.addDetail,
  change: ({ id }, values) => server.changeDetail({ ...values, detail: id }),
  remove: ({ id }, seen) => server.deleteDetail({ detail: id, seen }),
  describe: ({ heading, content }) => ({ title: heading, note: content ?? '' }),
  viewAbove: () =>
    pictureButton({
      label: 'Picture',
      picture: franchise.picture,
      savePicture: picture => server.saveFranchisePicture({ picture, seen: seenFile(franchise.picture) }),
      onSaved: picture => {
        franchise.picture = picture;
      },
    }),
});

/**
 * Every school has three programmes from the beginning, which can't be deleted. These are the names of their sample
 * texts, in the order of the programmes.
 */
const samplesOfFirstProgrammes = ['programme1', 'programme2', 'programme3'] as const;
/** The sample texts that all programmes added later share. */
const samplesOfAddedProgrammes = 'programme4';
export const { show: showProgrammes, records: programmes } = recordSection('programme', {
  title: 'Our Programs',
  recordName: 'Program',
  read: async () => (await server.programmes()).programmes,
  addAtOnce: () => server.addProgramme({}, unwritten),
  // This call finds a programme by its number, the others by its id.
  change: ({ number }, values) => server.saveProgramme({ ...values, number: String(number) }),
  remove: ({ id }, seen) => server.deleteProgramme({ programme: id, seen }),
  isPermanent: ({ number }) => number <= samplesOfFirstProgrammes.length,
  describe: ({ title, age }) => ({ title, note: age ?? undefined }),
  samplesFor: ({ number }) => samplesOfFirstProgrammes[number - 1] ?? samplesOfAddedProgrammes,
  belowFields(programme, saveTexts): unknown {
    const current: () => typeof programme = programmes.follow(programme);
    return pictureButton({
      label: 'Picture',
      saveTexts,
      picture: programme.files,
      savePicture: picture =>
        server.saveProgrammePicture({ picture, programme: programme.id, seen: seenFile(current().files) }),
      onSaved: picture => programmes.change(programme, { files: picture }),
    });
  },
});
