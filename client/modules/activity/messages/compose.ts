/** An SMS to everybody, to students or staff, or to the students of one batch. */
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import { messageService } from '../../../../contract/services/messages.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say } from '../../../kit/messages.ts';
import { go, goBack } from '../../../kit/screens.ts';
import { choosePlace, type Place, placeName } from '../people/places.ts';

const server = serviceOf(messageService);

const state = store({ batch: undefined as Place | undefined });
const toBatch = 'E';
const form = createForm([
  {
    name: 'audience',
    label: 'To',
    kind: 'select',
    options: [
      { value: 'A', label: 'All' },
      { value: 'S', label: 'Student' },
      { value: 'T', label: 'Staff' },
      { value: toBatch, label: 'Batch' },
    ],
    check(audience) {
      if (!audience) return 'Please select applicable to';
      return audience === toBatch && !state.batch ? 'Please select batch' : undefined;
    },
    changed(audience) {
      state.batch = undefined;
      if (audience === toBatch) void chooseBatch();
    },
  },
  { name: 'text', label: 'Message', kind: 'area', rule: text(1, 1000), placeholder: 'Type your message here ...' },
]);
form.begin('sms');
const chooseBatch = () =>
  choosePlace(
    batch => {
      if (batch.students === 0) return say('No students in the batch');
      state.batch = batch;
      return goBack();
    },
    { title: 'Select Batch' },
  );

const composer = formScreen({
  title: 'Compose SMS',
  form,
  button: 'Send',
  keeps: true,
  more: () => html`
    <p role="status">${form.values.text.length} Character(s)</p>
    ${
      form.values.audience === toBatch
        ? html`<button type="button" class="main soft" @click=${chooseBatch}>${
            state.batch ? placeName(state.batch) : 'Select Batch'
          }</button>`
        : ''
    }`,
  async save({ audience, text }) {
    const { batch } = state;
    const call = server.send({ audience, text, to: batch?.id ?? '0', class: batch?.classId ?? '0' }, form);
    const sent = await ask(call, { done: 'SMS Sent Successfully' });
    if (!sent) return false;
    state.batch = undefined;
    return true;
  },
});
export const composeSms = () => go(composer);
