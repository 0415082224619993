/** Writing an SMS to everybody, to all students or staff, or to one class, section or batch. */
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import { messageService } from '../../../../contract/services/messages.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say } from '../../../kit/messages.ts';
import { go, goBack } from '../../../kit/screens.ts';
import { optionsFromLabels } from '../../../kit/select.ts';
import { choosePlace, type Place, placeName } from '../people/places.ts';

const server = serviceOf(messageService);

const state = store({ place: undefined as Place | undefined });
/** The audiences for which the person also has to choose a class, section or batch, each with the word for it. */
const kindsOfPlace: Partial<Record<string, string>> = isSchool
  ? { class: 'Class', place: 'Section' }
  : { place: 'Batch' };
const form = createForm([
  {
    name: 'audience',
    label: 'To',
    kind: 'select',
    options: optionsFromLabels({ everybody: 'All', students: 'Student', staff: 'Staff', ...kindsOfPlace }),
    oldDraftValues: { A: 'everybody', S: 'students', T: 'staff', C: 'class', E: 'place' },
    check(audience) {
      if (!audience) return 'Please select applicable to';
      return kindsOfPlace[audience] && !state.place ? 'Please select batch' : undefined;
    },
    onChange(audience) {
      state.place = undefined;
      if (kindsOfPlace[audience]) void choosePlaceFor(audience);
    },
  },
  { name: 'text', label: 'Message', kind: 'area', rule: text(1, 1000), placeholder: 'Type your message here ...' },
]);
form.openDraft('sms');
function choosePlaceFor(audience: string) {
  const kindOfPlace = kindsOfPlace[audience]!;
  const choose = (place: Place) => {
    if (place.students === 0) return say(`No students in the ${kindOfPlace.toLowerCase()}`);
    state.place = place;
    return goBack();
  };
  return choosePlace(choose, { title: `Select ${kindOfPlace}`, wholeClasses: audience === 'class' });
}

/** Names the chosen class, section or batch, and lets the person choose another one. */
function placeButton() {
  const { audience } = form.values;
  const kindOfPlace = kindsOfPlace[audience];
  if (!kindOfPlace) return '';
  const label = state.place ? placeName(state.place) : `Select ${kindOfPlace}`;
  return html`<button type="button" class="main soft" @click=${() => choosePlaceFor(audience)}>${label}</button>`;
}
const composer = formScreen({
  title: 'Compose SMS',
  form,
  buttonLabel: 'Send',
  keepsDraft: true,
  belowFields: () => html`
    <p role="status">${form.values.text.length} Character(s)</p>
    ${placeButton()}`,
  async save({ audience, text }) {
    const { place } = state;
    // Both ids are "0" in a message that isn't for a class, section or batch.
    const call = server.send({ audience, text, to: place?.id ?? '0', class: place?.classId ?? '0' }, form);
    const sent = await ask(call, { successText: 'SMS Sent Successfully' });
    if (!sent) return false;
    state.place = undefined;
    return true;
  },
});
export const composeSms = () => go(composer);
