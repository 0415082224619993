/** Meetings with parents: the four areas in which pupils are rated, and the cycles, which are the rounds of ratings. */
import type { RowOf } from '../../../../contract/service.ts';
import { areaCount, cycleKind, meetingService } from '../../../../contract/services/meetings.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { splitChoices } from '../../../kit/fields.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { createNames } from '../../../kit/names.ts';
import { go, showConfirm } from '../../../kit/screens.ts';
import { optionsOf } from '../../../kit/select.ts';

const server = serviceOf(meetingService);

export async function showAreas() {
  const reply = await ask(server.areas(), { coversPage: true });
  if (!reply) return;
  const form = createForm([
    {
      name: 'areas',
      label: `Choose ${areaCount}`,
      kind: 'several',
      options: optionsOf(reply.areas),
      check: areas => (splitChoices(areas).length === areaCount ? undefined : `${areaCount} areas must be selected`),
    },
  ]);
  const allAreas = reply.areas;
  // There is no row if the school has no academic session yet.
  let chosen = reply.chosen[0]?.chosen ?? '';
  form.fill({ areas: chosen });
  /** All branches share the areas, so another branch may have reports that would lose ratings. */
  async function mayLeaveOut(areas: readonly string[]) {
    const leftOut = allAreas.filter(({ id }) => splitChoices(chosen).includes(id) && !areas.includes(id));
    if (!leftOut.length) return true;
    return showConfirm('Parents will no longer see ratings in these areas, in any branch. Are you sure ?', {
      about: `Leave out: ${leftOut.map(({ name }) => name).join(', ')}`,
    });
  }
  go(
    formScreen({
      title: 'Rating Areas',
      form,
      editsRecord: true,
      async save({ areas }) {
        const ids = splitChoices(areas);
        if (!(await mayLeaveOut(ids))) return false;
        const saved = await ask(server.chooseAreas({ ids }), { successText: texts.updated });
        if (saved) chosen = areas;
        return saved;
      },
    }),
  );
}

/** `record` is the cycle's `id` again, but null until one of the cycle's switches was used. */
type Cycle = RowOf<typeof meetingService, 'cycles', 'cycles'>;
/** For each switch of a cycle, the word that a call sends to turn it off. To turn it on, a call sends its name. */
const wordsWhenOff = { published: 'withdrawn', open: 'closed' } as const;
/**
 * Returns a function that turns this switch of a cycle on if it is off, and off if it is on. It resolves to what has
 * changed in the cycle.
 */
const createFlip = (field: keyof typeof wordsWhenOff) => async (cycle: Cycle) => {
  const { id, name, record } = cycle;
  const turnsOn = !cycle[field];
  const value = turnsOn ? field : wordsWhenOff[field];
  const call = server.switchCycle({ cycle: id, name, record, field, value, kind: cycleKind });
  const saved = await ask(call, { successText: texts.updated });
  return saved && { record: id, [field]: turnsOn };
};
const cycles = createNames<Cycle>({
  rowKind: 'Cycle',
  async add(name, writtenIn) {
    const reply = await ask(server.addCycle({ name, kind: cycleKind }, writtenIn), { successText: texts.added });
    return reply && { id: String(reply.id), name, record: null, open: false, published: false };
  },
  rename: ({ id }, name) => ask(server.renameCycle({ name, cycle: id }), { successText: texts.updated }),
  remove: ({ id }) => ask(server.deleteCycle({ cycle: id }), { successText: texts.deleted }),
  // People know these switches by the labels "Act", for active, and "Allow".
  switches: [
    { label: 'Act', isOn: ({ published }) => published, flip: createFlip('published') },
    // Only one cycle can be open at a time: the server refuses to open a second one.
    { label: 'Allow', isOn: ({ open }) => open, flip: createFlip('open') },
  ],
  whenEmpty: {
    text: 'No cycle yet',
    hint: 'Teachers rate in the one that is allowed; parents see those that are active.',
  },
});
export async function showCycles() {
  const read = async () => (await ask(server.cycles(), { coversPage: true }))?.cycles;
  if (await cycles.load(read)) go({ title: 'Cycle', hidesMenu: true, view: cycles.view });
}
