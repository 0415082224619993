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
import { go, showConfirm } from '../../../kit/screens.ts';
import { optionsOf, select, yesOrNo } from '../../../kit/select.ts';
import { institute } from '../institute.ts';
import { wayTo } from '../ways.ts';

const server = serviceOf(sessionService);
/**
 * Loads the places of an academic session. For the running session, the server also sends places of earlier sessions
 * that still have students to promote. They are left out here, because this screen lists them under their own session.
 */
async function loadPlaces(session: string) {
  const reply = await ask(serviceOf(placeService, { session }).places({ counts: 'waiting' }), { coversPage: true });
  return reply?.places.filter(({ earlier }) => !earlier);
}
type Place = NonNullable<Awaited<ReturnType<typeof loadPlaces>>>[number];
/** All students of the place `from` are promoted to the place `to`. */
interface Step {
  from: Place;
  to: Place;
}
const placeName = ({ className, name }: Place) => [className, name].filter(Boolean).join(' - ');

interface Choice {
  /** The ids of the sessions that were chosen under "From" and "To". */
  fromSession: string;
  toSession: string;
  /** The places of the "From" session that still have students to promote. Undefined until the session has loaded. */
  fromPlaces: Place[] | undefined;
  /** All places of the "To" session. */
  toPlaces: Place[];
  /** The id of the place that students go to, by the id of the place that they come from. */
  newPlaces: Record<string, string>;
}

const emptyChoice = (fromSession: string): Choice => ({
  fromSession,
  toSession: '',
  fromPlaces: undefined,
  toPlaces: [],
  newPlaces: {},
});

async function loadFromPlaces(choice: Choice, session: string) {
  const places = session && (await loadPlaces(session));
  // Somebody may have chosen another session before the places came.
  if (places && choice.fromSession === session) choice.fromPlaces = places.filter(({ promoted }) => !promoted);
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
      async onChange(session) {
        form.fill({ to: '' });
        Object.assign(choice, emptyChoice(session));
        await loadFromPlaces(choice, session);
      },
    },
    {
      name: 'to',
      label: 'To',
      kind: 'select',
      options: () => optionsOf(sessionsAfter(choice.fromSession)),
      async onChange(session) {
        if (session && !choice.fromSession) {
          form.fill({ to: '' });
          return form.showProblem('from', 'Please select From session first');
        }
        Object.assign(choice, { toSession: session, toPlaces: [], newPlaces: {} });
        if (!session) return;
        const places = (await loadPlaces(session)) ?? [];
        if (choice.toSession === session) choice.toPlaces = places;
      },
    },
    {
      name: 'charges',
      label: 'Charge Fees',
      kind: 'choice',
      initialValue: 'Y',
      options: yesOrNo,
    },
  ]);
  return form;
}

/** "30 students of 7 - B to 8 - B", for the question that is asked before they are promoted. */
const stepText = ({ from, to }: Step) => `${studentCount(from.waiting)} of ${placeName(from)} to ${placeName(to)}`;
const stepsOf = ({ fromPlaces = [], toPlaces, newPlaces }: Choice) =>
  fromPlaces.flatMap((from): Step[] => {
    const to = toPlaces.find(({ id }) => id === newPlaces[from.id]);
    return to ? [{ from, to }] : [];
  });
async function promote(choice: Choice, charges: boolean) {
  const steps = stepsOf(choice);
  if (!steps.length) return say('Nothing to save');
  if (!(await showConfirm(`Promote ${steps.map(stepText).join(', ')} ?`))) return;
  const call = server.promoteStudents({
    from: steps.map(({ from }) => from.id),
    fromClass: steps.map(({ from }) => from.classId),
    to: steps.map(({ to }) => to.id),
    toClass: steps.map(({ to }) => to.classId),
    target: choice.toSession,
    charges,
  });
  if (await ask(call, { successText: 'Promoted Successfully' })) choice.newPlaces = {};
}

const placeRow = (choice: Choice, place: Place) => html`<li>
    <span class="text"><b>${placeName(place)}</b><small>${studentCount(place.waiting)}</small></span>
    ${icon('next')}
    ${select({
      label: `To, for ${placeName(place)}`,
      options: choice.toPlaces.map(to => ({ value: to.id, label: placeName(to) })),
      chosen: choice.newPlaces[place.id],
      choose(to) {
        choice.newPlaces = { ...choice.newPlaces, [place.id]: to };
      },
      emptyLabel: 'Select',
      isLocked: !choice.toPlaces.length,
    })}</li>`;

function fromPlacesView(choice: Choice) {
  const { fromPlaces } = choice;
  if (!fromPlaces) return '';
  if (!fromPlaces.length) return noRows('people', { text: 'Nobody is left to promote' });
  return html`<ul aria-label="Sections">${fromPlaces.map(place => placeRow(choice, place))}</ul>`;
}

function missingSession({ fromSession }: Choice) {
  // Not everybody who promotes students can also add a session.
  const nextStep = wayTo('sessions') ? 'add it first' : 'your administrator adds it';
  if (institute.sessions.length < 2) return `Students go on to the next session: ${nextStep}`;
  if (!fromSession || sessionsAfter(fromSession).length) return undefined;
  return `No session follows this one yet: ${nextStep}`;
}

export function showNextClass() {
  const choice = store(emptyChoice(''));
  const form = createChoiceForm(choice);
  go({
    title: 'Promote Students',
    cssClass: 'next-class',
    hidesMenu: true,
    subtitle: () => missingSession(choice),
    actions: () => [{ label: 'Promote', run: () => promote(choice, form.isYes('charges')) }],
    // Students whom a colleague has promoted meanwhile are no longer offered.
    refresh: () => loadFromPlaces(choice, choice.fromSession),
    hasUnsaved: () => stepsOf(choice).length > 0,
    view: () => html`<div class="form">
    <div class="sessions">${form.fields(['from', 'to'])}</div>
    ${fromPlacesView(choice)}
    ${form.fields(['charges'])}</div>`,
  });
}
