/** The screen "Promote Students": at the turn of the year whole sections go on to classes of a later session. */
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
import { go, leaveUnsaved, showConfirm } from '../../../kit/screens.ts';
import { optionsOf, select, yesOrNo } from '../../../kit/select.ts';
import { institute } from '../institute.ts';

const server = serviceOf(sessionService);
async function loadPlaces(session: string) {
  const reply = await ask(serviceOf(placeService, { session }).places({ list: 'used' }), { cover: true });
  return reply?.places.filter(({ earlier }) => !earlier);
}
type Place = NonNullable<Awaited<ReturnType<typeof loadPlaces>>>[number];
interface Step {
  from: Place;
  to: Place;
}
const placeName = ({ className, name }: Place) => [className, name].filter(Boolean).join(' - ');

interface Choice {
  /** The ids of the sessions that were chosen under "From" and "To". */
  source: string;
  target: string;
  /** The places of the source session with students who have to go on. Undefined until a session was chosen. */
  from: Place[] | undefined;
  /** All places of the target session. */
  to: Place[];
  /** The id of the place that the students go to, by the id of the place that they come from. */
  targets: Record<string, string>;
}

async function loadWaiting(choice: Choice, session: string) {
  const places = session && (await loadPlaces(session));
  if (places && choice.source === session) choice.from = places.filter(({ promoted }) => !promoted);
}

const firstDayOf = (id: string) => institute.sessions.find(session => session.id === id)?.starts ?? '';
const sessionsAfter = (id: string) => institute.sessions.filter(({ starts }) => starts > firstDayOf(id));
function createChoiceForm(choice: Choice) {
  const form = createForm([
    {
      name: 'from',
      label: 'From',
      kind: 'select',
      options: () => optionsOf(institute.sessions),
      async changed(session) {
        form.fill({ to: '' });
        Object.assign(choice, { source: session, target: '', from: undefined, to: [], targets: {} });
        await loadWaiting(choice, session);
      },
    },
    {
      name: 'to',
      label: 'To',
      kind: 'select',
      options: () => optionsOf(sessionsAfter(choice.source)),
      async changed(session) {
        Object.assign(choice, { target: session, to: [], targets: {} });
        if (!session) return;
        if (!choice.source) {
          form.fill({ to: '' });
          return form.showProblem('from', 'Please select From session first');
        }
        const places = (await loadPlaces(session)) ?? [];
        if (choice.target === session) choice.to = places;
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
  return form;
}

/** A step in the question before it is done, such as "30 students of 7 - B to 8 - B". */
const inWords = ({ from, to }: Step) => `${studentCount(from.waiting)} of ${placeName(from)} to ${placeName(to)}`;
const stepsOf = ({ from = [], to: places, targets }: Choice) =>
  from.flatMap((from): Step[] => {
    const to = places.find(({ id }) => id === targets[from.id]);
    return to ? [{ from, to }] : [];
  });
async function promote(choice: Choice, charges: boolean) {
  const steps = stepsOf(choice);
  if (!steps.length) return say('Nothing to save');
  if (!(await showConfirm(`Promote ${steps.map(inWords).join(', ')} ?`))) return;
  const call = server.promoteStudents({
    from: steps.map(({ from }) => from.id),
    fromClass: steps.map(({ from }) => from.classId),
    to: steps.map(({ to }) => to.id),
    toClass: steps.map(({ to }) => to.classId),
    target: choice.target,
    charges,
  });
  if (await ask(call, { done: 'Promoted Successfully' })) choice.targets = {};
}

const placeRow = (choice: Choice, place: Place) => html`<li>
    <span class="text"><b>${placeName(place)}</b><small>${studentCount(place.waiting)}</small></span>
    ${icon('next')}
    ${select({
      label: `To, for ${placeName(place)}`,
      options: choice.to.map(to => ({ value: to.id, label: placeName(to) })),
      chosen: choice.targets[place.id],
      choose(to) {
        choice.targets = { ...choice.targets, [place.id]: to };
      },
      empty: 'Select',
      locked: !choice.to.length,
    })}</li>`;

export function promoteStudents() {
  const choice = store<Choice>({ source: '', target: '', from: undefined, to: [], targets: {} });
  const form = createChoiceForm(choice);
  go({
    title: 'Promote Students',
    look: 'next-class',
    full: true,
    purpose: () =>
      choice.source && !sessionsAfter(choice.source).length
        ? 'No session follows this one yet: add it first'
        : undefined,
    actions: () => [{ label: 'Promote', run: () => promote(choice, form.isYes('charges')) }],
    // Students whom a colleague has promoted meanwhile are no longer offered.
    refresh: () => loadWaiting(choice, choice.source),
    mayLeave: () => leaveUnsaved(() => stepsOf(choice).length > 0),
    view: () => html`<div class="form">
    <div class="sessions">${form.fields(['from', 'to'])}</div>
    ${
      choice.from?.length
        ? html`<ul aria-label="Sections">${choice.from.map(place => placeRow(choice, place))}</ul>`
        : choice.from && noRows('people', { text: 'Nobody is left to promote' })
    }
    ${form.fields(['charges'])}</div>`,
  });
}
