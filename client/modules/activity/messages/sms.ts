/** An SMS to numbers that another screen knows. */
import { messageService } from '../../../../contract/services/messages.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';

const server = serviceOf(messageService);

let numbers: readonly string[] = [];
const form = createForm([
  { name: 'text', label: 'Message', kind: 'area', rule: 'O_X_X_1_1000', placeholder: 'Type message here ...' },
]);
form.begin('sms to numbers');
const writing = formScreen({
  title: 'Send SMS',
  form,
  button: 'Send',
  keeps: true,
  save: ({ text }) =>
    ask(server.send({ audience: 'X', text, to: numbers.join(), class: '' }), {
      done: 'SMS Sent Successfully',
    }),
});
export function writeSms(to: readonly string[]) {
  if (!to.length) return say('No Participants');
  numbers = to;
  go(writing);
}
