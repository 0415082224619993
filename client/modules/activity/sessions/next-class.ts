/** The turn of the year: whole sections go from one academic session to a later one. */
import './next-class.css';
import { html } from 'lit-html';
import { placeService } from '../../../../contract/services/people.ts';
import { sessionService } from '../../../../contract/services/sessions.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { icon } from '../../../kit/icons.ts';
import { say } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { studentCount } from '../../../kit/people.ts';
import { go, type Screen, showConfirm } from '../../../kit/screens.ts';
import { optionsOf, select, yesOrNo } from '../../../kit/select.ts';
import { institute } from '../institute.ts';

const server = serviceOf(sessionService);
const loadPlaces = async (session: string) =>
  (await ask(serviceOf(placeService, { session }).places({ list: '1' }), { cover: true }))?.places.filter(
    ({ earlier }) => !earlier,
  );
type Place = NonNullable<Awaited<ReturnType<typeof loadPlaces>>>[number];
interface Step {
  from: Place;
  to: Place;
}
const nameOf = ({ className, name }: Place) => [className, name].filter(Boolean).join(' - ');

const state = store({
  /** The chosen sessions. */
  source: '',
  target: '',
  /** The places that have students to go on; none before a session was chosen. */
  from: undefined as Place[] | undefined,
  to: [] as Place[],
  /** The id of the chosen place for each of them. */
  targets: {} as Record<string, string>,
});

async function showWaiting(session: string) {
  const places = session ? await loadPlaces(session) : undefined;
  if (state.source === session) state.from = places?.filter(({ promoted }) => !promoted);
}

const startOf = (id: string) => institute.sessions.find(session => session.id === id)?.starts ?? '';
const form = createForm([
  {
    name: 'from',
    label: 'From',
    kind: 'select',
    options: () => optionsOf(institute.sessions),
    async changed(session) {
      form.fill({ to: '' });
      Object.assign(state, { source: session, target: '', from: undefined, to: [], targets: {} });
      await showWaiting(session);
    },
  },
  {
    name: 'to',
    label: 'To',
    kind: 'select',
    options: () => optionsOf(institute.sessions.filter(({ starts }) => starts > startOf(state.source))),
    async changed(session) {
      Object.assign(state, { target: session, to: [], targets: {} });
      if (!session) return;
      if (!state.source) {
        form.fill({ to: '' });
        return form.tell('from', 'Please select From session first');
      }
      const places = (await loadPlaces(session)) ?? [];
      if (state.target === session) state.to = places;
    },
  },
  {
    name: 'charges',
    label: 'Charge Fees',
    kind: 'choice',
    start: 'Y',
    options: yesOrNo,
  },
]);

/** Who goes where, as the question before it says. */
const inWords = ({ from, to }: Step) => `${studentCount(from.waiting)} of ${nameOf(from)} to ${nameOf(to)}`;
async function promote() {
  const steps = (state.from ?? []).flatMap((from): Step[] => {
    const to = state.to.find(({ id }) => id === state.targets[from.id]);
    return to ? [{ from, to }] : [];
  });
  if (!steps.length) return say('Nothing to save');
  const { source, target } = state;
  if (!(await showConfirm(`Promote ${steps.map(inWords).join(', ')} ?`))) return;
  const call = server.promoteStudents({
    from: steps.map(({ from }) => from.id),
    fromClass: steps.map(({ from }) => from.classId),
    to: steps.map(({ to }) => to.id),
    toClass: steps.map(({ to }) => to.classId),
    target,
    charges: form.isYes('charges'),
  });
  if (!(await ask(call, { done: 'Promoted Successfully' }))) return;
  // Who has gone on is not offered again.
  state.targets = {};
  await showWaiting(source);
}

const placeRow = (place: Place) => html`<li>
    <span class="text"><b>${nameOf(place)}</b><small>${studentCount(place.waiting)}</small></span>
    ${icon('next')}
    ${select({
      label: `To, for ${nameOf(place)}`,
      options: state.to.map(to => ({ value: to.id, label: nameOf(to) })),
      chosen: state.targets[place.id],
      choose(to) {
        state.targets = { ...state.targets, [place.id]: to };
      },
      empty: 'Select',
      locked: !state.to.length,
    })}</li>`;
const screen: Screen = {
  title: 'Promote Students',
  look: 'next-class',
  full: true,
  actions: () => [{ label: 'Promote', run: promote }],
  view: () => html`<div class="form">
    <div class="sessions">${form.fields(['from', 'to'])}</div>
    ${
      state.from?.length
        ? html`<ul aria-label="Sections">${state.from.map(placeRow)}</ul>`
        : state.from && noRows('people', true, { text: 'Nobody is left to promote' })
    }
    ${form.fields(['charges'])}</div>`,
};
export const promoteStudents = () => go(screen);
