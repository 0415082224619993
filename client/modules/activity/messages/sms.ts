/** An SMS to people whom another screen knows. */
import { text } from '../../../../contract/rules.ts';
import { messageService } from '../../../../contract/services/messages.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';

const server = serviceOf(messageService);

interface Recipient {
  name: string;
  phone: string;
}
/** As many names as a phone has room for above the message. */
const mostNames = 4;
/** Who gets a message, as its screen says. */
export function recipientsText(recipients: readonly Pick<Recipient, 'name'>[]) {
  const names = recipients.map(({ name }) => name);
  const rest = names.length - mostNames;
  return `To ${rest > 1 ? `${names.slice(0, mostNames).join(', ')} and ${rest} others` : names.join(', ')}`;
}
/** What is written stays with those whom it is for: `draft` names them. */
export function writeSms(draft: string, to: readonly Recipient[]) {
  if (!to.some(({ phone }) => phone)) return say('No Participants');
  const form = createForm([
    { name: 'text', label: 'Message', kind: 'area', rule: text(1, 1000), placeholder: 'Type message here ...' },
  ]);
  form.begin(`sms ${draft}`);
  go(
    formScreen({
      title: 'Send SMS',
      purpose: recipientsText(to),
      form,
      buttonLabel: 'Send',
      keepsDraft: true,
      save: ({ text }) =>
        ask(server.send({ audience: 'numbers', text, to: to.map(({ phone }) => phone).join(), class: '' }, form), {
          done: 'SMS Sent Successfully',
        }),
    }),
  );
}
